import { resolveCdnUrl } from '@/base/media/cdn'
import { toTrimmedId } from '@/base/values'
import type { ProductSummary } from '@/shared/product/products'
import type { ProductRow } from '@/store-decoration/adapters'

/** A product's record that no card can be made of. */
export class StoreDecorationProjectionError extends Error {
  override readonly name = 'StoreDecorationProjectionError'
}

const need = (isUsable: boolean, field: string): void => {
  if (!isUsable) throw new StoreDecorationProjectionError(field)
}

function readText(value: unknown, field: string): string {
  const text = toTrimmedId(value)
  need(text !== '', field)
  return text
}

function readNumber(value: unknown, field: string, min: number, max = Infinity): number | undefined {
  if (value === undefined || value === null || value === '') return undefined
  const number = Number(value)
  need(Number.isFinite(number) && number >= min && number <= max, field)
  return number
}

function readInteger(value: unknown, field: string, min: number, max?: number): number | undefined {
  const number = readNumber(value, field, min, max)
  need(number === undefined || Number.isInteger(number), field)
  return number
}

/** One bad record costs its own card, not the page. `key` names the row in its list. */
export function normalizeProductRow(product: ProductSummary, key: string, expectedShopId: string): ProductRow {
  try {
    for (const sku of product.skus) {
      readText(sku.id, 'sku')
      readNumber(sku.retailPrice, 'sku price', 0)
    }
    const spuId = readText(product.id, 'id')
    const price = readNumber(product.minPrice, 'price', 0) // none is unknown, never free
    const shopId = readText(product.shopId, 'shop')
    need(/^[1-9]\d*$/.test(shopId) && shopId === expectedShopId, 'shop')
    const skuCount = readInteger(product.skuCount, 'sku count', 1) ?? product.skus.length
    need(skuCount > 0, 'sku count')
    return {
      kind: 'valid',
      key,
      spuId,
      shopId,
      name: readText(product.spuName, 'name'),
      coverImage: resolveCdnUrl(readText(product.mainImages[0], 'cover')),
      price,
      skuCount,
      minOrderQty: readInteger(product.minOrderQty, 'minimum', 1),
      minOrderIncr: readInteger(product.minOrderIncr, 'step', 1),
      saleCount: readInteger(product.saleCount, 'sales', 0),
      goodRate: readInteger(product.goodRate, 'rate', 0, 100),
      deliveryHint: toTrimmedId(product.deliveryHint) || undefined,
    }
  } catch (failure) {
    if (failure instanceof StoreDecorationProjectionError) return { kind: 'invalid', key }
    throw failure
  }
}
