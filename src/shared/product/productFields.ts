import { CATEGORY_PLACEHOLDER_PATH } from '@/base/media/packedPictures'
import { buildCdnThumbnailUrl, resolveCatalogImageUrl } from '@/base/media/cdn'
import type { ProductSku, ProductSummary } from './products'
import { buildQuantityRule, resolveQuantityUnit, type QuantityRule } from './quantityRules'

/** How products and their SKUs are shown, so that every page tells the same price, stock and picture. */

type Sku = Partial<ProductSku> | null | undefined
type Product = Partial<ProductSummary> | null | undefined

export const resolveProductImageUrl = (value = ''): string =>
  value.startsWith('data:') ? value : resolveCatalogImageUrl(value)

const imagesOf = (images: readonly string[] = []) => images.map(resolveProductImageUrl)

export const getSkuId = (sku: Sku): string => sku?.id ?? ''

export const toProductId = (product: Product): string => product?.id ?? ''

export const getProductName = (product: Product): string => product?.spuName || '未命名商品'

export const getSkuPrice = (sku: Sku): number => sku?.retailPrice ?? sku?.wholesalePrice ?? 0

export const getSkuStock = (sku: Sku): number => sku?.stockQty ?? 0

export const getSkuSpecValues = (sku: Sku): Record<string, string> => sku?.specValues ?? {}

export function formatSkuSpecText(sku: Sku, fallback = '默认规格'): string {
  return Object.values(getSkuSpecValues(sku)).join(' / ') || sku?.skuCode || fallback
}

export const getSkuImages = (sku: Sku): string[] => imagesOf(sku?.skuImages)

export const getSkuFirstImage = (sku: Sku): string => getSkuImages(sku)[0] ?? ''

export const getProductImages = (product: Product): string[] => imagesOf(product?.mainImages)

export function getProductCoverImage(product: Product): string {
  return getProductImages(product)[0] || getSkuFirstImage(product?.skus?.[0]) || CATEGORY_PLACEHOLDER_PATH
}

/** Of a card, as small as the CDN makes it; "" for a product without pictures. */
export const getProductThumbnail = (product: Product): string =>
  buildCdnThumbnailUrl(product?.mainImages?.[0] || product?.skus?.[0]?.skuImages[0])

/** Undefined when the server tells none: that is not for free. */
export function getProductListPrice(product: Product): number | undefined {
  const sku = product?.skus?.[0]
  return product?.minPrice ?? sku?.retailPrice ?? sku?.wholesalePrice
}

/** 0 when no SKU has a price. */
export function getLowestSkuPrice(product: Product): number {
  const prices = (product?.skus ?? []).map(getSkuPrice).filter((price) => price > 0)
  return prices.length ? Math.min(...prices) : 0
}

export const getProductSaleCount = (product: Product): number => product?.saleCount ?? 0

export function getProductSpecText(product: Product): string {
  const sku = product?.skus?.[0]
  if (sku) return formatSkuSpecText(sku)
  return { 1: '按斤计价', 3: '按个计价' }[product?.pricingType ?? 0] ?? '按件计价'
}

export const getProductQuantityRule = (product: Product): QuantityRule =>
  buildQuantityRule(product?.minOrderQty, product?.minOrderIncr)

export const getProductUnit = (product: Product): string =>
  resolveQuantityUnit(product?.pricingType, product?.pricingTypeName, product?.isWeighed === true)

/** Lists carry the first SKU only, so they also say how many there are. */
export function getProductSkuCount(product: Product): number {
  const { skuCount = -1, skus = [] } = product ?? {}
  return skuCount >= 0 ? skuCount : skus.length
}
