import { getProductThumbnail } from './productFields'
import type { ProductSummary } from './products'

/** What a product's card has shown, so that its page has something to show while the record is on its way. */
export interface TappedProduct {
  id: string
  name: string
  /** as the card has loaded it */
  picture: string
}

let last: TappedProduct | undefined

export function rememberTappedProduct(product: ProductSummary): void {
  last = { id: product.id, name: product.spuName, picture: getProductThumbnail(product) }
}

export const findTappedProduct = (id: string): TappedProduct | undefined => (last?.id === id ? last : undefined)
