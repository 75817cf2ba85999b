import { shallowReactive } from 'vue'
import type { ChatLaunchContext } from '../launch/launch'
import type { ChatMessage } from '../messages/message'
import type { AftersaleCardPayload, OrderCardPayload, ProductCardPayload } from '../messages/payloads'
import type { ChatBuyerProfile, PrepareSendResult } from '../server/chatAPI'
import type { ChatConversation, ChatConversationDetail } from '../server/conversations'

export type KnownConversation = ChatConversation & Partial<ChatConversationDetail>

/** What the views show. Records and lists are replaced, never changed. */
export interface ChatState {
  launchContext?: ChatLaunchContext
  activeConversationId?: string
  conversationsById: Readonly<Record<string, KnownConversation>>
  conversationOrder: readonly string[]
  messagesByConversation: Readonly<Record<string, readonly ChatMessage[]>>
  /** no older message is left to load */
  historyCompletedByConversation: Readonly<Record<string, boolean>>
  /** what the server said when it was last asked to let the buyer send */
  preparedSendByConversation: Readonly<Record<string, PrepareSendResult>>
  /** a page of conversations is on its way */
  loading: boolean
  historyLoading: boolean
  /** Pictures, videos and cards that are no messages yet, by conversation and name. */
  uploads: readonly { conversationId: string; name: string }[]
  /** the last failure, for the buyer */
  error: string
  /** of what was sent from the card picker, which covers the other one */
  pickError: string
  pageNum: number
  totalPages: number
  buyerProfile: ChatBuyerProfile
  contextProductCard?: ProductCardPayload
  contextOrderCard?: OrderCardPayload
  contextAftersaleCard?: AftersaleCardPayload
  contextProductLoading: boolean
  contextOrderLoading: boolean
  contextAftersaleLoading: boolean
}

const initial = (): ChatState => ({
  launchContext: undefined,
  activeConversationId: undefined,
  conversationsById: {},
  conversationOrder: [],
  messagesByConversation: {},
  historyCompletedByConversation: {},
  preparedSendByConversation: {},
  loading: false,
  historyLoading: false,
  uploads: [],
  error: '',
  pickError: '',
  pageNum: 0,
  totalPages: 1,
  buyerProfile: { nickname: '', avatarUrl: '' },
  contextProductCard: undefined,
  contextOrderCard: undefined,
  contextAftersaleCard: undefined,
  contextProductLoading: false,
  contextOrderLoading: false,
  contextAftersaleLoading: false,
})

export const createState = (): ChatState => shallowReactive(initial())
export const emptyState = (state: ChatState): void => void Object.assign(state, initial())

/** The record with one member changed; undefined takes it out. */
export function withMember<T>(record: Readonly<Record<string, T>>, key: string, value: T | undefined) {
  const { [key]: _, ...others } = record
  return value === undefined ? others : { ...record, [key]: value }
}
