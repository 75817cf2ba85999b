import { cursorPageOf, type CursorPage } from '@/base/lists/paging'
import { resolveCatalogImageUrl } from '@/base/media/cdn'
import { withCdnDomains } from '@/base/media/qiniuDomains'
import { toProductLocation, type RegionRecord } from '@/base/place/region'
import { flag, list, listWithIds, number, record, text, texts, type Read, type Reader } from '@/base/records'
import { anonymous, httpClient, optionalLogin } from '@/base/request/request'
import { toBooleanFlag } from '@/base/values'
import { families } from '@/config/families'
import { productQuestions } from '@/config/firstQuestions'
import { readCoupon } from '@/shared/coupon/coupons'
import { couponKey } from '@/shared/coupon/couponSummary'

/** A picture's key or address as an address to show. */
export const picture: Reader<string> = (value) => resolveCatalogImageUrl(text(value))

const skuOf = (image: Reader<string>) =>
  record({
    id: text,
    skuCode: text,
    /** option by group, such as { 规格: '5kg' } */
    specValues: texts,
    skuImages: list(image),
    retailPrice: number,
    wholesalePrice: number,
    stockQty: number,
    saleCount: number,
  })
export type ProductSku = Read<ReturnType<typeof skuOf>>

const productFieldsOf = (image: Reader<string>) => ({
  id: text,
  spuName: text,
  mainImages: list(image),
  /** in lists only the first one; `skuCount` tells how many there are */
  skus: listWithIds(skuOf(image)),
  skuCount: number,
  brandName: text,
  videoUrl: text,
  /** absent: unknown, and not free */
  minPrice: number,
  minOrderQty: number,
  minOrderIncr: number,
  /** 1 by weight, 2 by item, 3 by piece */
  pricingType: number,
  pricingTypeName: text,
  isWeighed: flag,
  status: normalizeProductStatus,
  saleCount: number,
  goodRate: number,
  deliveryHint: text,
  activityHint: text,
  claimableCoupons: (coupons: unknown) => list(readCoupon)(coupons).filter(couponKey),
  shopId: text,
  supplierId: text,
  shopName: text,
  shopScore: number,
})

/** A product whose pictures are what the server names them by. */
export const readProduct = record(productFieldsOf(text))
/** A product whose pictures are display addresses. */
export const resolveProductImages = record(productFieldsOf(picture))

type Product = Read<typeof resolveProductImages>
type Certain = 'id' | 'spuName' | 'mainImages' | 'skus'
/** The product of every list and card. Some lists know less of theirs. */
export interface ProductSummary extends Pick<Product, Certain>, Partial<Omit<Product, Certain>> {}

/** The pictures are object keys. */
export const readProductDetail = record({
  ...productFieldsOf(text),
  categoryId: text,
  packSpec: text,
  tipImageUrl: text,
  orderHint: text,
  shopLogo: text,
  shopFollowerCount: number,
  /** absent: unknown */
  isFavorite: toBooleanFlag,
  originProvince: text,
  originCity: text,
  originDistrict: text,
  originDetail: text,
  /** 1 days, 2 until a date, 3 months, 4 years */
  shelfLifeType: number,
  shelfLifeDays: number,
  shelfLifeDate: text,
  /** 1 常温, 2 冷藏, 3 冷冻 */
  storageCondition: number,
  storageConditionName: text,
  storageDesc: text,
  reviewCount: number,
  reviewSummary: record({ total: number }),
  /** label to value */
  productParams: texts,
  /** structured description, checked where it is drawn; `detailContent` is the older HTML one */
  detailDocument: (value: unknown) => value ?? undefined,
  detailContent: text,
  afterSaleSupported: flag,
  afterSaleDays: number,
  afterSaleDesc: text,
})
export type ProductDetail = Read<typeof readProductDetail>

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

export async function withProductImages(request: Promise<unknown>): Promise<CursorPage<ProductSummary>> {
  return cursorPageOf(resolveProductImages)(await withCdnDomains(request))
}

/** A product that the server doesn't know has no id. */
export async function fetchProductDetail(
  id: string,
  addressId?: string | null,
  isQuiet = false,
): Promise<ProductDetail> {
  const query = addressId === null || addressId === undefined ? { id } : { id, addressId }
  const options = { ...optionalLogin, needToast: !isQuiet }
  return readProductDetail(
    await withCdnDomains(httpClient.get(`${families.product}/${productQuestions.detail}`, query, options)),
  )
}

async function fetchProductList(path: string, members: object, place: RegionRecord): Promise<ProductSummary[]> {
  const body = productListRequest(members, place)
  const products = await withCdnDomains(httpClient.query(`${families.product}/${path}`, body, anonymous))
  return list(resolveProductImages)(products)
}

export function listProductsBySpuIds({ spuIds, ...place }: RegionRecord & { spuIds: string[] }) {
  return fetchProductList('products/listBySpuIds', { spuIds: [...spuIds] }, place)
}

export function fetchRecommendedProducts(place: RegionRecord = {}) {
  return fetchProductList(productQuestions.recommended, {}, place)
}
