/** Amounts are whole cents inside, so that no sum is off by one; the app reads yuan. */
export const toCents = (yuan: number): number => Math.round(yuan * 100)
export const toYuan = (cents: number): number => cents / 100

/** Shares of an amount by their weights, which add up to it to the cent. */
export function split(amount: number, weights: readonly number[]): number[] {
  const total = weights.reduce((sum, weight) => sum + weight, 0)
  let weight = 0
  let given = 0
  return weights.map((one) => {
    weight += one
    const share = (total ? Math.round((amount * weight) / total) : 0) - given
    given += share
    return share
  })
}
