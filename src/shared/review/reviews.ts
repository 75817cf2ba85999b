/*
 * Reads and writes product reviews: the public list and summary of a product, and the buyer's own
 * reviews, details and submissions. Each read sends its request through httpClient and passes the
 * raw answer to a reader built with record, so callers get typed fields instead of backend data.
 * The types are derived from those readers, which makes a reader the one place to change a field.
 * The two public reads use optionalLogin, the others quiet.
 */
import { pageOf, type PageQuery, type ServerPage } from '@/base/lists/paging'
import {
  flag,
  list,
  number,
  numberOr,
  record,
  required,
  strictNumber,
  text,
  trimmedText,
  type Read,
} from '@/base/records'
import { httpClient, optionalLogin, quiet } from '@/base/request/request'
import { endpoints } from '@/config/endpoints'

/** Pictures are object keys or addresses. */
const reviewFields = {
  id: text,
  isAnonymous: flag,
  buyerAvatar: text,
  buyerName: trimmedText,
  score: numberOr(0),
  createdTime: text,
  content: text,
  images: list(text),
  hasAdditional: flag,
  additionalContent: text,
  additionalImages: list(text),
  replyContent: text,
}
/**
 * Exported, unlike the other readers here, so that reviews inside other answers can be read alike.
 */
export const readProductReview = record(reviewFields)
export type ProductReview = Read<typeof readProductReview>

const readSummary = record({
  total: numberOr(0),
  /** percent */
  goodRate: numberOr(0),
  tags: list(record({ tag: text, tagType: text, count: numberOr(0) })),
})
export type ReviewSummary = Read<typeof readSummary>

/**
 * Spreads the shared fields, so a field added to reviewFields shows up in the public and in the
 * buyer's review.
 */
const readBuyerReview = record({
  ...reviewFields,
  orderItemId: text,
  spuId: text,
  spuName: trimmedText,
  skuSpec: trimmedText,
  productImage: text,
  /** 1 passed */
  auditStatus: number,
  auditStatusText: text,
  auditReason: text,
  additionalTime: text,
  canAdditionalReview: strictNumber,
})
/** A review as its writer sees it. */
export type BuyerReview = Read<typeof readBuyerReview>

const readReviewDetail = record({
  spuName: trimmedText,
  productImage: text,
  skuSpec: trimmedText,
  content: text,
  images: list(text),
})
export type ReviewDetail = Read<typeof readReviewDetail>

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
/**
 * Carries no scores: a follow-up adds words and pictures to the same order item.
 */
export interface AdditionalReviewRequest {
  orderItemId: string
  additionalContent: string
  /** object keys */
  additionalImages?: string[]
}

export async function fetchProductReviewPage(query: {
  pageNum: number
  pageSize: number
  spuId: string
  tagType?: string
}): Promise<ServerPage<ProductReview>> {
  const { pageNum, pageSize, spuId, tagType } = query
  // An empty tag stands for all reviews and is turned into undefined, so it is not sent as a
  // filter. The body is built member by member, so further members of the query object do not get
  // through.
  const body = { pageNum, pageSize, count: true, spuId, tagType: tagType || undefined }
  return pageOf(readProductReview)(await httpClient.query(endpoints.productReviews, body, optionalLogin))
}

export async function fetchProductReviewSummary(spuId: string): Promise<ReviewSummary> {
  return required(readSummary)(await httpClient.get(endpoints.reviewSummary, { spuId }, optionalLogin))
}

/**
 * The answer is not read, so a caller can rely on success or failure alone.
 */
export function createReview(body: ReviewSubmitRequest): Promise<unknown> {
  return httpClient.post(endpoints.createReview, body, quiet)
}

export function createAdditionalReview(body: AdditionalReviewRequest): Promise<unknown> {
  return httpClient.post(endpoints.createAdditionalReview, body, quiet)
}

export async function getReviewDetail(orderItemId: string): Promise<ReviewDetail> {
  return required(readReviewDetail)(await httpClient.get(endpoints.reviewDetail, { orderItemId }, quiet))
}

/**
 * Gives a plain list and no page, as one sub-order is asked for at a time.
 */
export async function getSubOrderReviews(subOrderId: string): Promise<BuyerReview[]> {
  return list(readBuyerReview)(await httpClient.get(endpoints.subOrderReviews, { subOrderId }, quiet))
}

/**
 * Passes the query on as it is; unlike the product page it adds no count, so a caller that needs
 * one must set it.
 */
export async function getMyReviewPage(query: PageQuery): Promise<ServerPage<BuyerReview>> {
  return pageOf(readBuyerReview)(await httpClient.query(endpoints.myReviews, query, quiet))
}
