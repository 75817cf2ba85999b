import { toFiniteNumber, toText } from '@/base/values'
import type { CartGroup, CartItem, CartSnapshot } from './cart'

/** How the lines of a cart are read; every page that shows or counts them reads them here. */

export const isCartItemAvailable = (item: CartItem): boolean => item.available === true

/** Only what can be bought can be selected. */
export const isCartItemSelected = (item: CartItem): boolean => item.checked === true && isCartItemAvailable(item)

export const cartItemIdOf = (item: CartItem): string => toText(item.id)

export const cartItemQuantity = (item: CartItem): number => Math.max(0, toFiniteNumber(item.quantity))

export const cartItemPrice = (item: CartItem): number => Math.max(0, toFiniteNumber(item.unitPrice))

export const cartItemsOf = (groups: readonly CartGroup[]): CartItem[] => groups.flatMap((group) => group.items ?? [])

export const sumOf = <T>(list: readonly T[], value: (member: T) => number): number =>
  list.reduce((sum, member) => sum + value(member), 0)

/** The server's own count, else that of each shop, else what its lines add up to. */
export function snapshotTotalCount(snapshot: CartSnapshot): number {
  const total = toFiniteNumber(snapshot.totalCount, -1)
  if (total >= 0) return total
  return sumOf(snapshot.groups, (group) =>
    toFiniteNumber(group.totalQty, sumOf(cartItemsOf([group]), cartItemQuantity)),
  )
}

export const formatBadgeCount = (count: number): string => (count > 99 ? '99+' : String(count))
