import { removeStorage } from '@/base/storage'
import { BUYER_KEYS, LAST_BUYER_KEY, RETURNING_BUYER_KEYS } from '@/base/storageKeys'
import { callSafely } from '@/host/callSafely'
import { forgetLoginMemory } from './buyerMemory'
import { followOtherTabs } from './otherTabs'
import { useSessionStore, type SessionProblem } from './session'

let clearing = false

/**
 * Ends the login on this phone. Whoever holds something of the buyer's has registered with `buyerMemory`. Only the login
 * that this tab holds: the one that another tab has put in its place is followed.
 */
export function clearSession(reason: SessionProblem): void {
  if (clearing || followOtherTabs()) return
  clearing = true
  forgetLoginMemory(reason) // first: some of it is told by the login that ends
  BUYER_KEYS.filter((key) => reason === 'logout' || !RETURNING_BUYER_KEYS.includes(key)).forEach(removeStorage)
  if (reason === 'logout') removeStorage(LAST_BUYER_KEY) // nobody is to come back to his pages
  callSafely(() => useSessionStore().drop())
  clearing = false
}
