import { CATEGORY_PLACEHOLDER_PATH } from '@/base/media/assets'
import { buildCdnThumbnailUrl, resolveCdnUrl } from '@/base/media/cdn'
import { toFiniteNumber, toNumberOrNull, toText } from '@/base/values'
import type { ProductSku, ProductSummary } from './products'
import { buildQuantityRule, resolveQuantityUnit, type QuantityRule } from './quantityRules'

/** How products and their SKUs are read, so that every page shows the same price, stock and picture. */

type Sku = Partial<ProductSku> | null | undefined
type Product = Partial<ProductSummary> | null | undefined

export function resolveProductImageUrl(value: unknown): string {
  const text = toText(value).trim()
  return /^(https?:|data:|\/static\/)/.test(text) ? text : resolveCdnUrl(text)
}
const imagesOf = (list: readonly unknown[] | null | undefined) =>
  (list ?? []).map(resolveProductImageUrl).filter(Boolean)

export const getSkuId = (sku: Sku): string => toText(sku?.id)

export const toProductId = (product: Product): string => toText(product?.id)

export const getProductName = (product: Product): string => toText(product?.spuName, '未命名商品')

export function getSkuPrice(sku: Sku): number {
  return toNumberOrNull(sku?.retailPrice) ?? toNumberOrNull(sku?.wholesalePrice) ?? 0
}

export const getSkuStock = (sku: Sku): number => toFiniteNumber(sku?.stockQty)

export function getSkuSpecValues(sku: Sku): Record<string, string> {
  const values = Object.entries(sku?.specValues ?? {}).map(([name, value]) => [name, toText(value)] as const)
  return Object.fromEntries(values.filter(([, value]) => value))
}

export function formatSkuSpecText(sku: Sku, fallback = '默认规格'): string {
  return Object.values(getSkuSpecValues(sku)).join(' / ') || toText(sku?.skuCode) || fallback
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

export function getProductListPrice(product: Product): number {
  return toNumberOrNull(product?.minPrice) ?? getSkuPrice(product?.skus?.[0])
}

/** 0 when no SKU has a price. */
export function getLowestSkuPrice(product: Product): number {
  const prices = (product?.skus ?? []).map(getSkuPrice).filter((price) => price > 0)
  return prices.length ? Math.min(...prices) : 0
}

export const getProductSaleCount = (product: Product): number => toFiniteNumber(product?.saleCount)

export function getProductSpecText(product: Product): string {
  const sku = product?.skus?.[0]
  if (sku) return formatSkuSpecText(sku)
  return { 1: '按斤计价', 3: '按个计价' }[Number(product?.pricingType)] ?? '按件计价'
}

export const getProductQuantityRule = (product: Product): QuantityRule =>
  buildQuantityRule(product?.minOrderQty, product?.minOrderIncr)

export const getProductUnit = (product: Product): string =>
  resolveQuantityUnit(product?.pricingType, product?.pricingTypeName, Number(product?.isWeighed) === 1)

/** Lists carry the first SKU only, so they also say how many there are. */
export function getProductSkuCount(product: Product): number {
  const count = toNumberOrNull(product?.skuCount)
  return count !== null && count >= 0 ? count : (product?.skus?.length ?? 0)
}
