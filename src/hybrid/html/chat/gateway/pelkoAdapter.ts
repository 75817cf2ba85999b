import { now } from '@/host/clock'
import type { ChatTransportMessage } from '../messages/message'
import type { Message } from '../pelko-client/services/MessageService'

/** Where the chat page and its messaging client meet. */

export const CHAT_CONNECTION_ERROR_MESSAGE = '聊天服务器连接失败，请稍后重试'

export function validatePelkoGatewayUrl(value: unknown): string {
  const address = String(value ?? '').trim()
  if (!isGatewayUrl(address)) throw new Error('Pelko 网关地址无效')
  return address
}

function isGatewayUrl(address: string): boolean {
  try {
    const { protocol, hostname, hash, username, password } = new URL(address)
    return /^wss?:$/.test(protocol) && hostname !== '' && !hash && !username && !password
  } catch {
    return false
  }
}

export function mapMessage(message: Message): ChatTransportMessage {
  const { id, deliveryDate, text, records, senderId, groupId, recipientId, sequenceId } = message
  return {
    id: id ?? '',
    deliveryDate: deliveryDate ?? new Date(now()),
    text: text ?? '',
    records: records ?? [],
    senderId: senderId ?? '',
    groupId: groupId || undefined,
    recipientId: recipientId || undefined,
    sequenceId: String(sequenceId ?? ''),
  }
}

/** The code that a failure of the client carries: 301 tells that the session is gone. */
export function sdkErrorCode(error: unknown): number | undefined {
  const code = typeof error === 'object' && error && 'code' in error ? error.code : undefined
  if (typeof code === 'string' && /^\d{1,6}$/.test(code)) return Number(code)
  return Number.isInteger(code) ? Number(code) : undefined
}

/** Something was wanted while there was no connection. */
export class ConnectionError extends Error {}

/** Another phone has taken this one's place, and would lose it again to any attempt that the buyer hasn't asked for. */
export const PUSHED_OUT = '聊天已在其他设备上打开'

/** Buyers get one text for everything that can go wrong while connecting. */
export const normalizeChatConnectionError = (_error: unknown): ConnectionError =>
  new ConnectionError(CHAT_CONNECTION_ERROR_MESSAGE)

/** Whom the gateway has to send a conversation's messages to. */
export function targetOf(conversation: {
  /** 1 between two users, 2 in a group */
  transportType: number
  pelkoGroupId?: string
  peerPelkoUserId?: string
}): string {
  return (conversation.transportType === 2 ? conversation.pelkoGroupId : conversation.peerPelkoUserId) ?? ''
}
