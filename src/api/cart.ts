/**
 * The shapes in which cart data travels: a snapshot holds the shops' groups, and each group holds
 * its own lines. A change may answer with a fresh snapshot, a bare count, both or neither, so
 * callers have to handle the absence of either.
 */
export interface CartItem {
  id: string
  skuId: string
  spuId: string
  productName: string
  specName: string
  mainImage: string
  unitPrice: number
  quantity: number
  checked: boolean
  available: boolean
  unavailableReason?: string
  availableQty?: number
  minOrderQty?: number
  minOrderIncr?: number
  pricingType?: number
  pricingTypeName?: string
  weighing?: number
  isFavorite?: boolean | number
}

/** The lines of one shop. */
export interface CartGroup {
  supplierId: string
  shopId: string
  shopName: string
  shopLogo?: string
  couponTip?: string
  totalQty?: number
  items: CartItem[]
}

export interface CartSnapshot {
  groups: CartGroup[]
  totalCount?: number
  payableAmount?: number
  totalAmount?: number
}

/** The answer of every change of the cart. */
export interface CartOperationResult {
  cartSnapshot?: CartSnapshot
  cartCount?: number
}
