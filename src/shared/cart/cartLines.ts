import type { CartGroup, CartItem, CartSnapshot } from './cart'

/** Only what can be bought can be selected. */
export const isCartItemSelected = (item: CartItem): boolean => item.checked && item.available

export const cartItemsOf = (groups: readonly CartGroup[]): CartItem[] => groups.flatMap((group) => group.items)

export const sumOf = <T>(list: readonly T[], value: (member: T) => number): number =>
  list.reduce((sum, member) => sum + value(member), 0)

/** The server's own count, else that of each shop, else what its lines add up to. */
export function snapshotTotalCount(snapshot: CartSnapshot): number {
  const { totalCount = -1, groups } = snapshot
  if (totalCount >= 0) return totalCount
  return sumOf(groups, ({ totalQty, items }) => totalQty ?? sumOf(items, ({ quantity }) => quantity))
}

export const formatBadgeCount = (count: number): string => (count > 99 ? '99+' : String(count))
