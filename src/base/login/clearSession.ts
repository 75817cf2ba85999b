import { removeStorage } from '@/base/storage'
import { BUYER_KEYS } from '@/base/storageKeys'
import { callSafely } from '@/host/callSafely'
import { forgetLoginMemory } from './buyerMemory'
import { useSessionStore, type SessionProblem } from './session'

let clearing = false

/** Ends the login on this phone. Whoever holds something of the buyer's has registered with `buyerMemory`. */
export function clearSession(reason: SessionProblem): void {
  if (clearing) return
  clearing = true
  forgetLoginMemory(reason) // first: some of it is told by the login that ends
  BUYER_KEYS.forEach(removeStorage)
  callSafely(() => useSessionStore().drop())
  clearing = false
}
