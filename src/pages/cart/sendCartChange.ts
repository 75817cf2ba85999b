import { isHandledAuthError } from '@/base/login/authError'
import { invalidatePageRefresh } from '@/base/navigation/refreshGate'
import { CART_PAGE } from '@/base/pagePath'
import { lookInTime } from '@/base/request/behind'
import { DroppedError } from '@/base/request/droppedError'
import { UnansweredError, UnknownEndError } from '@/base/request/request'
import { log } from '@/host/log'
import { fetchCartGroupList } from '@/shared/cart/cart'
import { useCartStore, type CartRequest } from '@/shared/cart/cartStore'
import { loadCart } from '@/shared/cart/loadCart'

/** Shows what the server holds. False when it can't be asked: then the page asks on its next show. */
export async function lookAtCart(): Promise<boolean> {
  try {
    await loadCart()
    return true
  } catch {
    invalidatePageRefresh(CART_PAGE)
    return false
  }
}

/** The server may have made the change, and an old copy of its records tell nothing of it yet. */
async function lookForChange(change: CartRequest): Promise<boolean> {
  const cart = useCartStore()
  const look = async () => {
    const request = cart.startRequest()
    const snapshot = await fetchCartGroupList()
    return { request, snapshot, isDone: !change.isSameLogin() || cart.hasChange(snapshot, change) }
  }
  try {
    const { request, snapshot, isDone } = await lookInTime(look, (seen) => seen.isDone)
    if (isDone) cart.setCartOperationResult(undefined, change) // this cart may be too old to take another one's place
    cart.setCartList(snapshot, request)
    return true
  } catch {
    invalidatePageRefresh(CART_PAGE)
    return false
  }
}

/**
 * Sends a change that is on screen already; `send` also hands the store the answer. Where none comes, or a refusal, the
 * server may hold what the buyer wants all the same: the change is taken back over its newest cart, and `isDone` says
 * that nothing on screen had to go back. `failure` is what there is to tell.
 */
export async function sendCartChange(
  change: CartRequest,
  name: string,
  send: () => Promise<void>,
): Promise<{ isDone: boolean; failure?: unknown }> {
  const cart = useCartStore()
  try {
    await send()
    return { isDone: true }
  } catch (failure) {
    log('error', `[Cart] ${name}:`, failure)
    const isLoginGone = () => isHandledAuthError(failure) || !change.isSameLogin()
    const look = () => (failure instanceof UnansweredError ? lookForChange(change) : lookAtCart())
    const isKnown = isLoginGone() || (await look())
    const goesBack = cart.undoChange(change)
    if (isLoginGone()) return { isDone: false, failure: new DroppedError() }
    const isUnknown = !isKnown && failure instanceof UnansweredError
    return { isDone: !goesBack, failure: isUnknown ? new UnknownEndError() : failure }
  }
}
