/*
 * Turns what the market endpoints send into posts of one shape, and holds the calls that read and
 * write them. Posts that are read pass through normalizeMarketPost, singly or row by row in
 * toMarketPage. The writing calls return nothing, so whether a post was stored is found out by
 * reading it again, as changePost in ownPosts does.
 */
import { readCountedPage, type PageAnswer, type PageQuery, type PageResult } from '@/base/lists/paging'
import { number, oneOf, optional, record, required, strictNumber, text, type Read } from '@/base/records'
import { httpClient, optionalLogin, quiet, type RequestOptions } from '@/base/request/request'
import { families } from '@/config/families'

/** 1 wanted, 2 for sale, 3 recommended */
export type MarketPostType = 1 | 2 | 3

const readPostFields = record({
  id: text,
  /** of a wanted post: the budget */
  salePrice: number,
  status: number,
  title: text,
  description: text,
  coverImage: text,
  userAvatar: text,
  userNickname: text,
  province: text,
  city: text,
  district: text,
  provinceId: optional(text),
  cityId: optional(text),
  districtId: optional(text),
  detailAddress: text,
  tradeAddress: text,
  /** the place in one text, of older posts */
  location: text,
  contactPhone: text,
  publishedTime: text,
  createdTime: text,
})
/**
 * Fields that need more work before they fit MarketPost. 2 is missing from the known types because
 * normalizeMarketPost puts it in for whatever is neither 1 nor 3.
 */
const readRawFields = record({ type: oneOf(1, 3), images: readImages, phone: text })

export interface MarketPost extends Read<typeof readPostFields> {
  type: MarketPostType
  /** addresses */
  images: string[]
}
/**
 * There is no type 3 here: a recommended post that is opened for editing becomes type 2.
 */
export interface MarketPostForm {
  type: 1 | 2
  title: string
  description: string
  salePrice: number
  contactPhone: string
  tradeAddress: string
  province: string
  city: string
  district: string
  provinceId?: string
  cityId?: string
  districtId?: string
  detailAddress: string
  images: string[]
  coverImage?: string
}

/**
 * Fields may be missing. useMembership takes freeCount when there is no remainingFreeCount, and 0
 * when both are absent; only an isVip of exactly 1 makes a member.
 */
const readMembership = record({ remainingFreeCount: number, freeCount: number, isVip: strictNumber })
export type MarketMembershipStatus = Read<typeof readMembership>

const postStatusLabels = ['草稿', '待审核', '已发布', '审核失败', '已下架'] as const
/**
 * Spreading the tuple makes each position a key, so the order of the texts is the status code: 0
 * is 草稿, 4 is 已下架. A new text must go at the end.
 */
export const MARKET_POST_STATUS_LABELS: Readonly<Record<number, string>> = { ...postStatusLabels }

export function marketPostStatusLabel(status: number): string {
  return MARKET_POST_STATUS_LABELS[status] ?? '未知状态'
}

export function marketPostTypeLabel(type: MarketPostType): string {
  return { 1: '求购', 2: '出售', 3: '推荐' }[type]
}

const texts = (list: unknown): string[] =>
  Array.isArray(list) ? list.filter((item): item is string => typeof item === 'string' && item !== '') : []

/** Older posts keep their pictures in one text: a JSON list, or names with commas between. */
function readImages(images: unknown): string[] {
  // Null, a number or an object ends as an empty list; an array keeps its non-empty texts.
  if (typeof images !== 'string') return texts(images)
  try {
    return texts(JSON.parse(images))
  } catch {
    // Whatever is not JSON lands here: 'a, b,,' splits into 'a', 'b' and two empty names, which
    // texts drops.
    return texts(images.split(',').map((name) => name.trim()))
  }
}

/**
 * The two readers go over the same raw value, and their results are merged. The cover stands in
 * for missing pictures, and `phone` for an empty contactPhone, hence || and not ??.
 */
export function normalizeMarketPost(sent: unknown): MarketPost {
  const post = readPostFields(sent)
  const { type = 2, images, phone } = readRawFields(sent)
  return {
    ...post,
    type,
    images: images.length || !post.coverImage ? images : [post.coverImage],
    contactPhone: post.contactPhone || phone,
  }
}

export const toMarketPage = (answer: PageAnswer<unknown>): PageResult<MarketPost> =>
  readCountedPage(answer, {}, normalizeMarketPost)

export async function fetchMarketPosts(query: PageQuery & { type: MarketPostType }): Promise<PageResult<MarketPost>> {
  return toMarketPage(await httpClient.get(`${families.market}/findByPage`, query, optionalLogin))
}

export async function fetchMarketPostDetail(id: string): Promise<MarketPost> {
  return required(normalizeMarketPost)(await httpClient.get(`${families.market}/detail`, { id }, optionalLogin))
}

export async function fetchMarketMembership(): Promise<MarketMembershipStatus> {
  return required(readMembership)(await httpClient.get(`${families.market}/getCurrent`, undefined, optionalLogin))
}

/**
 * Callers may replace `quiet`: findOwnPost in ownPosts hands its own options down to here.
 */
export async function fetchMyMarketPosts(
  query: Partial<PageQuery> & { status?: number } = {},
  options: RequestOptions = quiet,
): Promise<PageResult<MarketPost>> {
  return toMarketPage(await httpClient.get(`${families.myMarket}/mine`, query, options))
}

export async function createMarketPost(body: MarketPostForm): Promise<void> {
  await httpClient.post(`${families.myMarket}/add`, body, quiet)
}

/**
 * Sends the whole form, not only what has changed, so the caller must first put the buyer's
 * changes upon the present post.
 */
export async function updateMarketPost(body: MarketPostForm & { id: string }): Promise<void> {
  await httpClient.post(`${families.myMarket}/update`, body, quiet)
}

export async function deleteMarketPost(id: string): Promise<void> {
  // The id travels in the address, where an unescaped & or # would cut it short.
  await httpClient.post(`${families.myMarket}/delete?id=${encodeURIComponent(id)}`, undefined, quiet)
}

/** 2 puts a post up, 4 takes it down. */
export async function updateMarketPostStatus(body: { id: string; status: number }): Promise<void> {
  await httpClient.post(families.myMarketStatus, body, quiet)
}

export async function setMarketVip(isVip: 0 | 1): Promise<void> {
  await httpClient.post(families.marketMembership, { isVip }, quiet)
}
