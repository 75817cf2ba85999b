import { fetchCartGroupList } from './cart'
import { useCartStore } from './cartStore'

async function load(): Promise<void> {
  const cart = useCartStore()
  const request = cart.startRequest()
  cart.setCartList(await fetchCartGroupList(), request)
}

/** Under way, or ended in whichever way. */
export let newestLoad: Promise<void> | undefined

/** Brings the store what the server holds. The caller deals with a failure, the buyer hears nothing. */
export const loadCart = (): Promise<void> => (newestLoad = load())
