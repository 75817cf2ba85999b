import { shallowReactive } from 'vue'
import type { CursorPage } from '@/base/lists/paging'
import { toProductId } from '@/shared/product/productFields'
import type { ProductSummary } from '@/shared/product/products'

/**
 * What the home page recommends for one place: fixed products, then pages of the product search. Only the last pages
 * stay; those dropped above them leave their height behind, so that nothing moves under the buyer's finger.
 */

const PAGES_KEPT = 5

/** The first row: its pictures come before all others. */
export const FIRST_CARDS = 2

export interface RecommendFeedItem {
  product: ProductSummary
  key: string
  /** counts on through the whole feed: even ones stand in the left column, odd ones in the right */
  order: number
}
/** px of the left and of the right column */
export type ColumnHeights = [left: number, right: number]

export interface RecommendFeedPage {
  page: number
  items: RecommendFeedItem[]
  heights: ColumnHeights
}
export interface RecommendFeed {
  locationKey: string
  fixedItems: RecommendFeedItem[]
  pages: RecommendFeedPage[]
  /** room of the dropped pages */
  topPlaceholderHeights: ColumnHeights
  lastPage: number
  nextDisplayOrder: number
  nextCursor: string | null
  hasMore: boolean
  loading: boolean
  error: unknown
}

export const createFeed = (locationKey: string): RecommendFeed =>
  shallowReactive<RecommendFeed>({
    locationKey,
    fixedItems: [],
    pages: [],
    topPlaceholderHeights: [0, 0],
    lastPage: 0,
    nextDisplayOrder: 0,
    nextCursor: null,
    hasMore: true,
    loading: false,
    error: undefined,
  })

function addItems(feed: RecommendFeed, products: ProductSummary[], page: string | number): RecommendFeedItem[] {
  const first = feed.nextDisplayOrder
  feed.nextDisplayOrder += products.length
  return products.map((product, i) => ({ product, order: first + i, key: `${page}-${i}-${toProductId(product)}` }))
}

export function setFixedProducts(feed: RecommendFeed, products: ProductSummary[]): void {
  const byId = new Map(products.map((product) => [toProductId(product), product]))
  byId.delete('')
  feed.fixedItems = addItems(feed, [...byId.values()], 'fixed')
}

/** The search knows nothing of the fixed products and brings them again. */
export function addPage(feed: RecommendFeed, answer: CursorPage<ProductSummary>): void {
  const fixed = new Set(feed.fixedItems.map(({ product }) => toProductId(product)))
  const products = answer.list.filter((product) => !fixed.has(toProductId(product)))
  feed.lastPage++
  feed.pages = [...feed.pages, { page: feed.lastPage, items: addItems(feed, products, feed.lastPage), heights: [0, 0] }]
  feed.nextCursor = answer.nextCursor
  feed.hasMore = answer.hasMore

  const dropped = feed.pages.slice(0, -PAGES_KEPT)
  if (!dropped.length) return
  feed.pages = feed.pages.slice(-PAGES_KEPT)
  feed.topPlaceholderHeights = dropped.reduce<ColumnHeights>(
    ([left, right], { heights }) => [left + heights[0], right + heights[1]],
    feed.topPlaceholderHeights,
  )
}
