import { formatPrice } from '@/base/format'
import { IMAGE_PLACEHOLDER_PATH } from '@/base/media/packedPictures'
import { resolveContentMediaUrl } from '@/base/media/cdn'
import type { OrderItem } from '@/shared/order/orders'
import type { ReviewSummary } from './reviews'

/** A review button. */
export interface ReviewEntryState {
  visible: boolean
  text: string
  disabled: boolean
  /** "selection": an order with several items, of which the buyer picks one */
  kind: 'submit' | 'additional' | 'completed' | 'selection' | null
}
export const HIDDEN_REVIEW_ENTRY: ReviewEntryState = { visible: false, text: '', disabled: true, kind: null }

export function getItemReviewEntry(canReview: number | undefined, reviewStatus: number | undefined): ReviewEntryState {
  if (reviewStatus === 2) return { visible: true, text: '已评价', disabled: true, kind: 'completed' }
  if (canReview !== 1) return HIDDEN_REVIEW_ENTRY
  if (reviewStatus === 0) return { visible: true, text: '评价', disabled: false, kind: 'submit' }
  if (reviewStatus === 1) return { visible: true, text: '追评', disabled: false, kind: 'additional' }
  return HIDDEN_REVIEW_ENTRY
}

/** What is wrong with the text; undefined when it may be sent. */
export function validateReviewContent(text: string): string | undefined {
  const { length } = text.trim()
  if (length < 10) return '评价内容不能少于10个字'
  return length > 500 ? '评价内容不能超过500个字' : undefined
}

const ratingTexts = ['', '非常差', '一般', '还可以', '好', '非常好']

export function getRatingText(score: number): string {
  return ratingTexts[score] ?? ''
}

export const REVIEW_STAR_ICONS = {
  active: '/static/pages/review/product-review-star-active.svg',
  inactive: '/static/pages/review/product-review-star-inactive.svg',
}

/** Display address of a picture of a review or an order. */
export function normalizeReviewImage(value: unknown, fallback = IMAGE_PLACEHOLDER_PATH): string {
  return resolveContentMediaUrl(value) || fallback
}

/** The share of good reviews in percent, without the sign. */
export function formatGoodRate(summary: Pick<ReviewSummary, 'goodRate'> | undefined): string {
  const rate = summary?.goodRate ?? 0
  return Number.isInteger(rate) ? String(rate) : rate.toFixed(1)
}

/** A product row of the review pages. */
export interface ReviewOrderItem {
  id: string
  image: string
  name: string
  spec: string
  price: number
  priceText: string
  quantity: number
  reviewStatus?: number
  canReview?: number
  raw: OrderItem
}

export function toReviewOrderItem(item: OrderItem): ReviewOrderItem {
  const { unitPrice: price = 0 } = item
  return {
    id: item.id,
    image: normalizeReviewImage(item.skuImage),
    name: item.spuName || '商品信息',
    spec: item.skuSpec,
    price,
    priceText: formatPrice(price),
    quantity: Math.max(0, item.quantity),
    reviewStatus: item.reviewStatus,
    canReview: item.canReview,
    raw: item,
  }
}
