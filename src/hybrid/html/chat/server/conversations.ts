/*
 * Turns raw conversation records into typed objects, and pages of rows into lists through
 * whichever adapter the caller passes. The detail adapter starts from the basic one, so both apply
 * the same checks. What a conversation is addressed by is strict, and a record lacking it throws.
 * Titles, names and pictures are lenient and may end up empty.
 */
import { resolveQiniuImageUrl } from '../base/addresses'
import {
  fieldsOf,
  optionalDate,
  optionalId,
  requireId,
  requireInteger,
  rowsOf,
  text,
  type Fields,
} from '../base/fields'
import type { ChatMessageType } from '../messages/payloads'

export interface ChatConversation {
  id: string
  /** 1 with a shop, 2 with another buyer, 4 with the platform */
  conversationType: 1 | 2 | 4
  /** 1 between two users, 2 in a group */
  transportType: 1 | 2
  /**
   * Present whenever transportType is 2; with 1 it is peerPelkoUserId that is guaranteed.
   */
  pelkoGroupId?: string
  peerPelkoUserId?: string
  title: string
  avatarUrl: string
  lastMessageId?: string
  lastMessageType?: ChatMessageType
  lastMessagePreview: string
  lastMessageTime?: Date
  lastReadMessageId?: string
  lastReadTime?: Date
  /**
   * Never negative: a count below 0 is read as 0.
   */
  unreadCount: number
}
export interface ChatConversationDetail extends ChatConversation {
  shopId?: string
  shopName: string
  shopLogoUrl: string
  buyerPelkoUserId?: string
  buyerNickname: string
  buyerAvatarUrl: string
  peerBuyerNickname: string
  peerBuyerAvatarUrl: string
}

export interface ChatPagedList<T> {
  pageNum: number
  pages: number
  list: T[]
}

/**
 * as const keeps the literal types, so find below yields 1 | 2 | 4 | undefined without a cast.
 */
const conversationTypes = [1, 2, 4] as const
const transportTypes = [1, 2] as const
const messageTypes = [1, 2, 3, 4, 5, 6, 7] as const

export function adaptConversation(record: Fields): ChatConversation {
  const type = requireInteger(record.conversationType, '会话类型')
  const transport = requireInteger(record.transportType, '传输类型')
  const conversationType = conversationTypes.find((known) => known === type)
  const transportType = transportTypes.find((known) => known === transport)
  // An unknown number finds nothing and ends here. The plain truth test works because 0 is in
  // neither list.
  if (!conversationType || !transportType) throw new Error('会话类型不受支持')
  const pelkoGroupId = optionalId(record.pelkoGroupId, '群组 ID')
  const peerPelkoUserId = optionalId(record.peerPelkoUserId, '对端 ID')
  // Only the id that fits the transport counts: a group conversation with just a peer id is
  // refused.
  if (!(transportType === 2 ? pelkoGroupId : peerPelkoUserId)) throw new Error('会话目标缺失')
  // An unknown lastMessageType becomes undefined and the record survives, whereas an unreadable
  // time or an unread count of 2.5 throws. A missing count is 0.
  return {
    conversationType,
    transportType,
    pelkoGroupId,
    peerPelkoUserId,
    id: requireId(record.id, '会话 ID'),
    title: text(record.title).trim(),
    avatarUrl: resolveQiniuImageUrl(record.avatar),
    lastMessageId: optionalId(record.lastMessageId, '最后消息 ID'),
    lastMessageType: messageTypes.find((known) => known === Number(record.lastMessageType)),
    lastMessagePreview: text(record.lastMessagePreview),
    lastMessageTime: optionalDate(record.lastMessageTime),
    lastReadMessageId: optionalId(record.lastReadMessageId, '已读消息 ID'),
    lastReadTime: optionalDate(record.lastReadTime),
    unreadCount: Math.max(0, requireInteger(record.unreadCount ?? 0, '未读数')),
  }
}

export function adaptConversationDetail(record: Fields): ChatConversationDetail {
  const conversation = adaptConversation(record)
  const detail = {
    shopId: optionalId(record.shopId, '店铺 ID'),
    shopName: text(record.shopName).trim(),
    shopLogoUrl: resolveQiniuImageUrl(record.shopLogo),
    buyerPelkoUserId: optionalId(record.buyerPelkoUserId, '买家 Pelko 用户 ID'),
    buyerNickname: text(record.buyerNickname).trim(),
    buyerAvatarUrl: resolveQiniuImageUrl(record.buyerAvatar),
    peerBuyerNickname: text(record.peerBuyerNickname).trim(),
    peerBuyerAvatarUrl: resolveQiniuImageUrl(record.peerBuyerAvatar),
  }
  // The lookup cannot miss, since adaptConversation lets through no type but 1, 2 and 4.
  const [title, avatarUrl] = {
    1: [detail.shopName, detail.shopLogoUrl],
    2: [detail.peerBuyerNickname, detail.peerBuyerAvatarUrl],
    4: ['平台客服', ''],
  }[conversation.conversationType]
  // title and avatarUrl must follow the spreads to replace the record's own. An empty shop name
  // falls back to the record's title.
  return {
    ...conversation,
    ...detail,
    title: title || conversation.title,
    avatarUrl: avatarUrl || conversation.avatarUrl,
  }
}

export function adaptPage<T>(answer: unknown, pageNum: number, adapt: (row: Fields) => T): ChatPagedList<T> {
  const page = fieldsOf(answer)
  // The requested number stands in when the answer names none, and a missing total counts as a
  // single page.
  return {
    pageNum: requireInteger(page.pageNum ?? pageNum, '页码'),
    pages: requireInteger(page.pages ?? 1, '总页数'),
    list: rowsOf(page.list).map(adapt),
  }
}
