import type { ChatTransportMessage } from '../messages/message'
import type { ChatLoginSession } from '../server/chatAPI'

export interface ChatHistoryQuery {
  /** 1 with a user, 2 with a group */
  transportType: 1 | 2
  targetId: string
  /** only what came until then */
  cursor?: { deliveryDateEnd: Date }
  pageSize: number
}
export interface ChatSendRequest {
  transportType: 1 | 2
  targetId: string
  text: string
  records: Uint8Array[]
}

/** What a connection calls when it breaks, once or more often. */
export type OnLost = (reason?: { isPushedOut: boolean }) => void

/** The gateway has taken the connection and said nothing more: another one may reach a server that works. */
export class UnansweredLoginError extends Error {}

/** One logged-in connection to the gateway. */
export interface ChatTransport {
  connect(session: ChatLoginSession): Promise<void>
  disconnect(): Promise<void>
  isConnected(): boolean
  /** Fails when nothing comes back. */
  probeConnection(): Promise<void>
  /** Newest first. */
  queryHistory(query: ChatHistoryQuery): Promise<ChatTransportMessage[]>
  sendMessage(request: ChatSendRequest): Promise<ChatTransportMessage>
  subscribe(listener: (message: ChatTransportMessage) => void): () => void
}

/**
 * Whether the gateway itself has said no. Any other failure leaves open what became of the request: the gateway may have
 * acted, and only the answer been lost.
 */
export const isRefusal = (failure: unknown): boolean =>
  typeof failure === 'object' && failure !== null && 'requestId' in failure && failure.requestId !== undefined
