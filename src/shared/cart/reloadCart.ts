import { invalidatePageRefresh } from '@/base/navigation/refreshGate'
import { CART_PAGE } from '@/base/pagePath'
import { loadCart } from './loadCart'

/** After a change that somebody else made, or whose answer was lost: every page shows what the server holds. */
export async function reloadCart(): Promise<void> {
  invalidatePageRefresh(CART_PAGE)
  await loadCart().catch(() => {}) // the cart page tries again on its next show
}
