import { loginNumber, readSession } from '@/base/login/session'
import { isSilent } from '@/base/request/droppedError'
import { sleep, toText } from '@/base/values'
import { oneAtATimeFor } from './runningLoads'

export { HELP_PATIENCE, newestForAll, newestWins, oneAtATime, waitBriefly } from './runningLoads'

/**
 * Most of what goes wrong here is an answer that arrives too late. These tools say in one word which answer counts.
 */

/** One at a time for a buyer's own records. */
export const oneAtATimeForBuyer = <T>(load: () => Promise<T>): (() => Promise<T>) => oneAtATimeFor(loginNumber, load)

/** For what stands beside a list and has no "重试" of its own, its filters say: a lost answer is asked for once more. */
export const askedTwice = <T>(ask: () => Promise<T>): Promise<T> =>
  ask().catch((failure: unknown) => {
    if (isSilent(failure)) throw failure // without a login it would only bring the next prompt
    return sleep(1000).then(ask)
  })

/** Take it before asking: it says whether the login that asked is still held. */
export function sameLogin(): () => boolean {
  const login = loginNumber()
  return () => loginNumber() === login
}

/** For what was sent: it is still his when he has logged in anew meanwhile. */
export function sameAccount(): () => boolean {
  const account = () => toText(readSession().userInfo?.userId)
  const mine = account()
  return () => account() === mine
}
