import { fetchCartGroupList } from './cart'
import { useCartStore } from './cartStore'

/** Brings the store what the server holds. Quiet: the caller deals with a failure, the buyer hears nothing. */
export async function loadCart({ isQuiet = true } = {}): Promise<void> {
  const cart = useCartStore()
  const request = cart.startRequest()
  cart.setCartList(await fetchCartGroupList(isQuiet), request)
}
