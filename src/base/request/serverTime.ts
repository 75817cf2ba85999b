import { now, steadyNow } from '@/host/clock'

/** ms that the server's clock is ahead of the phone's */
let ahead: number | undefined

/** From an answer's `Date`, where the browser lets the app read it. */
export function hearServerTime(date = ''): void {
  const time = Date.parse(date)
  if (!Number.isNaN(time)) ahead = time - now()
}

export const isServerTimeKnown = (): boolean => ahead !== undefined

/** ms since 1970, for what servers check: a phone's clock may be wrong. */
export const serverTime = (): number => now() + (ahead ?? 0)

/** The noted moments of this start, on the clock that neither a slow answer nor a correction moves. */
const steadyMoments = new Map<number, number>()

/** Now, for what may be looked at again after another start. */
export function noteMoment(): number {
  const moment = serverTime()
  steadyMoments.set(moment, steadyNow())
  return moment
}

/** ms since a noted moment */
export function timeSinceMoment(moment: number): number {
  const here = steadyMoments.get(moment)
  return here === undefined ? serverTime() - moment : steadyNow() - here
}
