/*
 * Turns the server's cart answers into typed records and sends the requests that change the cart.
 * The readers nest, from snapshot to shop groups to lines, and the types are derived from them, so
 * a field is added or changed in one place. Adding, updating and deleting go through change and
 * give back an operation result, while selecting hands on the raw answer.
 */
import { flag, list, notNegative, number, optional, record, text, type Read } from '@/base/records'
import { httpClient, quiet } from '@/base/request/request'
import { toBooleanFlag } from '@/base/values'
import { families } from '@/config/families'

/** Only what the server plainly says: a line that may be gone must not be ordered. */
const isTrue = (value: unknown): boolean => value === true

/**
 * Tick and availability hold only for a literal true: 1 or "true" reads as false. An availableQty
 * of 3.7 becomes 3.
 */
export const readCartItem = record({
  id: text,
  skuId: text,
  spuId: text,
  productName: text,
  specName: text,
  mainImage: text,
  unitPrice: notNegative,
  quantity: notNegative,
  checked: isTrue,
  available: isTrue,
  unavailableReason: text,
  /** whole pieces that can be had */
  availableQty: (value) => Math.floor(notNegative(value)),
  minOrderQty: number,
  minOrderIncr: number,
  pricingType: number,
  pricingTypeName: text,
  weighing: flag,
  isFavorite: toBooleanFlag,
})
export type CartItem = Read<typeof readCartItem>

const readGroup = record({
  supplierId: text,
  shopId: text,
  shopName: text,
  shopLogo: text,
  couponTip: text,
  totalQty: number,
  items: list(readCartItem),
})
/** The lines of one shop. */
export type CartGroup = Read<typeof readGroup>

export const readCartSnapshot = record({
  groups: list(readGroup),
  totalCount: number,
  payableAmount: number,
  totalAmount: number,
})
export type CartSnapshot = Read<typeof readCartSnapshot>

/**
 * The snapshot is optional: an answer may bring just a count, and then the store's
 * setCartOperationResult returns false to ask for another load.
 */
const readOperationResult = record({ cartSnapshot: optional(readCartSnapshot), cartCount: number })
/** The answer of every change of the cart. */
export type CartOperationResult = Read<typeof readOperationResult>

export async function fetchCartGroupList(): Promise<CartSnapshot> {
  return readCartSnapshot(await httpClient.get(`${families.cart}/groupList`, undefined, quiet))
}

async function change(path: string, body: object): Promise<CartOperationResult> {
  return readOperationResult(await httpClient.post(`${families.cart}/${path}`, body, quiet))
}

export const addToCart = ({ skuId, quantity }: { skuId: string; quantity: number }): Promise<CartOperationResult> =>
  change('add', { skuId, quantity })

export const updateCartQuantity = ({
  id,
  skuId,
  quantity,
}: {
  id: string
  skuId: string
  quantity: number
}): Promise<CartOperationResult> => change('updateQuantity', { id, skuId, quantity })

export const deleteCartItems = (cartItemIds: string[]): Promise<CartOperationResult> =>
  change('delete', { cartItemIds })

/**
 * The answer is typed unknown because no reader is applied to it, so it can't be handed to the
 * store as an operation result. Lines are named by id even when all of them are meant.
 */
export function selectCartItems(cartItemIds: string[], checked: boolean): Promise<unknown> {
  return httpClient.post(`${families.cart}/select`, { cartItemIds, all: false, checked }, quiet)
}

export function selectCartItem(cartItemId: string, checked: boolean): Promise<unknown> {
  return selectCartItems([cartItemId], checked)
}
