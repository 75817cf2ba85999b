import { toText } from '@/base/values'
import type { ResponseError } from '../pelko-client/ResponseError'
import type { BytesByPosition } from '../pelko-client/util/NotificationUtil'
import { decodeMessagePayload } from './payloadCodec'
import type { ChatMessageType, ChatPayload } from './payloads'

/** A message as the chat transport delivers it. */
export interface ChatTransportMessage {
  id: string
  deliveryDate: Date
  text: string
  records: BytesByPosition[]
  senderId: string
  groupId?: string
  recipientId?: string
  /** Empty when the gateway gave none. */
  sequenceId: string
  /** This is no message, but word that its sender has taken back these. */
  recalledIds?: readonly string[]
}

export type ChatSendState = 'sending' | 'sent' | 'failed'

export interface ChatMessage {
  /** the gateway's id, or "local:…" until it has given one */
  messageId: string
  /** of messages sent from here */
  clientMessageId?: string
  conversationId: string
  /** "" when the gateway gave none */
  sequenceId: string
  deliveryDate: Date
  senderId: string
  groupId?: string
  recipientId?: string
  text: string
  messageType: ChatMessageType | 'unsupported'
  payload: ChatPayload
  sendState: ChatSendState
  isSelf: boolean
}

const LOCAL = 'local:'
export const localId = (clientMessageId: string): string => LOCAL + clientMessageId
/** Only shown here: the gateway has not confirmed it. */
export const isLocal = ({ messageId }: { messageId: string }): boolean => messageId.startsWith(LOCAL)

export function toChatMessage(message: ChatTransportMessage, conversationId: string, userId: string): ChatMessage {
  const { id, sequenceId, deliveryDate, senderId, groupId, recipientId, text, records } = message
  return {
    messageId: id,
    conversationId,
    sequenceId,
    deliveryDate,
    senderId,
    groupId,
    recipientId,
    text,
    ...decodeMessagePayload(text, records, id),
    sendState: 'sent',
    isSelf: senderId === userId,
  }
}

/** What a failure has to say to a buyer: the texts of browsers and of the messaging client say nothing. */
export function failureText(failure: unknown, fallback: string): string {
  const isOfClient = failure instanceof Error && 'isResponseError' in failure
  const message = isOfClient ? (failure as ResponseError).reason : failure instanceof Error ? failure.message : failure
  const text = toText(message)
  return /[\u4e00-\u9fff]/.test(text) ? text : fallback
}
