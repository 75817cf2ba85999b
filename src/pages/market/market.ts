import { readCountedPage, type PageAnswer, type PageQuery, type PageResult } from '@/base/lists/paging'
import { httpClient, optionalLogin, quiet } from '@/base/request/request'
import { toNumberOrNull } from '@/base/values'
import { families } from '@/config/families'

/** 1 wanted, 2 for sale, 3 recommended */
export type MarketPostType = 1 | 2 | 3

interface MarketPostFields {
  id: string
  status?: number
  title?: string
  description?: string
  coverImage?: string
  userAvatar?: string
  userNickname?: string
  province?: string
  city?: string
  district?: string
  provinceId?: string
  cityId?: string
  districtId?: string
  detailAddress?: string
  tradeAddress?: string
  location?: string
  publishedTime?: string
  createdTime?: string
}
export interface MarketPost extends MarketPostFields {
  type: MarketPostType
  /** addresses */
  images: string[]
  /** of a wanted post: the budget */
  salePrice?: number
  contactPhone: string
}
type ServerMarketPost = MarketPostFields & {
  type?: unknown
  images?: unknown
  salePrice?: unknown
  contactPhone?: string
  phone?: string
}
export interface MarketPostForm extends Omit<MarketPostFields, 'id' | 'status'> {
  type: 1 | 2
  salePrice: number
  images: string[]
  contactPhone: string
}
export interface MarketMembershipStatus {
  remainingFreeCount?: number | string | null
  freeCount?: number | string | null
  isVip?: number
}

const postStatusLabels = ['草稿', '待审核', '已发布', '审核失败', '已下架'] as const
export const MARKET_POST_STATUS_LABELS: Readonly<Record<number, string>> = { ...postStatusLabels }

export function marketPostStatusLabel(status: unknown): string {
  return MARKET_POST_STATUS_LABELS[Number(status)] ?? '未知状态'
}

export function marketPostTypeLabel(type: unknown): string {
  return { 1: '求购', 3: '推荐' }[Number(type)] ?? '出售'
}

const texts = (list: unknown): string[] =>
  Array.isArray(list) ? list.filter((item): item is string => typeof item === 'string' && item !== '') : []

/** Older posts keep their pictures in one text: a JSON list, or names with commas between. */
function readImages(images: unknown): string[] {
  if (typeof images !== 'string') return texts(images)
  try {
    return texts(JSON.parse(images))
  } catch {
    return texts(images.split(',').map((name) => name.trim()))
  }
}

export function normalizeMarketPost({ phone, ...post }: ServerMarketPost): MarketPost {
  const images = readImages(post.images)
  const type = Number(post.type)
  return {
    ...post,
    type: type === 1 || type === 3 ? type : 2,
    images: images.length || !post.coverImage ? images : [post.coverImage],
    salePrice: toNumberOrNull(post.salePrice) ?? undefined,
    contactPhone: post.contactPhone || phone || '',
  }
}

export const toMarketPage = (answer: PageAnswer<ServerMarketPost>): PageResult<MarketPost> =>
  readCountedPage(answer, {}, normalizeMarketPost)

export async function fetchMarketPosts(query: PageQuery & { type: MarketPostType }): Promise<PageResult<MarketPost>> {
  return toMarketPage(
    await httpClient.get<PageAnswer<ServerMarketPost>>(`${families.market}/findByPage`, query, optionalLogin),
  )
}

export async function fetchMarketPostDetail(id: string): Promise<MarketPost> {
  return normalizeMarketPost(await httpClient.get<ServerMarketPost>(`${families.market}/detail`, { id }, optionalLogin))
}

export function fetchMarketMembership(): Promise<MarketMembershipStatus> {
  return httpClient.get(`${families.market}/getCurrent`, undefined, optionalLogin)
}

export async function fetchMyMarketPosts(
  query: Partial<PageQuery> & { status?: number } = {},
): Promise<PageResult<MarketPost>> {
  return toMarketPage(await httpClient.get<PageAnswer<ServerMarketPost>>(`${families.myMarket}/mine`, query, quiet))
}

export async function createMarketPost(body: MarketPostForm): Promise<void> {
  await httpClient.post(`${families.myMarket}/add`, body, quiet)
}

export async function updateMarketPost(body: MarketPostForm & { id: string }): Promise<void> {
  await httpClient.post(`${families.myMarket}/update`, body, quiet)
}

export async function deleteMarketPost(id: string): Promise<void> {
  await httpClient.post(`${families.myMarket}/delete?id=${encodeURIComponent(id)}`, undefined, quiet)
}

/** 2 puts a post up, 4 takes it down. */
export async function updateMarketPostStatus(body: { id: string; status: number }): Promise<void> {
  await httpClient.post(families.myMarketStatus, body, quiet)
}

export async function setMarketVip(isVip: 0 | 1): Promise<void> {
  await httpClient.post(families.marketMembership, { isVip }, quiet)
}
