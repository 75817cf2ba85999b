import type { ProductSummary } from '@/shared/product/products'
import type { ProductRow } from '@/store-decoration/adapters'

/** A product's record that no card can be made of. */
export class StoreDecorationProjectionError extends Error {
  override readonly name = 'StoreDecorationProjectionError'
}

const need = (isUsable: boolean, field: string): void => {
  if (!isUsable) throw new StoreDecorationProjectionError(field)
}

function filled(text = '', field: string): string {
  need(text.trim() !== '', field)
  return text.trim()
}

/** One that the record leaves out is unknown, and no fault. */
function within(value: number | undefined, field: string, min: number, max = Infinity): number | undefined {
  need(value === undefined || (value >= min && value <= max), field)
  return value
}

function wholeWithin(value: number | undefined, field: string, min: number, max?: number): number | undefined {
  need(value === undefined || Number.isInteger(value), field)
  return within(value, field, min, max)
}

/** One bad record costs its own card, not the page. `key` names the row in its list. */
export function normalizeProductRow(product: ProductSummary, key: string, expectedShopId: string): ProductRow {
  try {
    for (const sku of product.skus) {
      filled(sku.id, 'sku')
      within(sku.retailPrice, 'sku price', 0)
    }
    const spuId = filled(product.id, 'id')
    const price = within(product.minPrice, 'price', 0) // none is unknown, never free
    const shopId = filled(product.shopId, 'shop')
    need(/^[1-9]\d*$/.test(shopId) && shopId === expectedShopId, 'shop')
    const skuCount = wholeWithin(product.skuCount, 'sku count', 1) ?? product.skus.length
    need(skuCount > 0, 'sku count')
    return {
      kind: 'valid',
      key,
      spuId,
      shopId,
      name: filled(product.spuName, 'name'),
      coverImage: filled(product.mainImages[0], 'cover'),
      price,
      skuCount,
      minOrderQty: wholeWithin(product.minOrderQty, 'minimum', 1),
      minOrderIncr: wholeWithin(product.minOrderIncr, 'step', 1),
      saleCount: wholeWithin(product.saleCount, 'sales', 0),
      goodRate: wholeWithin(product.goodRate, 'rate', 0, 100),
      deliveryHint: product.deliveryHint?.trim() || undefined,
    }
  } catch (failure) {
    if (failure instanceof StoreDecorationProjectionError) return { kind: 'invalid', key }
    throw failure
  }
}
