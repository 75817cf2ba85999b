import { analytics } from '@/analytics/analytics'
import { resetPaginationPrefix } from '@/base/lists/paginationState'
import { resetPageStatePrefix } from '@/base/navigation/pageState'
import { invalidatePageRefresh } from '@/base/navigation/refreshGate'
import { readStorage, removeStorage } from '@/base/storage'
import * as keys from '@/base/storageKeys'
import { callSafely } from '@/host/callSafely'
import { useCartStore } from '@/shared/cart/cartStore'
import { forgetBuyerMemory } from './buyerMemory'
import type { SessionProblem } from './session'
import { useUserStore } from './userStore'

/** Everything on the phone that belongs to the buyer who was logged in. */
const BUYER_KEYS = [
  keys.MARKET_VIP_STATUS_KEY,
  keys.TOKEN_KEY,
  keys.TOKEN_EXPIRES_AT_KEY,
  keys.USER_INFO_KEY,
  keys.SEARCH_HISTORY_KEY,
  keys.CURRENT_ADDRESS_KEY,
  keys.HOME_ADDRESS_FOR_SELECT_KEY,
  keys.ORDER_CONFIRM_ADDRESS_KEY,
  keys.SELECTED_LEDGER_BOOK_KEY,
  keys.ORDER_LIST_STATUS_KEY,
]

/** What pages and lists keep of the buyer's own records, by the start of its key; what is public stays. */
const BUYER_STATES = ['user:', 'order:', 'buyer:aftersales:list', 'market-my-posts', 'recruitment:mine:']

const steps: ((reason: SessionProblem) => void)[] = [
  (reason) => {
    if (reason === 'logout' || readStorage(keys.USER_INFO_KEY) !== null) analytics.logout()
  },
  () => BUYER_KEYS.forEach(removeStorage),
  () => useUserStore().logout(),
  () => useCartStore().clearCart(),
  () => BUYER_STATES.forEach(resetPageStatePrefix),
  () => BUYER_STATES.forEach(resetPaginationPrefix),
  forgetBuyerMemory,
  () => ['/pages/cart/index', '/pages/user/index', '/pages/assistant/index'].forEach(invalidatePageRefresh),
]

let clearing = false

/** Ends the login on this phone. A step that fails keeps none of the others from forgetting the buyer. */
export function clearSession(reason: SessionProblem): void {
  if (clearing) return
  clearing = true
  for (const step of steps) callSafely(() => step(reason))
  clearing = false
}
