import { watch } from 'vue'
import { readStorage } from '@/base/storage'
import { LAST_BUYER_KEY } from '@/base/storageKeys'
import { forgetWithLogin } from './buyerMemory'
import { useSessionStore } from './session'

/**
 * For what waits in the tab for the buyer's return, also after a login that has run out: what is passed runs after a
 * logout, and when somebody else logs in. Call it at the start of the app, since the page that fills the tab may not
 * have been opened since it was reloaded.
 */
export function forgetWithoutReturn(forget: () => void): void {
  const session = useSessionStore()
  watch(() => session.lastBuyerId, forget, { flush: 'sync' })
  // another tab's logout has removed the key already
  forgetWithLogin((reason) => (reason === 'logout' || !readStorage(LAST_BUYER_KEY)) && forget())
}
