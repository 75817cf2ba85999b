import { listOf, type CursorPage } from '@/base/lists/paging'
import { resolveCatalogImageUrl } from '@/base/media/cdn'
import { withCdnDomains } from '@/base/media/qiniuDomains'
import { toProductLocation, type RegionRecord } from '@/base/place/region'
import { anonymous, httpClient, optionalLogin } from '@/base/request/request'
import { families } from '@/config/families'
import type { CouponRecord } from '@/shared/coupon/coupons'
import type { ReviewSummary } from '@/shared/review/reviews'

export interface ProductSku {
  id: string
  skuCode?: string
  /** option by group, such as { 规格: '5kg' } */
  specValues?: Record<string, string> | null
  skuImages: string[]
  retailPrice?: number | null
  wholesalePrice?: number | null
  stockQty?: number | null
  saleCount?: number
}
/** The product of every list and card. Its pictures are display addresses, all else is as the server sent it. */
export interface ProductSummary {
  id: string
  spuName: string
  mainImages: string[]
  /** in lists only the first one; `skuCount` tells how many there are */
  skus: ProductSku[]
  skuCount?: number
  brandName?: string
  videoUrl?: string
  minPrice?: number | null
  minOrderQty?: number
  minOrderIncr?: number
  /** 1 by weight, 2 by item, 3 by piece */
  pricingType?: number
  pricingTypeName?: string
  isWeighed?: number
  status?: number | string | null
  saleCount?: number
  goodRate?: number
  deliveryHint?: string
  activityHint?: string
  claimableCoupons?: CouponRecord[]
  shopId?: string
  supplierId?: string
  shopName?: string
  shopScore?: number
}
/** As the server sends it: the pictures are object keys. */
export interface ProductDetail extends ProductSummary {
  categoryId?: string
  packSpec?: string
  tipImageUrl?: string
  orderHint?: string
  shopLogo?: string
  shopFollowerCount?: number
  isFavorite?: number | boolean
  originProvince?: string
  originCity?: string
  originDistrict?: string
  originDetail?: string
  /** 1 days, 2 until a date, 3 months, 4 years */
  shelfLifeType?: number
  shelfLifeDays?: number
  shelfLifeDate?: string
  /** 1 常温, 2 冷藏, 3 冷冻 */
  storageCondition?: number
  storageConditionName?: string
  storageDesc?: string
  reviewCount?: number
  reviewSummary?: ReviewSummary | null
  /** label to value */
  productParams?: Record<string, string> | null
  /** structured description; `detailContent` is the older HTML one */
  detailDocument?: unknown
  detailContent?: string
  afterSaleSupported?: number
  afterSaleDays?: number
  afterSaleDesc?: string
}

type ServerProduct = Omit<ProductSummary, 'mainImages' | 'skus'> & {
  mainImages?: string[] | null
  skus?: (Omit<ProductSku, 'skuImages'> & { skuImages?: string[] | null })[] | null
}

export function resolveProductImages(product: ServerProduct, resolve = resolveCatalogImageUrl): ProductSummary {
  return {
    ...product,
    mainImages: listOf(product.mainImages).map((image) => resolve(image)),
    skus: listOf(product.skus).map((sku) => ({
      ...sku,
      skuImages: listOf(sku.skuImages).map((image) => resolve(image)),
    })),
  }
}

const ON_SALE = 4

/** 0 to 7; a missing or unknown status must not take a product off the shelves. */
export function normalizeProductStatus(value: unknown): number {
  const text = typeof value === 'string' ? value.trim() : value
  if (text === null || text === undefined || text === '') return ON_SALE
  const status = Number(text)
  return Number.isInteger(status) && status >= 0 && status <= 7 ? status : ON_SALE
}

export function isProductOnSale(status: unknown): boolean {
  return normalizeProductStatus(status) === ON_SALE
}

/** The body of a product list request ends with the place, when it is known whole. */
export const productListRequest = <T extends object>(members: T, place: RegionRecord) => ({
  ...members,
  ...toProductLocation(place),
})

export async function withProductImages(
  request: Promise<CursorPage<ServerProduct>>,
): Promise<CursorPage<ProductSummary>> {
  const page = await withCdnDomains(request)
  return { ...page, list: listOf(page.list).map((product) => resolveProductImages(product)) }
}

export async function fetchProductDetail(
  id: string,
  addressId?: string | null,
  isQuiet = false,
): Promise<ProductDetail> {
  const query = addressId === null || addressId === undefined ? { id } : { id, addressId }
  const options = { ...optionalLogin, needToast: !isQuiet }
  const request = httpClient.get<ProductDetail>(`${families.product}/products/getDetail`, query, options)
  const detail = await withCdnDomains(request)
  return { ...detail, skus: listOf(detail?.skus) }
}

async function fetchProductList(path: string, members: object, place: RegionRecord): Promise<ProductSummary[]> {
  const body = productListRequest(members, place)
  const products = await withCdnDomains(
    httpClient.post<ServerProduct[]>(`${families.product}/products/${path}`, body, anonymous),
  )
  return listOf(products).map((product) => resolveProductImages(product))
}

export function listProductsBySpuIds({ spuIds, ...place }: RegionRecord & { spuIds: string[] }) {
  return fetchProductList('listBySpuIds', { spuIds: [...spuIds] }, place)
}

export function fetchRecommendedProducts(place: RegionRecord = {}) {
  return fetchProductList('findByRecommendations', {}, place)
}
