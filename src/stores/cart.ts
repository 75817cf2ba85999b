import { defineStore } from 'pinia'
import { computed, ref, shallowRef } from 'vue'
import type { CartItem, CartOperationResult, CartSnapshot } from '@/api/cart'
import { sameBuyer } from '@/utils/lateAnswers'
import { toFiniteNumber, toText } from '@/utils/values'
import {
  cartItemIdOf,
  cartItemPrice,
  cartItemQuantity,
  cartItemsOf,
  isCartItemAvailable,
  isCartItemSelected,
  snapshotTotalCount,
  sumOf,
} from './cartLines'

/** What the buyer did to one line. */
interface LineEdit {
  id: string
  field: 'quantity' | 'checked' | 'removed'
  value: number | boolean
  /** when the server said yes to it: snapshots asked for before that may not know it */
  answeredAt: number
}

/** Taken when a request about the cart leaves, handed back with its answer. */
export interface CartRequest {
  readonly leftAt: number
  readonly isSameBuyer: () => boolean
  readonly edits: readonly LineEdit[]
}

const emptyCart: CartSnapshot = { groups: [] }

function withEdits(snapshot: CartSnapshot, edits: readonly LineEdit[]): CartSnapshot {
  if (!edits.length) return snapshot
  const changes = new Map<string, Partial<Record<LineEdit['field'], LineEdit['value']>>>()
  for (const { id, field, value } of edits) changes.set(id, { ...changes.get(id), [field]: value })
  const groups = snapshot.groups.map((group) => ({
    ...group,
    totalQty: undefined, // counted before the edits
    items: cartItemsOf([group])
      .filter((item) => !changes.get(cartItemIdOf(item))?.removed)
      .map((item): CartItem => Object.assign({ ...item }, changes.get(cartItemIdOf(item)))),
  }))
  return { ...snapshot, totalCount: undefined, groups: groups.filter((group) => group.items.length) }
}

/**
 * The buyer's cart: the server's last snapshot, and over it what the buyer has changed since.
 *
 * Answers come late and out of order, so each comes with its request. A load starts with `startRequest()`, a change
 * with the method that makes it on screen; `setCartList`, `setCartOperationResult` or `undoChange` ends it. No answer
 * undoes what it can't know, and none reaches another buyer's cart.
 */
export const useCartStore = defineStore('cart', () => {
  const serverCart = shallowRef(emptyCart)
  const edits = shallowRef<readonly LineEdit[]>([])
  const cartList = computed(() => withEdits(serverCart.value, edits.value))
  const totalCount = ref(0)
  const itemCount = ref(0)

  const cartGroups = computed(() => cartList.value.groups)
  const items = computed(() => cartItemsOf(cartGroups.value))
  const availableItems = computed(() => items.value.filter(isCartItemAvailable))
  const selectedItems = computed(() => items.value.filter(isCartItemSelected))

  const quantitiesBy = (key: 'spuId' | 'skuId') =>
    computed(() => {
      const quantities = new Map<string, number>()
      for (const item of items.value) {
        const id = toText(item[key])
        quantities.set(id, (quantities.get(id) ?? 0) + cartItemQuantity(item))
      }
      return quantities
    })
  const productQuantityMap = quantitiesBy('spuId')
  const skuQuantityMap = quantitiesBy('skuId')

  /** Counts requests and answers, which puts them in order. */
  let moment = 0
  /** A load that left before this moment knows less than the snapshot held. */
  let knownAt = 0

  function startRequest(made: readonly LineEdit[] = []): CartRequest {
    return { leftAt: ++moment, isSameBuyer: sameBuyer(), edits: made }
  }

  function setTotalCount(count: number) {
    totalCount.value = Math.max(0, count)
  }

  function setItemCount(count: number) {
    itemCount.value = Math.max(0, count)
  }

  function recount() {
    setTotalCount(snapshotTotalCount(cartList.value))
    setItemCount(items.value.length)
  }

  function take(snapshot: CartSnapshot | null | undefined, leftAt: number) {
    serverCart.value = snapshot?.groups ? snapshot : emptyCart
    edits.value = edits.value.filter((edit) => edit.answeredAt > leftAt)
    recount()
  }

  function setCartList(snapshot: CartSnapshot | null | undefined, request: CartRequest) {
    if (!request.isSameBuyer() || request.leftAt < knownAt) return
    knownAt = request.leftAt
    take(snapshot, request.leftAt)
  }

  function setCartOperationResult(result: CartOperationResult | null | undefined, request: CartRequest) {
    if (!request.isSameBuyer()) return
    const answeredAt = ++moment
    const snapshot = result?.cartSnapshot
    const lines = new Map(cartItemsOf(snapshot?.groups ?? []).map((item) => [cartItemIdOf(item), item]))
    edits.value = edits.value.map((edit) => {
      if (!request.edits.includes(edit)) return edit
      const line: Partial<Record<LineEdit['field'], LineEdit['value']>> = { ...lines.get(edit.id) }
      return { ...edit, value: line[edit.field] ?? edit.value, answeredAt }
    })
    if (snapshot) {
      knownAt = answeredAt
      take(snapshot, request.leftAt)
    } else {
      setTotalCount(toFiniteNumber(result?.cartCount, totalCount.value))
    }
  }

  /** The server refused the change: its lines show again what the server holds. */
  function undoChange(request: CartRequest) {
    edits.value = edits.value.filter((edit) => !request.edits.includes(edit))
    recount()
  }

  function editLines(field: LineEdit['field'], value: LineEdit['value'], concerns: (item: CartItem) => boolean) {
    const made = items.value
      .filter(concerns)
      .map((item) => ({ id: cartItemIdOf(item), field, value, answeredAt: Infinity }))
    edits.value = [...edits.value, ...made]
    recount()
    return startRequest(made)
  }

  const isOneOf = (ids: readonly string[]) => (item: CartItem) => ids.includes(cartItemIdOf(item))

  return {
    cartList,
    totalCount,
    itemCount,
    cartGroups,
    productQuantityMap,
    selectedCount: computed(() => sumOf(selectedItems.value, cartItemQuantity)),
    totalPrice: computed(() => sumOf(selectedItems.value, (item) => cartItemPrice(item) * cartItemQuantity(item))),
    isAllSelected: computed(
      () => availableItems.value.length > 0 && selectedItems.value.length === availableItems.value.length,
    ),
    canCheckout: computed(() => selectedItems.value.length > 0),
    getCartCount: () => totalCount.value,
    getSkuQuantity: (skuId: unknown) => skuQuantityMap.value.get(toText(skuId)) ?? 0,
    getProductQuantity: (spuId: unknown) => productQuantityMap.value.get(toText(spuId)) ?? 0,

    startRequest: () => startRequest(),
    setCartList,
    setCartOperationResult,
    undoChange,

    updateItemQuantity: (id: string, quantity: number) => editLines('quantity', quantity, isOneOf([id])),
    /** A line that can't be bought can't be ticked either; unticking always works. */
    updateItemChecked: (id: string, checked: boolean) =>
      editLines('checked', checked, (item) => isOneOf([id])(item) && (!checked || isCartItemAvailable(item))),
    updateSupplierChecked: (ids: readonly string[], checked: boolean) =>
      editLines('checked', checked, (item) => isOneOf(ids)(item) && isCartItemAvailable(item)),
    updateAllChecked: (checked: boolean) => editLines('checked', checked, isCartItemAvailable),
    removeCartItems: (ids: readonly string[]) => editLines('removed', true, isOneOf(ids)),

    clearCart() {
      serverCart.value = emptyCart
      edits.value = []
      recount()
    },
    setTotalCount,
    setItemCount,
  }
})
