import { resetPaginationPrefix } from '@/base/lists/paginationState'
import { forgetBuyerMemory } from '@/base/login/buyerMemory'
import { resetPageStatePrefix } from '@/base/navigation/pageState'
import { invalidateEveryPage } from '@/base/navigation/refreshGate'
import {
  AWAITING_ADDRESS_KEY,
  CURRENT_ADDRESS_KEY,
  LAST_BUYER_KEY,
  LOCATION_KEY,
  MARKET_VIP_STATUS_KEY,
  OPEN_FORMS_KEY,
  SEARCH_HISTORY_KEY,
  TOKEN_EXPIRES_AT_KEY,
  TOKEN_KEY,
  UNANSWERED_KEYS,
  USER_INFO_KEY,
} from '@/base/storageKeys'
import { log } from '@/host/log'
import { keys, removeItem } from '@/host/storage'

/**
 * The login, what the buyer has chosen or typed, his word on analytics, and what may have cost him money already: a
 * cleared cache keeps these.
 */
export const PRESERVED_STORAGE_KEYS: readonly string[] = [
  TOKEN_KEY,
  TOKEN_EXPIRES_AT_KEY,
  USER_INFO_KEY,
  LAST_BUYER_KEY,
  OPEN_FORMS_KEY,
  SEARCH_HISTORY_KEY,
  CURRENT_ADDRESS_KEY,
  AWAITING_ADDRESS_KEY,
  LOCATION_KEY,
  MARKET_VIP_STATUS_KEY,
  'analytics:login_id',
  'analytics:user_properties',
  'analytics:consent_granted',
  'analytics:anonymous_id',
  ...UNANSWERED_KEYS,
]

function clearStorage(): void {
  const failed = keys()
    .filter((key) => !PRESERVED_STORAGE_KEYS.includes(key))
    .filter((key) => {
      try {
        removeItem(key)
        return false
      } catch (failure) {
        log('error', `[appCache] 清除 ${key} 失败:`, failure)
        return true
      }
    })
  if (failed.length) throw new Error(`部分缓存清除失败: ${failed.join(', ')}`)
}

/** What the app holds in memory goes in any case; then it throws when something stored could not be removed. */
export function clearAppCache(): void {
  try {
    clearStorage()
  } finally {
    resetPageStatePrefix('')
    resetPaginationPrefix('')
    forgetBuyerMemory()
    invalidateEveryPage()
  }
}
