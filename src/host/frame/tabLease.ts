import { now, random, steadyNow, timeSince } from '../clock'

/** ms: the longest turn. Whoever holds the name longer has died or sleeps. */
const LEASE = 20_000
/** ms in which a written word has long reached the other tabs */
const SPREAD = 200

/**
 * Turns for engines without locks: the holder of a name stands in the store that all tabs share. Who finds the name free
 * writes himself down and looks again after a moment: of several only the last one still stands there. Two may have it at
 * once all the same: when a tab hangs for that moment between its look and its word, and when one that has slept through
 * its turn goes on. Rejects when the store is blocked or full.
 */
export async function takeLease(name: string): Promise<() => void> {
  const key = `turn ${name}`
  const started = steadyNow()
  while (steadyNow() - started < 2 * LEASE) {
    const mine = `${now()} ${random()}`
    const isFree = timeSince(parseInt(localStorage.getItem(key) ?? '0')) > LEASE
    if (isFree) localStorage.setItem(key, mine)
    await new Promise((resolve) => setTimeout(resolve, SPREAD))
    if (localStorage.getItem(key) !== mine) continue
    const free = () => {
      removeEventListener('pagehide', free)
      if (localStorage.getItem(key) === mine) localStorage.removeItem(key)
    }
    addEventListener('pagehide', free)
    return free
  }
  return () => {}
}
