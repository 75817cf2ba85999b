import { waitBriefly } from '@/base/lateAnswers'
import { hasFirstPicture } from '@/host/firstPicture'
import { fetchCartGroupList } from './cart'
import { useCartStore } from './cartStore'

async function load(): Promise<void> {
  const cart = useCartStore()
  const request = cart.startRequest()
  cart.setCartList(await fetchCartGroupList(), request)
}

/** Under way, or ended in whichever way. */
let newestLoad: Promise<void> | undefined

/** Brings the store what the server holds. The caller deals with a failure, the buyer hears nothing. */
export const loadCart = (): Promise<void> => (newestLoad = load())

/** The same for a page: an app that opens with it has asked already, while the page's file was on its way. */
export async function loadCartForPage(): Promise<void> {
  if (!hasFirstPicture.value && newestLoad) {
    await waitBriefly(newestLoad).catch(() => {}) // then the page asks, and tells what is wrong
    if (useCartStore().isLoaded) return
  }
  await loadCart()
}
