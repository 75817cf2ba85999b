/*
 * Checks the shop caches under fake timers: how long a shop is served as fresh or stale, and which
 * entry goes when the cache is full.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { cacheShopDetail, createShopCache, readCachedShopDetail } from './shopCaches'
import { readShopDetail } from './shops'

beforeEach(() => vi.useFakeTimers())
afterEach(() => vi.useRealTimers())

it('serves a shop while it is fresh, and an older one only when asked', () => {
  cacheShopDetail(' 5 ', readShopDetail({ id: 5, shopName: '面粉行', isFollowed: 1 }))
  expect(readCachedShopDetail('5')).toEqual(readShopDetail({ id: 5, shopName: '面粉行' }))
  // Exactly the fresh time: the age must be below it, so the entry is stale from here on.
  vi.advanceTimersByTime(300_000)
  expect(readCachedShopDetail('5')).toBeUndefined()
  expect(readCachedShopDetail('5', { allowStale: true })?.shopName).toBe('面粉行')
  vi.advanceTimersByTime(1_500_000)
  expect(readCachedShopDetail('5', { allowStale: true })).toBeUndefined()
})

it('drops what was written first', () => {
  const cache = createShopCache<number>({ size: 2, freshFor: 1, keptFor: 2 })
  // Writing "a" again moves it behind "b", so "c" pushes out "b".
  for (const key of ['a', 'b', 'a', 'c']) cache.write(key, 0)
  expect(['a', 'b', 'c'].filter((key) => cache.read(key))).toEqual(['a', 'c'])
})
