import { forgetWithLogin } from '@/base/login/buyerMemory'
import { isSessionValid } from '@/base/login/session'
import { invalidatePageRefresh } from '@/base/navigation/refreshGate'
import { CART_PAGE } from '@/base/pagePath'
import { lookInTime } from '@/base/request/behind'
import { UnansweredError, UnknownEndError } from '@/base/request/request'
import { sendChange } from '@/base/request/sendChange'
import { steadyNow } from '@/host/clock'
import { addToCart, fetchCartGroupList, updateCartQuantity, type CartOperationResult } from './cart'
import { cartItemsOf, sumOf } from './cartLines'
import { useCartStore } from './cartStore'
import { loadCart } from './loadCart'

/** What the next addition starts from: a page of product cards may be the first that needs the cart. */
export async function ensureCart(): Promise<void> {
  if (isSessionValid() && !useCartStore().isLoaded) await loadCart().catch(() => {}) // adding tells what is wrong
}

/** Additions without an answer, by SKU. */
const unanswered = new Map<
  string,
  {
    /** how many pieces the cart held before, and may hold since */
    possible: number[]
    lostAt: number
  }
>()
forgetWithLogin(() => unanswered.clear())

/**
 * The one way into the cart. Pieces whose answer was lost may lie in it: the next tap looks there first, and brings the
 * cart to what the buyer wants now. `undefined` stands for an answer that was lost like that.
 */
export async function putIntoCart(line: { skuId: string; quantity: number }): Promise<CartOperationResult | undefined> {
  const { skuId, quantity } = line
  await ensureCart()
  const cart = useCartStore()
  const held = cart.getSkuQuantity(skuId)
  const wanted = held + quantity
  const hasWanted = () => cart.getSkuQuantity(skuId) === wanted
  let change = () => addToCart(line)
  const { possible, lostAt } = unanswered.get(skuId) ?? { possible: [], lostAt: 0 }
  const isUnseen = possible[0] === held // else he has seen since then what became of it
  if (isUnseen) {
    const look = () => loadCart().then(() => cart.getSkuQuantity(skuId)) // one that can't be read gets no more pieces
    const present = await lookInTime(look, (seen) => seen !== held, steadyNow() - lostAt)
    if (!possible.includes(present)) throw new UnknownEndError() // another phone's pieces are among them
    const arrived = cartItemsOf(cart.cartGroups).find((one) => one.skuId === skuId)
    if (arrived && present !== held) {
      const { id } = arrived
      change = () => updateCartQuantity({ id, skuId, quantity: wanted })
    }
  }
  let answer: CartOperationResult | undefined

  async function send(): Promise<void> {
    const request = cart.startRequest()
    try {
      answer = await change()
      if (!cart.setCartOperationResult(answer, request)) await loadCart().catch(() => {}) // the count is there at least
    } finally {
      invalidatePageRefresh(CART_PAGE)
    }
  }
  /** An answer that shows the pieces is the newest cart; one that doesn't may be old, and shows the buyer nothing. */
  async function isDone(): Promise<boolean> {
    const request = cart.startRequest()
    const snapshot = await fetchCartGroupList()
    const lines = cartItemsOf(snapshot.groups).filter((one) => one.skuId === skuId)
    const present = sumOf(lines, (line) => line.quantity)
    if (present === held) return false
    cart.setCartList(snapshot, request)
    // another phone has changed it too, and nobody can tell whose pieces these are
    if (present !== wanted) throw new Error('数量已变化')
    return true
  }
  try {
    if (!hasWanted()) await sendChange({ of: `cart ${skuId}`, to: `${held} + ${quantity}`, send, isDone })
    unanswered.delete(skuId)
  } catch (failure) {
    if (failure instanceof UnansweredError) {
      unanswered.set(skuId, { possible: [...(isUnseen ? possible : [held]), wanted], lostAt: steadyNow() })
    }
    throw failure
  }
  return answer
}
