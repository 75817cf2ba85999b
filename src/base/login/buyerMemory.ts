import { callSafely } from '@/host/callSafely'
import { isBuyerAwaited, type SessionProblem } from './session'

const forgetters = {
  always: [] as ((reason?: SessionProblem) => void)[],
  withLogin: [] as ((reason?: SessionProblem) => void)[],
  forNextBuyer: [] as (() => void)[],
}

/**
 * For modules that hold something of the buyer in memory: what they pass runs when the login ends or gives way to
 * another buyer's, and when the buyer clears the app's cache: there is no reason then.
 */
export function forgetWithBuyer(forget: (reason?: SessionProblem) => void): void {
  forgetters.always.push(forget)
}

/** The same for what a cleared cache must not take away, the cart for one: it goes with the login only. */
export function forgetWithLogin(forget: (reason?: SessionProblem) => void): void {
  forgetters.withLogin.push(forget)
}

/**
 * For what is stored and waits for the buyer whose login has ended by itself: he finds it again as he left it. It goes
 * with a logout and with another buyer's login. What waits in memory needs none of this: the app starts anew for the next
 * buyer (`loginGuard`). Until then nobody may see it, so it belongs on pages that need a login.
 */
export function forgetForNextBuyer(forget: () => void): void {
  forgetters.forNextBuyer.push(forget)
}

/** For a cleared cache: the login stays. */
export function forgetBuyerMemory(reason?: SessionProblem): void {
  for (const forget of forgetters.always) callSafely(() => forget(reason))
}

/** For the end of a login, and for the change to another buyer's. */
export function forgetLoginMemory(reason?: SessionProblem): void {
  for (const forget of forgetters.withLogin) callSafely(() => forget(reason))
  forgetBuyerMemory(reason)
  if (!reason || reason === 'logout' || !isBuyerAwaited()) forgetLastBuyer()
}

/** Nobody comes back to what waits. */
export function forgetLastBuyer(): void {
  for (const forget of forgetters.forNextBuyer) callSafely(forget)
}
