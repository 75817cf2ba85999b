/*
 * Offers the chat's calls to the platform backend as one object with typed results. A method
 * builds its path, sends it through chatRequest and hands the answer to an adapter or reads the
 * fields itself. Conversation ids are checked before they become part of a path, so a bad one
 * rejects the promise before anything is sent. An answer that fails an adapter's checks rejects it
 * as well, so callers need only one way of handling failure. The object keeps no state between
 * calls.
 */
import { normalizeChatId } from '@/shared/chat/chatScenes'
import { resolveQiniuImageUrl } from '../base/addresses'
import { fieldsOf, optionalId, requireDate, requireId, rowsOf, text } from '../base/fields'
import { formatEast8DateTime } from '../base/times'
import type { AftersaleCardPayload, OrderCardPayload, ProductCardPayload } from '../messages/payloads'
import {
  adaptAftersaleCard,
  adaptAftersaleListItem,
  adaptOrderCard,
  adaptOrderListItem,
  adaptProductCard,
  adaptProductListItem,
  type CardPickerAftersaleItem,
  type CardPickerOrderItem,
  type CardPickerProductItem,
} from './cards'
import { chatRequest } from './chatRequest'
import {
  adaptConversation,
  adaptConversationDetail,
  adaptPage,
  type ChatConversation,
  type ChatConversationDetail,
  type ChatPagedList,
} from './conversations'

/** What the messaging gateway wants to know of the buyer. */
export interface ChatLoginSession {
  pelkoUserId: string
  token: string
  gatewayUrl: string
  expiresAt: Date
  /**
   * expiresAt minus this is the lifetime left by the server's own clock, whatever the device's
   * clock says.
   */
  serverTime: Date
}
export interface PrepareSendResult {
  conversationId: string
  readyToSend: boolean
  pelkoGroupId?: string
  peerPelkoUserId?: string
}
export interface ChatBuyerProfile {
  nickname: string
  avatarUrl: string
}
export interface ReadMark {
  messageId: string
  /**
   * Without a usable sequence the mark is sent with the message id alone.
   */
  messageSequence?: string
  messageTime: Date
}
export type ProductSource = 'cart' | 'favorites' | 'purchased'

const CONVERSATIONS = 'apis/im/buyer/chat/conversations'
/**
 * Keyed by the full union, so a new ProductSource does not compile until it has a path here.
 */
const PRODUCTS: Record<ProductSource, string> = {
  cart: 'apis/order/buyer/cart/productList',
  favorites: 'apis/user/buyer/favorites/productList',
  purchased: 'apis/order/buyer/purchased/productList',
}

const post = (path: string, body?: unknown) => chatRequest(path, { method: 'POST', body })

function withQuery(path: string, query: Record<string, string | number | undefined>): string {
  // Leaves out undefined and empty text, and also 0. { shopId: undefined, pageNum: 1, pageSize: 10
  // } gives ?pageNum=1&pageSize=10.
  const given = Object.entries(query).flatMap(([name, value]) => (value ? [[name, String(value)]] : []))
  return given.length ? `${path}?${new URLSearchParams(given)}` : path
}

/**
 * Conversation '7', kind 'product' and id '9' give
 * apis/im/buyer/chat/conversations/7/product-cards/9. The label names the second id in the error
 * when it is invalid.
 */
const cardPath = (conversationId: string, kind: string, id: string, label: string) =>
  `${CONVERSATIONS}/${requireId(conversationId, '会话 ID')}/${kind}-cards/${requireId(id, label)}`

export const chatAPI = {
  async createLoginSession(): Promise<ChatLoginSession> {
    const session = fieldsOf(await post('apis/im/buyer/chat/session'))
    return {
      pelkoUserId: requireId(session.pelkoUserId, 'Pelko 用户 ID'),
      token: text(session.token),
      gatewayUrl: text(session.gatewayUrl),
      expiresAt: requireDate(session.expiresAt, '凭据过期时间'),
      serverTime: requireDate(session.serverTime, '服务端时间'),
    }
  },
  async getOrCreateMerchantConversation(shopId: string): Promise<ChatConversation> {
    return adaptConversation(fieldsOf(await post(`${CONVERSATIONS}/merchant`, { shopId })))
  },
  async getOrCreateRecruitConversation(peerBuyerId: string): Promise<ChatConversation> {
    return adaptConversation(fieldsOf(await post(`${CONVERSATIONS}/recruit`, { peerBuyerId })))
  },
  async getOrCreatePlatformConversation(): Promise<ChatConversation> {
    return adaptConversation(fieldsOf(await post(`${CONVERSATIONS}/platform-support`)))
  },
  async getConversationDetail(id: string): Promise<ChatConversationDetail> {
    return adaptConversationDetail(fieldsOf(await chatRequest(`${CONVERSATIONS}/${requireId(id, '会话 ID')}`)))
  },
  async getConversationPage(pageNum = 1): Promise<ChatPagedList<ChatConversation>> {
    const answer = fieldsOf(await post(`${CONVERSATIONS}/page`, { pageNum, pageSize: 20, count: true }))
    // 3 is a kind that this client knows nothing of
    const list = rowsOf(answer.list).filter((row) => Number(row.conversationType) !== 3)
    // Rows of kind 3 must be gone by now: adaptConversation throws on them, and a single throw
    // would lose the whole page. A page can therefore hold fewer rows than the server sent, while
    // the page numbers of the answer stay as they are.
    return adaptPage({ ...answer, list }, pageNum, adaptConversation)
  },
  async prepareSend(id: string): Promise<PrepareSendResult> {
    const answer = fieldsOf(await post(`${CONVERSATIONS}/${requireId(id, '会话 ID')}/prepare-send`))
    // readyToSend is true for 1 or '1'; a missing or different number counts as not ready.
    return {
      conversationId: requireId(answer.conversationId, '会话 ID'),
      readyToSend: Number(answer.readyToSend) === 1,
      pelkoGroupId: optionalId(answer.pelkoGroupId, '群组 ID'),
      peerPelkoUserId: optionalId(answer.peerPelkoUserId, '对端 ID'),
    }
  },
  async markConversationRead(id: string, { messageId, messageSequence, messageTime }: ReadMark): Promise<void> {
    // A sequence of '0' comes back falsy, like a missing one.
    const sequence = normalizeChatId(messageSequence)
    // BigInt lets the ids go out as bare JSON numbers with all their digits; 9007199254740993
    // would be rounded as an ordinary number. Sequence and time are sent together or not at all,
    // since spreading a falsy value adds nothing.
    await post(`${CONVERSATIONS}/${requireId(id, '会话 ID')}/read`, {
      messageId: BigInt(requireId(messageId, '消息 ID')),
      ...(sequence && { messageSequence: BigInt(sequence), messageTime: formatEast8DateTime(messageTime) }),
    })
  },

  // Rejects with OffShelfError when the card is sound but the product's status is not the one for
  // sale.
  async getProductCard(id: string, spuId: string): Promise<ProductCardPayload> {
    return adaptProductCard(await chatRequest(cardPath(id, 'product', spuId, '商品 ID')))
  },
  async getOrderCard(id: string, subOrderId: string): Promise<OrderCardPayload> {
    return adaptOrderCard(await chatRequest(cardPath(id, 'order', subOrderId, '子订单 ID')))
  },
  async getAftersaleCard(id: string, aftersaleId: string): Promise<AftersaleCardPayload> {
    return adaptAftersaleCard(await chatRequest(cardPath(id, 'aftersale', aftersaleId, '售后单 ID')))
  },

  async getBuyerProfile(): Promise<ChatBuyerProfile> {
    const profile = fieldsOf(await chatRequest('apis/user/buyer/profile/context'))
    // Uses || so that an empty avatar, not just a missing one, gives way to wxAvatar.
    return { nickname: text(profile.nickname), avatarUrl: resolveQiniuImageUrl(profile.avatar || profile.wxAvatar) }
  },

  async getCardProducts(source: ProductSource, shopId?: string): Promise<CardPickerProductItem[]> {
    const answer = await chatRequest(withQuery(PRODUCTS[source], { shopId }))
    // The answer may be the bare array or an object with the array under list.
    return rowsOf(Array.isArray(answer) ? answer : fieldsOf(answer).list).map(adaptProductListItem)
  },
  async getCardOrders(pageNum: number, shopId?: string): Promise<ChatPagedList<CardPickerOrderItem>> {
    const path = withQuery('apis/order/buyer/purchased/orderList', { shopId, pageNum, pageSize: 10 })
    // One row without a valid id rejects the page as a whole, because the adapter throws inside
    // the mapping.
    return adaptPage(await chatRequest(path), pageNum, adaptOrderListItem)
  },
  async getCardAftersales(pageNum: number, shopId?: string): Promise<ChatPagedList<CardPickerAftersaleItem>> {
    // count is text because withQuery takes strings and numbers, not booleans.
    const query = { pageNum, pageSize: 10, count: 'true', shopId: optionalId(shopId, '店铺 ID') }
    const path = withQuery('apis/order/buyer/aftersales/cardList', query)
    return adaptPage(await chatRequest(path), pageNum, adaptAftersaleListItem)
  },
}
