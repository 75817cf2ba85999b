/*
 * Remembers the last membership answer on the phone, with the buyer it belongs to. useMembership
 * starts from it until the server has answered, and clears it after a logout or a failed request.
 */
import { readStorage, removeStorage, writeStorage } from '@/base/storage'
import { MARKET_VIP_STATUS_KEY } from '@/base/storageKeys'
import { now } from '@/host/clock'

interface MarketVipRecord {
  userId: string
  isVip: 0 | 1
  /** ms */
  updatedAt: number
}

/** What was last known of this buyer's market membership; undefined for any other buyer. */
export function readMarketVipStatus(userId: string | undefined): 0 | 1 | undefined {
  const record = readStorage<Partial<MarketVipRecord>>(MARKET_VIP_STATUS_KEY)
  if (!userId || record?.userId !== userId) return undefined
  return record.isVip === 0 || record.isVip === 1 ? record.isVip : undefined
}

export function saveMarketVipStatus(userId: string | undefined, isVip: 0 | 1): void {
  // There is one record under one key, so saving for one buyer replaces another's.
  if (userId) writeStorage(MARKET_VIP_STATUS_KEY, { userId, isVip, updatedAt: now() })
}

export function clearMarketVipStatus(): void {
  removeStorage(MARKET_VIP_STATUS_KEY)
}
