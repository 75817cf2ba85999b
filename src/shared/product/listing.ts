/*
 * Fetches numbered product pages, by search or for one supplier, and the categories that go with
 * them. Both kinds of page go through fetchListing, which sends the query as it is and reads the
 * answer with the page and size that were asked for.
 */
import { readCountedPage, type PageAnswer, type PageResult } from '@/base/lists/paging'
import { listWithIds } from '@/base/records'
import { httpClient, readByAll } from '@/base/request/request'
import { endpoints } from '@/config/endpoints'
import { families } from '@/config/families'
import { normalizeHomeCategory, type HomeCategory } from './homeCategories'
import { readProduct, type ProductSummary } from './products'

/** The second product family, behind the time-limited offers and a supplier's products. Pictures come as sent. */

export type ListingPage = PageResult<ProductSummary>
export type ProductSort = 'DEFAULT' | 'SALES' | 'PRICE_ASC' | 'PRICE_DESC'
export interface ListingQuery {
  page: number
  size: number
  sortBy?: ProductSort
  promotionType?: string
  keyword?: string
  categoryId?: string
}

async function fetchListing(path: string, query: ListingQuery & { supplierId?: string }): Promise<ListingPage> {
  // The server gets page and size under the names in the query; readCountedPage wants the same two
  // numbers as pageNum and pageSize.
  const asked = { pageNum: query.page, pageSize: query.size }
  return readCountedPage(await httpClient.get<PageAnswer<unknown>>(path, query, readByAll), asked, readProduct)
}

export const searchProductsLegacy = (query: ListingQuery): Promise<ListingPage> =>
  fetchListing(`${families.productListing}/search`, query)

export async function listLegacyCategories(): Promise<HomeCategory[]> {
  // The arrow hands over the category alone, so the inherited icon stays empty for a top category.
  return listWithIds((category) => normalizeHomeCategory(category))(
    await httpClient.get(`${families.productListing}/categories`, undefined, readByAll),
  )
}

/**
 * The id goes into the path encoded, so a slash in it can't start another path segment, and into
 * the query unencoded.
 */
export const getSupplierCategoryProducts = (supplierId: string, query: ListingQuery): Promise<ListingPage> =>
  fetchListing(endpoints.supplierProducts.replace('{supplierId}', encodeURIComponent(supplierId)), {
    supplierId,
    ...query,
  })
