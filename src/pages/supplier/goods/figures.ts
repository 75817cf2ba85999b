/** At most so many decimals, and none that say nothing. */
const short = (value: number, decimals: number) => String(Number(value.toFixed(decimals)))

/** What an order of this product costs at least; a shop may leave it to the product page. */
export const minOrderText = (amount = -1): string => (amount < 0 ? '查看价格' : `￥${short(amount, 2)}起订`)

export const goodRateText = (rate?: number): string => (rate === undefined ? '--' : `${short(rate, 1)}%`)

export function saleCountText(count = -1): string {
  if (count < 0) return '--'
  return count >= 10_000 ? `${short(count / 10_000, 1)}万` : String(Math.floor(count))
}
