import { listOf, type PageQuery, type ServerPage } from '@/base/lists/paging'
import { httpClient, optionalLogin, quiet } from '@/base/request/request'
import { families } from '@/config/families'

export interface ProductReview {
  id: string
  isAnonymous?: number
  buyerAvatar?: string
  buyerName?: string
  score?: number
  createdTime?: string
  content?: string
  images?: string[]
  hasAdditional?: number
  additionalContent?: string
  additionalImages?: string[]
  replyContent?: string
}
export interface ReviewTag {
  tag: string
  tagType: string
  count: number
}
export interface ReviewSummary {
  total: number
  /** percent */
  goodRate: number
  tags: ReviewTag[]
}
/** A review as its writer sees it. */
export interface BuyerReview extends ProductReview {
  orderItemId: string
  spuId: string
  spuName?: string
  skuSpec?: string
  productImage?: string
  /** 1 passed */
  auditStatus?: number
  auditStatusText?: string
  auditReason?: string
  additionalTime?: string
  canAdditionalReview?: number
}
export interface ReviewDetail {
  spuName?: string
  productImage?: string
  skuSpec?: string
  content?: string
  images?: string[]
}
export interface ReviewSubmitRequest {
  orderItemId: string
  scoreQuality: number
  scoreLogistics: number
  scoreService: number
  content: string
  /** object keys */
  images?: string[]
  anonymous: boolean
}
export interface AdditionalReviewRequest {
  orderItemId: string
  additionalContent: string
  /** object keys */
  additionalImages?: string[]
}

export function fetchProductReviewPage(query: {
  pageNum: number
  pageSize: number
  spuId: string
  tagType?: string
}): Promise<ServerPage<ProductReview>> {
  const { pageNum, pageSize, spuId, tagType } = query
  const body = { pageNum, pageSize, count: true, spuId, tagType: tagType || undefined }
  return httpClient.post(`${families.reviews}/product/page`, body, optionalLogin)
}

export function fetchProductReviewSummary(spuId: string): Promise<ReviewSummary> {
  return httpClient.get(`${families.reviews}/product/summary`, { spuId }, optionalLogin)
}

export function createReview(body: ReviewSubmitRequest): Promise<unknown> {
  return httpClient.post(`${families.reviews}/create`, body, quiet)
}

export function createAdditionalReview(body: AdditionalReviewRequest): Promise<unknown> {
  return httpClient.post(`${families.reviews}/createAdditional`, body, quiet)
}

export function getReviewDetail(orderItemId: string): Promise<ReviewDetail> {
  return httpClient.get(`${families.reviews}/detail`, { orderItemId }, quiet)
}

export async function getSubOrderReviews(subOrderId: string): Promise<BuyerReview[]> {
  return listOf(await httpClient.get<BuyerReview[] | null>(`${families.reviews}/subOrder`, { subOrderId }, quiet))
}

export function getMyReviewPage(query: PageQuery): Promise<ServerPage<BuyerReview>> {
  return httpClient.post(`${families.reviews}/myPage`, query, quiet)
}
