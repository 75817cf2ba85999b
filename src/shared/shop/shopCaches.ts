import { forgetWithBuyer } from '@/base/login/buyerMemory'
import { toTrimmedId } from '@/base/values'
import { now, timeSince } from '@/host/clock'
import type { ShopDetail } from './shops'

const caches: Map<string, unknown>[] = []

export function clearShopCaches(): void {
  for (const entries of caches) entries.clear()
}
forgetWithBuyer(clearShopCaches)

/** Entries stand in the order of their age, the oldest first. */
function trimCacheToSize(entries: Map<string, unknown>, limit: number): void {
  for (const oldest of [...entries.keys()].slice(0, Math.max(0, entries.size - limit))) entries.delete(oldest)
}

/** Keeps what was written last. A fresh entry serves as it is, a stale one only until it has been loaded again. */
export function createShopCache<T>(o: { size: number; freshFor: number; keptFor: number }) {
  const entries = new Map<string, { value: T; cachedAt: number }>()
  caches.push(entries)
  return {
    read(key: string): { value: T; isFresh: boolean } | undefined {
      const entry = entries.get(key)
      if (!entry) return undefined
      const age = timeSince(entry.cachedAt)
      if (age < o.keptFor) return { value: entry.value, isFresh: age < o.freshFor }
      entries.delete(key)
      return undefined
    },
    write(key: string, value: T): void {
      entries.delete(key)
      entries.set(key, { value, cachedAt: now() })
      trimCacheToSize(entries, o.size)
    },
  }
}

const shopDetailCache = createShopCache<ShopDetail>({ size: 20, freshFor: 300_000, keptFor: 1_800_000 })

/** Whether the buyer follows the shop is never cached: the favourite store knows. */
export function cacheShopDetail(shopId: unknown, { isFollowed: _, ...detail }: ShopDetail): void {
  shopDetailCache.write(toTrimmedId(shopId), detail)
}

/** `allowStale` serves when the shop can't be loaded. */
export function readCachedShopDetail(shopId: unknown, { allowStale = false } = {}): ShopDetail | undefined {
  const entry = shopDetailCache.read(toTrimmedId(shopId))
  return entry && (entry.isFresh || allowStale) ? { ...entry.value } : undefined
}
