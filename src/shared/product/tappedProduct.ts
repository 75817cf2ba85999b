import { askForProductAhead } from './detailAhead'
import { getProductSkuCount, getProductThumbnail } from './productFields'
import type { ProductSummary } from './products'

/** What a product's card has shown, so that its page has something to show while the record is on its way. */
export interface TappedProduct {
  id: string
  name: string
  /** as the card has loaded it */
  picture: string
  /** as the card has shown it */
  price?: number
  /** these take room on its page */
  hasVariants: boolean
  hasCoupons: boolean
}

let last: TappedProduct | undefined

export function rememberTappedProduct(product: ProductSummary): void {
  last = {
    id: product.id,
    name: product.spuName,
    picture: getProductThumbnail(product),
    price: product.minPrice,
    hasVariants: getProductSkuCount(product) > 1,
    hasCoupons: Boolean(product.claimableCoupons?.length),
  }
  askForProductAhead(product.id)
}

export const findTappedProduct = (id: string): TappedProduct | undefined => (last?.id === id ? last : undefined)
