import { fetchCartGroupList } from '@/api/cart'
import { useCartStore } from '@/stores/cart'

/** Brings the store what the server holds. Quiet: the caller deals with a failure, the buyer hears nothing. */
export async function loadCart({ isQuiet = true } = {}): Promise<void> {
  const cart = useCartStore()
  const request = cart.startRequest()
  cart.setCartList(await fetchCartGroupList(isQuiet), request)
}
