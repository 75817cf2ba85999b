/*
 * Fetches pages of the circle feed and sends follows and likes. A feed answer passes through the
 * field readers before a caller gets it, and the exported types are derived from those readers, so
 * a field added to a reader appears in the type too. The answers to follows and likes are handed
 * on unread.
 */
import { flag, list, record, required, text, type Read } from '@/base/records'
import { httpClient, quiet, readByAll } from '@/base/request/request'
import { families } from '@/config/families'

const HEIGHTS = ['short', 'middle', 'tall'] as const

const readItem = record({
  id: text,
  /** a circle to join, a person to follow, an offer with a price; anything else is a post */
  type: text,
  badge: text,
  avatarGroup: list(text),
  membersText: text,
  dailyText: text,
  actionText: text,
  coverUrl: text,
  heroText: text,
  followerText: text,
  // An unknown or absent height falls back to "short": "tall" stays "tall", "huge" becomes
  // "short".
  visualHeight: (value) => HEIGHTS.find((height) => height === value) ?? 'short',
  isVideo: flag,
  title: text,
  subtitle: text,
  priceText: text,
  originPriceText: text,
  sellerAvatarText: text,
  sellerName: text,
  isLiked: flag,
  likeText: text,
  isFollowed: flag,
  author: record({ id: text, name: text, avatar: text, isFollowed: flag }),
})
export type CircleFeedItem = Read<typeof readItem>

const readFeed = record({
  /** left and right */
  columns: list(list(readItem)),
  cursor: text,
  hasMore: flag,
})
export type CircleFeedPage = Read<typeof readFeed>

export async function fetchCircleFeed(query: {
  channel: string
  cursor: string
  size: number
}): Promise<CircleFeedPage> {
  return required(readFeed)(await httpClient.get(`${families.circle}/feed`, query, readByAll))
}

/**
 * `followed` is the state wanted, not a toggle. Encoding keeps the id within one path segment:
 * "a/b" is sent as "a%2Fb".
 */
export function followCircleUser(userId: string, followed: boolean): Promise<unknown> {
  return httpClient.post(`${families.circle}/users/${encodeURIComponent(userId)}/follow`, { followed }, quiet)
}

export function likeCirclePost(postId: string, liked: boolean): Promise<unknown> {
  return httpClient.post(`${families.circle}/posts/${encodeURIComponent(postId)}/like`, { liked }, quiet)
}
