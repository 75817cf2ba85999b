import { log } from '@/host/log'
import { useUserStore } from '@/stores/user'
import { resetPageStatePrefix } from './pageState'
import { invalidatePageRefresh } from './refreshGate'
import type { SessionProblem } from './session'
import { removeStorage } from './storage'
import * as keys from './storageKeys'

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

const steps: (() => void)[] = [
  () => useUserStore().logout(),
  () => resetPageStatePrefix('user:'),
  () => resetPageStatePrefix('order:'),
  () => ['/pages/cart/index', '/pages/user/index', '/pages/assistant/index'].forEach(invalidatePageRefresh),
]

let clearing = false

/** Ends the login on this phone. A step that fails keeps none of the others from forgetting the buyer. */
export function clearSession(_reason: SessionProblem): void {
  if (clearing) return
  clearing = true
  BUYER_KEYS.forEach(removeStorage)
  for (const step of steps) {
    try {
      step()
    } catch (failure) {
      log('error', '[auth] 清除登录状态失败:', failure)
    }
  }
  clearing = false
}
