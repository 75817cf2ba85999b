import { httpClient, quiet } from '@/base/request/request'
import { toFiniteNumber } from '@/base/values'
import { families } from '@/config/families'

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
  weighing?: boolean | number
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

export function fetchCartGroupList(isQuiet = false): Promise<CartSnapshot> {
  return httpClient.get(`${families.cart}/groupList`, undefined, isQuiet ? quiet : undefined)
}

export function addToCart({ skuId, quantity }: { skuId: string; quantity: number }): Promise<CartOperationResult> {
  return httpClient.post(`${families.cart}/add`, { skuId, quantity }, quiet)
}

export function updateCartQuantity({
  id,
  skuId,
  quantity,
}: {
  id: string
  skuId: string
  quantity: number
}): Promise<CartOperationResult> {
  return httpClient.post(`${families.cart}/updateQuantity`, { id, skuId, quantity }, quiet)
}

export function deleteCartItems(cartItemIds: string[]): Promise<CartOperationResult> {
  return httpClient.post(`${families.cart}/delete`, { cartItemIds }, quiet)
}

export function selectCartItems(cartItemIds: string[], checked: boolean): Promise<unknown> {
  return httpClient.post(`${families.cart}/select`, { cartItemIds, all: false, checked })
}

export function selectCartItem(cartItemId: string, checked: boolean): Promise<unknown> {
  return selectCartItems([cartItemId], checked)
}

/** Whole pieces that can be had. */
export function cartAvailableQuantity(item: Pick<CartItem, 'availableQty'>): number {
  return Math.max(0, Math.floor(toFiniteNumber(item.availableQty)))
}
