/** Products are sold from a minimum upwards in fixed steps, and never beyond the stock. */
export interface QuantityRule {
  minQuantity: number
  stepQuantity: number
}
export interface QuantityNormalization {
  /** 0 when nothing can be bought */
  quantity: number
  /** differs from what was asked for */
  adjusted: boolean
  limitedByStock: boolean
}

const wholeFromOne = (value = 1) => Math.max(1, Math.floor(value))

export function buildQuantityRule(minOrderQty?: number, minOrderIncr?: number): QuantityRule {
  return { minQuantity: wholeFromOne(minOrderQty), stepQuantity: wholeFromOne(minOrderIncr) }
}

export function maxPurchasableQuantity(stock = 0, { minQuantity, stepQuantity }: QuantityRule): number {
  const available = Math.floor(stock)
  if (available < minQuantity) return 0
  return available - ((available - minQuantity) % stepQuantity)
}

/** The next quantity that can be bought; without a stock there is no upper limit. */
export function normalizeQuantity(requested: unknown, rule: QuantityRule, stock?: number): QuantityNormalization {
  const cap = Number.isFinite(stock) ? maxPurchasableQuantity(stock, rule) : Number.MAX_SAFE_INTEGER
  if (cap === 0) return { quantity: 0, adjusted: true, limitedByStock: true }

  const { minQuantity, stepQuantity } = rule
  const asked = typeof requested === 'number' && Number.isFinite(requested) ? Math.floor(requested) : minQuantity
  const steps = Math.ceil(Math.max(0, asked - minQuantity) / stepQuantity)
  const wanted = minQuantity + steps * stepQuantity
  const quantity = Math.min(wanted, cap)
  return { quantity, adjusted: quantity !== asked, limitedByStock: wanted > cap }
}

/** The word for one of them: "按箱计价" is sold by 箱. */
export function resolveQuantityUnit(
  type: number | undefined,
  typeName: string | undefined,
  isWeighed: boolean,
): string {
  const named = (typeName ?? '').replace(/^按|计价$/g, '').trim()
  if (named) return named
  return isWeighed || type === 1 ? '斤' : type === 3 ? '个' : '件'
}

export function formatQuantityRuleText({ minQuantity, stepQuantity }: QuantityRule, unit = '件'): string {
  const parts = [minQuantity > 1 && `${minQuantity}${unit}起`, stepQuantity > 1 && `每次增减${stepQuantity}${unit}`]
  return parts.filter(Boolean).join(' · ')
}

export function formatQuantityAdjustedMessage(rule: QuantityRule, quantity: number, unit = '件'): string {
  return `需${rule.minQuantity}${unit}起，按${rule.stepQuantity}${unit}递增，已调整为${quantity}${unit}`
}
