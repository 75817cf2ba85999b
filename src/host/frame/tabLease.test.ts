/*
 * Runs several askers for one name against a fake store whose writes land 50 ms late, under fake
 * timers, so that all of them see the name free before any word arrives. The late writes are what
 * make the askers collide.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { takeLease } from './tabLease'

/** What a tab writes reaches the store, and so everybody's next look, a little later. */
const store = new Map<string, string>()
const later = (write: () => void) => void setTimeout(write, 50)
const localStorage = {
  getItem: (key: string) => store.get(key) ?? null,
  setItem: (key: string, text: string) => later(() => store.set(key, text)),
  removeItem: (key: string) => later(() => store.delete(key)),
}

beforeEach(() => {
  vi.useFakeTimers()
  store.clear()
  vi.stubGlobal('localStorage', localStorage)
  vi.stubGlobal('addEventListener', () => {})
  vi.stubGlobal('removeEventListener', () => {})
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

it('lets tabs that ask at the same moment in one after the other, and past one that has died', async () => {
  const holders: number[] = []
  const ask = async (tab: number) => {
    const free = await takeLease('chat 1')
    holders.push(tab)
    return free
  }
  const tabs = [0, 1, 2].map(ask)
  // All three write at 0 ms, the last word stands from 50 ms on, and at 200 ms only its writer
  // finds itself there.
  await vi.advanceTimersByTimeAsync(1000)
  expect(holders).toHaveLength(1)
  const first = await tabs[holders[0] ?? 0]
  first?.()
  await vi.advanceTimersByTimeAsync(1000)
  expect(holders).toHaveLength(2) // and this one never says that it has done
  // The second holder wrote after about 1200 ms; at 20,000 ms its word is still younger than the
  // 20 s lease, at 22,000 ms it is older.
  await vi.advanceTimersByTimeAsync(18_000)
  expect(holders).toHaveLength(2)
  await vi.advanceTimersByTimeAsync(2000)
  expect(new Set(holders).size).toBe(3)
  first?.() // gives nobody else's turn away
  void ask(3)
  await vi.advanceTimersByTimeAsync(1000)
  expect(holders).toHaveLength(3)
})

it('lets nobody wait for ever, whatever the store makes of its words', async () => {
  // No word ever lands, so each round fails until twice the lease, 40 s, has gone by.
  vi.stubGlobal('localStorage', { ...localStorage, setItem() {} })
  const turn = takeLease('chat 1')
  await vi.advanceTimersByTimeAsync(41_000)
  await turn
})
