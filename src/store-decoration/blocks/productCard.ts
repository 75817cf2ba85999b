import { formatItemPrice } from '@/base/format'
import type { ProductRow, ValidProductRow } from '../adapters'

/** A quantity that a record leaves out or spoils counts as one. */
const toCount = (value: unknown): number => {
  const number = Number(value)
  return Number.isFinite(number) && number > 0 ? Math.max(1, Math.floor(number)) : 1
}

/** Says from how many on, and in which steps, a product is sold; "" when by the piece. */
export function minOrderBadgeText(minOrderQty?: number, minOrderIncr?: number): string {
  const [least, step] = [toCount(minOrderQty), toCount(minOrderIncr)]
  return [least > 1 && `${least}件起`, step > 1 && `每次增减${step}件`].filter(Boolean).join(' · ')
}

export function cartBadgeCount(row: ProductRow, quantities?: ReadonlyMap<string, number>): number {
  const count = row.kind === 'valid' ? Number(quantities?.get(row.spuId)) : 0
  return Number.isFinite(count) && count > 0 ? count : 0
}

function splitPrice(price: number): { int: string; decimal: string } {
  const [int = '', decimal = ''] = formatItemPrice(price).split('.')
  return { int, decimal }
}

/** With one specification there is nothing to choose. */
const cartActionKind = (skuCount: number) => (skuCount > 1 ? 'select-spec' : 'icon')

/** What a product's card says; undefined prices are not known. */
export function productCardModel({ price, skuCount, minOrderQty, minOrderIncr, goodRate }: ValidProductRow) {
  return {
    price: price === undefined ? undefined : splitPrice(price),
    cartAction: cartActionKind(skuCount),
    goodRateText: goodRate === undefined ? '' : `好评${goodRate}%`,
    minOrderText: minOrderBadgeText(minOrderQty, minOrderIncr),
  } as const
}
