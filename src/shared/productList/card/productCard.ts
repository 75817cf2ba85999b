import { getProductQuantityRule } from '@/shared/product/productFields'
import type { ProductSummary } from '@/shared/product/products'
import { formatQuantityRuleText, resolveQuantityUnit } from '@/shared/product/quantityRules'

/** What a product's card is given; its layouts and their parts take the same. */
export interface ProductCardProps {
  product: ProductSummary
  /** in sight from the start: its picture is asked for at once */
  first?: boolean
  mode?: 'grid' | 'list' | (string & {})
  /** businesses and persons see the same card */
  userType?: 'B' | 'C'
  showVideo?: boolean
  videoActive?: boolean
  videoPlaybackAllowed?: boolean
  loop?: boolean
  showGoodRate?: boolean
  showSales?: boolean
  /** of the wide card; the narrow one always has it */
  showAddCart?: boolean
  /** of the wide card; the narrow one always shows the shop */
  showSupplier?: boolean
  /** of the wide card */
  cartIconSize?: string
}

export type AddCartEvent = [product: ProductSummary, event: MouseEvent]

export function quantityRuleText(product: ProductSummary): string {
  const unit = resolveQuantityUnit(product.pricingType, '', Number(product.isWeighed) === 1)
  return formatQuantityRuleText(getProductQuantityRule(product), unit)
}
