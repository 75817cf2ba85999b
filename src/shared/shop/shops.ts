import { listOf, type CursorPage } from '@/base/lists/paging'
import { resolveCatalogImageUrl, resolveCdnUrl } from '@/base/media/cdn'
import { withCdnDomains } from '@/base/media/qiniuDomains'
import type { RegionRecord } from '@/base/place/region'
import { anonymous, httpClient } from '@/base/request/request'
import { toText } from '@/base/values'
import { families } from '@/config/families'
import { productListRequest, withProductImages, type ProductSummary } from '@/shared/product/products'

export interface ShopDetail {
  id: string
  supplierId?: string
  shopName: string
  shopLogo?: string
  score?: number
  fanCount?: number
  status?: number
  isFollowed?: 0 | 1
}

export function getShopDetail(shopId: string): Promise<ShopDetail> {
  return httpClient.get(`${families.shop}/getById`, { shopId }, anonymous)
}

/** The shop home page. */
export const DECORATION_PAGE_TYPE = 1

/** The shop's decoration as JSON text; "" when it has published none. */
export function getDecorationContent(query: { shopId: string; pageType: number }): Promise<string> {
  return httpClient.get(`${families.shopDecoration}/getContentByPageType`, query, anonymous)
}

export interface ShopProductsQuery extends RegionRecord {
  shopId: string
  pageSize: number
  cursor?: string | null
  keyword?: string
  sort?: string
}
/** `size` counts the products of this page. */
export type ShopProductsPage = CursorPage<ProductSummary> & { pageSize: number; size: number }

export async function requestShopProductsPage(query: ShopProductsQuery): Promise<ShopProductsPage> {
  const members = {
    shopId: query.shopId,
    pageSize: query.pageSize,
    cursor: query.cursor || undefined,
    keyword: query.keyword?.trim() || undefined,
    sort: query.sort?.trim() || undefined,
  }
  const body = productListRequest(members, query)
  const page = await withProductImages(httpClient.post(`${families.productPages}/shop-products/page`, body, anonymous))
  return { ...page, pageSize: query.pageSize, size: page.list.length }
}

/** A category of the shop's own making. */
export interface ShopDisplayCategory {
  id: string
  displayName: string
  iconUrl: string
  children: ShopDisplayCategory[]
}
type ServerShopCategory = Omit<ShopDisplayCategory, 'iconUrl' | 'children'> & {
  iconUrl?: string | null
  children?: ServerShopCategory[] | null
}

export function normalizeShopCategory(category: ServerShopCategory): ShopDisplayCategory {
  return {
    ...category,
    iconUrl: resolveCatalogImageUrl(category.iconUrl),
    children: listOf(category.children).map(normalizeShopCategory),
  }
}

export async function getShopDisplayCategories(shopId: string): Promise<ShopDisplayCategory[]> {
  const categories = await withCdnDomains(
    httpClient.get<ServerShopCategory[]>(`${families.product}/shop-categories/list`, { shopId }, anonymous),
  )
  return listOf(categories).map(normalizeShopCategory)
}

export interface ShopCategoryProduct {
  spuId: string
  spuName: string
  mainImages: string[]
  categoryId?: string
  productType?: number
  minOrderAmount?: number
  minOrderQty?: number
  minOrderIncr?: number
  goodRate?: number
  avgScore?: number
  reviewCount?: number
  saleCount?: number
  deliveryHint?: string
  shopLogo: string
  shopScore?: number
}
type ServerShopCategoryProduct = Omit<ShopCategoryProduct, 'mainImages' | 'shopLogo'> & {
  mainImages?: string[] | null
  shopLogo?: string | null
}

export function normalizeShopCategoryProduct(product: ServerShopCategoryProduct): ShopCategoryProduct {
  return {
    ...product,
    mainImages: listOf(product.mainImages).map(resolveCdnUrl),
    shopLogo: resolveCatalogImageUrl(product.shopLogo),
  }
}

export interface ShopCategoryProductsQuery extends RegionRecord {
  pageSize: number
  displayCategoryId: string
  cursor?: string | null
}

export async function getShopCategoryProducts(
  query: ShopCategoryProductsQuery,
): Promise<CursorPage<ShopCategoryProduct>> {
  const { pageSize, displayCategoryId, cursor } = query
  const members = productListRequest({ pageSize, displayCategoryId, cursor: cursor || undefined }, query)
  const page = await withCdnDomains(
    httpClient.get<CursorPage<ServerShopCategoryProduct>>(
      `${families.productPages}/shop-categories/products`,
      members,
      anonymous,
    ),
  )
  return { ...page, list: listOf(page.list).map(normalizeShopCategoryProduct) }
}

const LOGO_FALLBACK = 'shop-logo-fallback:'

/** Instead of an image the shop card draws a badge with the name's first letter. */
export function shopLogoFallback(shopName: string | null | undefined): string {
  const [letter = '店'] = toText(shopName).trim()
  return LOGO_FALLBACK + encodeURIComponent(letter)
}

export function shopLogoSource(
  logo: string | null | undefined,
  shopName: string | null | undefined,
  resolve: (key: string) => string = (key) => key,
): string {
  const source = toText(logo).trim()
  if (!source) return shopLogoFallback(shopName)
  const isComplete = /^(https?:|data:|shop-logo-fallback:|\/(?!\/))/i.test(source)
  return isComplete ? source : resolve(source)
}
