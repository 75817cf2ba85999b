import { httpClient } from '@/base/request/request'
import { families } from '@/config/families'
import { normalizeHomeCategory, type HomeCategory } from './categories'
import type { ProductSummary } from './products'

/** The second product family, behind the time-limited offers and a supplier's products. Pictures come as sent. */

export interface ListingPage {
  list: ProductSummary[]
  total: number
}
export type ProductSort = 'DEFAULT' | 'SALES' | 'PRICE_ASC' | 'PRICE_DESC'
export interface ListingQuery {
  page: number
  size: number
  sortBy?: ProductSort
  promotionType?: string
  keyword?: string
  categoryId?: string
}

export function searchProductsLegacy(query: ListingQuery): Promise<ListingPage> {
  return httpClient.get(`${families.productListing}/search`, query)
}

export async function listLegacyCategories(): Promise<HomeCategory[]> {
  const categories = await httpClient.get<HomeCategory[] | null>(`${families.productListing}/categories`)
  return (categories ?? []).map((category) => normalizeHomeCategory(category))
}

export function getLegacyCategory(categoryId: string, query: { page: number; size: number }): Promise<ListingPage> {
  return httpClient.get(`${families.productListing}/categories/${encodeURIComponent(categoryId)}`, query)
}

export function getSupplierCategoryProducts(supplierId: string, query: ListingQuery): Promise<ListingPage> {
  return httpClient.get(`${families.productListing}/suppliers/${encodeURIComponent(supplierId)}/products`, query)
}
