/*
 * Fetches pages of found products, the keywords offered beside the search, and removes remembered
 * keywords. A page query is first cleared of its empty filters, then productListRequest builds the
 * body from those members and from the whole query, which also carries the region. The answer goes
 * through withProductImages before a caller gets it.
 */
import type { CursorPage } from '@/base/lists/paging'
import type { RegionRecord } from '@/base/place/region'
import { list, orNull, record, text, type Read } from '@/base/records'
import { httpClient, optionalLogin, quiet, readByAll } from '@/base/request/request'
import { families } from '@/config/families'
import { productListRequest, withProductImages, type ProductSummary } from './products'

export interface ProductSearchQuery extends RegionRecord {
  pageSize: number
  cursor?: string | null
  /** absent or empty: everything */
  keyword?: string
  categoryId?: string
  sort?: string
  priceRange?: number[]
  deliveryMethod?: string
  promotionType?: string
}

const readDiscovery = record({ historyKeywords: list(text), hotKeywords: list(text) })
export type SearchDiscovery = Read<typeof readDiscovery>

export function requestProductSearchPage(query: ProductSearchQuery): Promise<CursorPage<ProductSummary>> {
  const { pageSize, cursor, keyword, categoryId, sort, priceRange, deliveryMethod, promotionType } = query
  // An empty cursor, filter or price range becomes undefined, so that it does not act as a filter.
  // The keyword keeps its empty string: that one asks for everything.
  const members = {
    pageSize,
    cursor: cursor || undefined,
    keyword,
    categoryId,
    sort,
    priceRange: priceRange?.length ? priceRange : undefined,
    deliveryMethod: deliveryMethod || undefined,
    promotionType: promotionType || undefined,
  }
  const body = productListRequest(members, query)
  return withProductImages(httpClient.query(`${families.productPages}/search/page`, body, readByAll))
}

/** Visitors get the hot keywords only. */
export async function fetchSearchDiscovery(): Promise<SearchDiscovery | null> {
  return orNull(readDiscovery)(await httpClient.get(`${families.product}/search/history`, undefined, optionalLogin))
}

/**
 * Takes several keywords in one request; the answer is handed on unread.
 */
export function deleteSearchHistory(keywords: string[]): Promise<unknown> {
  return httpClient.post(`${families.product}/search/history/delete`, { keywords }, quiet)
}
