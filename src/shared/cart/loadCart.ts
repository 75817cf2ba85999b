import { invalidatePageRefresh } from '@/base/navigation/refreshGate'
import { CART_PAGE } from '@/base/pagePath'
import { fetchCartGroupList } from './cart'
import { useCartStore } from './cartStore'

/** Brings the store what the server holds. The caller deals with a failure, the buyer hears nothing. */
export async function loadCart(): Promise<void> {
  const cart = useCartStore()
  const request = cart.startRequest()
  cart.setCartList(await fetchCartGroupList(), request)
}

/** After a change that somebody else made, or whose answer was lost: every page shows what the server holds. */
export async function reloadCart(): Promise<void> {
  invalidatePageRefresh(CART_PAGE)
  await loadCart().catch(() => {}) // the cart page tries again on its next show
}
