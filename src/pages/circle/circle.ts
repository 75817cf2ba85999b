import { httpClient, quiet } from '@/base/request/request'
import { families } from '@/config/families'

export interface CircleFeedItem {
  id: string
  /** a circle to join, a person to follow, an offer with a price; anything else is a post */
  type?: string
  badge?: string
  avatarGroup?: string[]
  membersText?: string
  dailyText?: string
  actionText?: string
  coverUrl?: string
  heroText?: string
  followerText?: string
  visualHeight?: 'short' | 'middle' | 'tall'
  isVideo?: boolean
  title?: string
  subtitle?: string
  priceText?: string
  originPriceText?: string
  sellerAvatarText?: string
  sellerName?: string
  isLiked?: boolean
  likeText?: string
  isFollowed?: boolean
  author?: { id: string; name?: string; avatar?: string; isFollowed?: boolean }
}
export interface CircleFeedPage {
  columns: CircleFeedItem[][]
  cursor: string
  hasMore: boolean
}

export function fetchCircleFeed(query: { channel: string; cursor: string; size: number }): Promise<CircleFeedPage> {
  return httpClient.get(`${families.circle}/feed`, query, quiet)
}

export function followCircleUser(userId: string, followed: boolean): Promise<unknown> {
  return httpClient.post(`${families.circle}/users/${encodeURIComponent(userId)}/follow`, { followed })
}

export function likeCirclePost(postId: string, liked: boolean): Promise<unknown> {
  return httpClient.post(`${families.circle}/posts/${encodeURIComponent(postId)}/like`, { liked })
}
