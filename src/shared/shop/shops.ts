/*
 * Asks the server about shops, without a login: their details, decoration, products and own
 * categories. Answers run through readers built from record, and the types of the shop detail and
 * the category product are derived from these readers, so a changed reader changes its type too.
 * The product and category lists wait for withCdnDomains before their pictures are read. The shop
 * detail keeps its logo as plain text, and shopLogoSource picks what to show for such a text.
 */
import { cursorPageOf, type CursorPage } from '@/base/lists/paging'
import { resolveCdnUrl } from '@/base/media/cdn'
import { withCdnDomains } from '@/base/media/qiniuDomains'
import type { RegionRecord } from '@/base/place/region'
import { list, listWithIds, number, record, required, text, type Read, type Reader } from '@/base/records'
import { anonymous, httpClient } from '@/base/request/request'
import { families } from '@/config/families'
import { picture, productListRequest, resolveProductImages, type ProductSummary } from '@/shared/product/products'
import { checkShopProductsPage, type CheckedShopPage } from './shopPage'

/** A shop whose figures are none is refused, and says why. */
const figure =
  (isSound: (value: number) => boolean, reason: string): Reader<number | undefined> =>
  (value) => {
    // Blank means that the server names no figure, which is allowed and stays apart from 0. Text
    // that isn't a number throws, and so does a number that fails isSound, such as 2.5 for a whole
    // one.
    if (text(value).trim() === '') return undefined
    const read = number(value)
    if (read === undefined) throw new Error('店铺评分数值无效')
    if (!isSound(read)) throw new Error(reason)
    return read
  }
const whole = figure(Number.isInteger, '店铺整数字段无效')

const followed: Reader<boolean | undefined> = (value) => {
  if (value === undefined || value === null || value === '') return undefined
  // Strict comparison: the text "1" or a true is refused as well, not read as followed.
  if (value !== 0 && value !== 1) throw new Error('店铺收藏状态无效')
  return value === 1
}

export const readShopDetail = record({
  id: text,
  supplierId: text,
  shopName: text,
  shopLogo: text,
  score: figure(() => true, ''),
  fanCount: whole,
  status: whole,
  isFollowed: followed,
})
export type ShopDetail = Read<typeof readShopDetail>

export async function getShopDetail(shopId: string): Promise<ShopDetail> {
  return required(readShopDetail)(await httpClient.get(`${families.shop}/getById`, { shopId }, anonymous))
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
export async function requestShopProductsPage(query: ShopProductsQuery): Promise<CheckedShopPage<ProductSummary>> {
  const members = {
    shopId: query.shopId,
    pageSize: query.pageSize,
    cursor: query.cursor || undefined,
    keyword: query.keyword?.trim() || undefined,
    sort: query.sort?.trim() || undefined,
  }
  const body = productListRequest(members, query)
  const answer = await withCdnDomains(
    httpClient.query<Partial<CursorPage<unknown>> | null>(
      `${families.productPages}/shop-products/page`,
      body,
      anonymous,
    ),
  )
  // Only these three members go into the check. A size or pageSize in the answer is passed over,
  // so the check falls back to the length of the raw list and the pageSize of the request.
  const { list: rows, nextCursor, hasMore } = answer ?? {}
  const page = checkShopProductsPage({ list: rows, nextCursor, hasMore }, query)
  const products = list(resolveProductImages)(page.list)
  // Reading drops empty rows after the check has compared the raw count, so size is counted anew:
  // of 2 rows with one null, 1 remains.
  return { ...page, list: products, size: products.length }
}

/** A category of the shop's own making. */
export interface ShopDisplayCategory {
  id: string
  displayName: string
  iconUrl: string
  children: ShopDisplayCategory[]
}

export const normalizeShopCategory: Reader<ShopDisplayCategory> = record({
  id: text,
  displayName: text,
  iconUrl: picture,
  // The arrow puts off the lookup of readCategories, which is declared below and itself needs this
  // reader. Naming it directly here would throw while the module loads.
  children: (categories) => readCategories(categories),
})
const readCategories = listWithIds(normalizeShopCategory)

export async function getShopDisplayCategories(shopId: string): Promise<ShopDisplayCategory[]> {
  return readCategories(
    await withCdnDomains(httpClient.get(`${families.product}/shop-categories/list`, { shopId }, anonymous)),
  )
}

export const normalizeShopCategoryProduct = record({
  spuId: text,
  spuName: text,
  mainImages: list(picture),
  categoryId: text,
  productType: number,
  minOrderAmount: number,
  minOrderQty: number,
  minOrderIncr: number,
  goodRate: number,
  avgScore: number,
  reviewCount: number,
  saleCount: number,
  deliveryHint: text,
  shopLogo: picture,
  shopScore: number,
})
export type ShopCategoryProduct = Read<typeof normalizeShopCategoryProduct>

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
  // These pages don't go through checkShopProductsPage, so a cursor that contradicts hasMore isn't
  // refused here with its error.
  return cursorPageOf(normalizeShopCategoryProduct)(
    await withCdnDomains(httpClient.get(`${families.productPages}/shop-categories/products`, members, anonymous)),
  )
}

const LOGO_FALLBACK = 'shop-logo-fallback:'

/** Instead of an image the shop card draws a badge with the name's first letter. */
export function shopLogoFallback(shopName: string): string {
  // Destructuring takes a whole code point, where an index of 0 could cut an emoji in half. An
  // empty name yields nothing, so the default letter steps in.
  const [letter = '店'] = shopName.trim()
  return LOGO_FALLBACK + encodeURIComponent(letter)
}

/**
 * Tries the cases in order: a blank logo becomes the badge, a web address goes through
 * resolveCdnUrl, and inline data, a finished badge or a path with one leading slash stays as it
 * is. What remains, such as an object key or "//host/x", goes to resolve, which by default hands
 * it back unchanged.
 */
export function shopLogoSource(
  logo: string,
  shopName: string,
  resolve: (key: string) => string = (key) => key,
): string {
  const source = logo.trim()
  if (!source) return shopLogoFallback(shopName)
  if (/^https?:/i.test(source)) return resolveCdnUrl(source)
  return /^(data:|shop-logo-fallback:|\/(?!\/))/i.test(source) ? source : resolve(source)
}
