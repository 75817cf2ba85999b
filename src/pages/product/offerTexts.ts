import { getProductListPrice, getProductSkuCount } from '@/shared/product/productFields'
import type { ProductSummary } from '@/shared/product/products'

/** 39.4 and 40.0, but never a cent less: 9.99; "" when nobody knows it */
export const offerPrice = (product: ProductSummary): string =>
  getProductListPrice(product)?.toFixed(2).replace(/0$/, '') ?? ''

/** A list tells the stock of the first kind only, so it says nothing about a product of several. */
export function offerStock(product: ProductSummary): string {
  const stock = getProductSkuCount(product) === 1 ? product.skus[0]?.stockQty : undefined
  return stock === undefined ? '' : `仅剩${stock}件`
}
