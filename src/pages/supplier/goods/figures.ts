import { toNumberOrNull } from '@/base/values'

/** At most so many decimals, and none that say nothing. */
const short = (value: number, decimals: number) => String(Number(value.toFixed(decimals)))

/** What an order of this product costs at least; a shop may leave it to the product page. */
export function minOrderText(amount: unknown): string {
  const value = toNumberOrNull(amount)
  return value === null || value < 0 ? '查看价格' : `￥${short(value, 2)}起订`
}

export function goodRateText(rate: unknown): string {
  const value = toNumberOrNull(rate)
  return value === null ? '--' : `${short(value, 1)}%`
}

export function saleCountText(count: unknown): string {
  const value = toNumberOrNull(count)
  if (value === null || value < 0) return '--'
  return value >= 10_000 ? `${short(value / 10_000, 1)}万` : String(Math.floor(value))
}
