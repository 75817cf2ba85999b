import { now } from '@/host/clock'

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
