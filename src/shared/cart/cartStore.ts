import { defineStore } from 'pinia'
import { computed, ref, shallowRef } from 'vue'
import { sameLogin } from '@/base/lateAnswers'
import { forgetWithLogin } from '@/base/login/buyerMemory'
import { requestConfig } from '@/base/request/requestConfig'
import { steadyNow } from '@/host/clock'
import type { CartItem, CartOperationResult, CartSnapshot } from './cart'
import { cartItemsOf, isCartItemSelected, snapshotTotalCount, sumOf } from './cartLines'

/** What the buyer did to one line. */
interface LineEdit {
  id: string
  change: Partial<CartItem> | 'removed'
  /** when the server said yes to it: snapshots asked for before that may not know it */
  answeredAt: number
  /** ms of that yes: for some time after it snapshots come that don't know it either */
  answeredTime?: number
}

/** Taken when a request about the cart leaves, handed back with its answer. */
export interface CartRequest {
  readonly leftAt: number
  /** ms */
  readonly leftTime: number
  readonly isSameLogin: () => boolean
  readonly edits: readonly LineEdit[]
}

const emptyCart: CartSnapshot = { groups: [] }

function withEdits(snapshot: CartSnapshot, edits: readonly LineEdit[]): CartSnapshot {
  if (!edits.length) return snapshot
  const removed = new Set<string>()
  const changed = new Map<string, Partial<CartItem>>()
  for (const { id, change } of edits) {
    if (change === 'removed') removed.add(id)
    else changed.set(id, { ...changed.get(id), ...change })
  }
  const groups = snapshot.groups.map((group) => ({
    ...group,
    totalQty: undefined, // counted before the edits
    items: group.items.filter(({ id }) => !removed.has(id)).map((item) => ({ ...item, ...changed.get(item.id) })),
  }))
  return { ...snapshot, totalCount: undefined, groups: groups.filter((group) => group.items.length) }
}

/** With a quantity its price may change. The tick is left out: this answer may not know the newest one. */
const withoutTick = ({ checked: _, ...line }: CartItem): Partial<CartItem> => line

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
  /** false while nobody has asked for this buyer's cart */
  const isLoaded = ref(false)
  const cartList = computed(() => withEdits(serverCart.value, edits.value))
  const totalCount = ref(0)
  const itemCount = ref(0)

  const cartGroups = computed(() => cartList.value.groups)
  const items = computed(() => cartItemsOf(cartGroups.value))
  const availableItems = computed(() => items.value.filter(({ available }) => available))
  const selectedItems = computed(() => items.value.filter(isCartItemSelected))

  const quantitiesBy = (key: 'spuId' | 'skuId') =>
    computed(() => {
      const quantities = new Map<string, number>()
      for (const item of items.value) {
        const id = item[key]
        quantities.set(id, (quantities.get(id) ?? 0) + item.quantity)
      }
      return quantities
    })
  const productQuantityMap = quantitiesBy('spuId')
  const skuQuantityMap = quantitiesBy('skuId')

  /** Counts requests and answers, which puts them in order. */
  let moment = 0
  /** Snapshots asked for before this moment may know less than the one held. */
  let knownAt = 0
  /** ms. So do those that are asked for before this time: the held one came with a change, and so from no old copy. */
  let keptUntil = 0

  function startRequest(made: readonly LineEdit[] = []): CartRequest {
    return { leftAt: ++moment, leftTime: steadyNow(), isSameLogin: sameLogin(), edits: made }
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

  /** False when a newer one is held. */
  function take(snapshot: CartSnapshot, { leftAt, leftTime }: CartRequest, isAnswer: boolean): boolean {
    const isNews = leftAt >= knownAt && (isAnswer || leftTime >= keptUntil)
    if (isNews) {
      knownAt = leftAt
      isLoaded.value = true
      serverCart.value = snapshot
      const mayLack = ({ answeredTime = 0 }: LineEdit) =>
        !isAnswer && leftTime - answeredTime < requestConfig.mostBehind
      edits.value = edits.value.filter((edit) => edit.answeredAt > leftAt || mayLack(edit))
    }
    recount()
    return isNews
  }

  function setCartList(snapshot: CartSnapshot, request: CartRequest) {
    if (request.isSameLogin()) take(snapshot, request, false)
  }

  /** False when only another load can show what the server did: this answer brought no cart, or one that is outdated. */
  function setCartOperationResult(result: CartOperationResult | undefined, request: CartRequest): boolean {
    if (!request.isSameLogin()) return true
    const answeredAt = ++moment
    const answeredTime = steadyNow()
    const snapshot = result?.cartSnapshot
    const lines = new Map(cartItemsOf(snapshot?.groups ?? []).map((item) => [item.id, item]))
    edits.value = edits.value.map((edit) => {
      if (!request.edits.includes(edit)) return edit
      const line = typeof edit.change === 'object' && 'quantity' in edit.change && lines.get(edit.id)
      return { ...edit, answeredAt, answeredTime, change: line ? withoutTick(line) : edit.change }
    })
    if (!snapshot) {
      setTotalCount(result?.cartCount ?? totalCount.value)
      return false
    }
    const isTaken = take(snapshot, request, true)
    if (isTaken) keptUntil = answeredTime + requestConfig.mostBehind
    // no edit tells of an added line: a load that left before this answer must not take it away
    if (isTaken && !request.edits.length) knownAt = answeredAt
    return isTaken
  }

  /** Whether this cart has what the buyer did: then a change without an answer has reached the server. */
  function hasChange({ groups }: CartSnapshot, { edits: made }: CartRequest): boolean {
    const lines = new Map(cartItemsOf(groups).map((item) => [item.id, item]))
    return made.every(({ id, change }) => {
      const line = lines.get(id)
      if (change === 'removed' || !line) return change === 'removed' && !line
      return Object.entries(change).every(([key, value]) => line[key as keyof CartItem] === value)
    })
  }

  const shownLines = () => items.value.map((item) => `${item.id} ${item.quantity} ${isCartItemSelected(item)}`).join()

  /**
   * The server refused the change: its lines show again what the server holds. False when they showed that already, or
   * show what the buyer has done to them since.
   */
  function undoChange(request: CartRequest): boolean {
    const before = shownLines()
    edits.value = edits.value.filter((edit) => !request.edits.includes(edit))
    recount()
    return shownLines() !== before
  }

  function editLines(change: LineEdit['change'], concerns: (item: CartItem) => boolean): CartRequest {
    const made = items.value.filter(concerns).map((item) => ({ id: item.id, change, answeredAt: Infinity }))
    edits.value = [...edits.value, ...made]
    recount()
    return startRequest(made)
  }

  const isOneOf =
    (ids: readonly string[]) =>
    ({ id }: CartItem) =>
      ids.includes(id)

  return {
    cartList,
    isLoaded,
    totalCount,
    itemCount,
    cartGroups,
    productQuantityMap,
    selectedCount: computed(() => sumOf(selectedItems.value, ({ quantity }) => quantity)),
    totalPrice: computed(() => sumOf(selectedItems.value, ({ unitPrice, quantity }) => unitPrice * quantity)),
    isAllSelected: computed(
      () => availableItems.value.length > 0 && selectedItems.value.length === availableItems.value.length,
    ),
    canCheckout: computed(() => selectedItems.value.length > 0),
    getCartCount: () => totalCount.value,
    getSkuQuantity: (skuId: string) => skuQuantityMap.value.get(skuId) ?? 0,
    getProductQuantity: (spuId: string) => productQuantityMap.value.get(spuId) ?? 0,

    startRequest: () => startRequest(),
    setCartList,
    setCartOperationResult,
    hasChange,
    undoChange,

    updateItemQuantity: (id: string, quantity: number) => editLines({ quantity }, isOneOf([id])),
    /** A line that can't be bought can't be ticked either; unticking always works. */
    updateItemChecked: (id: string, checked: boolean) =>
      editLines({ checked }, (item) => isOneOf([id])(item) && (!checked || item.available)),
    updateSupplierChecked: (ids: readonly string[], checked: boolean) =>
      editLines({ checked }, (item) => isOneOf(ids)(item) && item.available),
    updateAllChecked: (checked: boolean) => editLines({ checked }, ({ available }) => available),
    removeCartItems: (ids: readonly string[]) => editLines('removed', isOneOf(ids)),

    clearCart() {
      isLoaded.value = false
      keptUntil = 0
      serverCart.value = emptyCart
      edits.value = []
      recount()
    },
    setTotalCount,
    setItemCount,
  }
})

forgetWithLogin(() => useCartStore().clearCart())
