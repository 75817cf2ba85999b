/*
 * Pins down the numbers a buyer can order and the prices shown beside them. Quantities run from
 * the minimum in whole steps and are held down by the stock; typed text is turned into a quantity
 * separately, and missing prices must stay apart from a price of 0.
 */
import { expect, it } from 'vitest'
import { getSkuPrice, getProductListPrice } from './productFields'
import { readProduct } from './products'
import { buildQuantityRule, formatQuantityRuleText, normalizeQuantity, resolveQuantityUnit } from './quantityRules'
import { readTypedQuantity } from './typedQuantity'

// Valid quantities are the minimum plus whole steps. From 5 by 2 with 100 in stock the highest is
// 5 + 47 × 2 = 99, so 120 becomes 99 and not 100. 8 lies between 7 and 9 and goes up. 7.9 is cut
// to 7, which is on a step and so doesn't count as adjusted. Stock below the minimum gives 0.
it.each([
  { asked: 6, min: 5, step: 10, stock: 12, gives: [5, true, true], why: 'no second step in stock' },
  { asked: 3, min: 5, step: 2, stock: 100, gives: [5, true, false], why: 'raised to the minimum' },
  { asked: 8, min: 5, step: 2, stock: 100, gives: [9, true, false], why: 'raised to the next step' },
  { asked: 120, min: 5, step: 2, stock: 100, gives: [99, true, true], why: 'capped on a step' },
  { asked: 7.9, min: 5, step: 2, stock: 100, gives: [7, false, false], why: 'a fraction is no wish' },
  { asked: NaN, min: 5, step: 2, stock: 100, gives: [5, false, false], why: 'nothing asked' },
  { asked: 9, min: 5, step: 1, stock: 4, gives: [0, true, true], why: 'less in stock than the minimum' },
  { asked: 8, min: 5, step: 2, stock: undefined, gives: [9, true, false], why: 'no stock known' },
])('$asked of from $min by $step: $why', ({ asked, min, step, stock, gives }) => {
  const { quantity, adjusted, limitedByStock } = normalizeQuantity(
    asked,
    { minQuantity: min, stepQuantity: step },
    stock,
  )
  expect([quantity, adjusted, limitedByStock]).toEqual(gives)
})

// The text keeps a trailing dot, so that typing can go on, while the quantity takes the whole part
// only. ".5" has no whole part and gives undefined rather than 0.
it.each([
  ['1.', '1.', 1],
  ['1.5', '1.5', 1],
  ['.5', '.5', undefined],
  ['１２。５', '12.5', 12],
  ['1,280', '1280', 1280],
  ['12a', '12', 12],
  ['', '', undefined],
])('leaves of a typed "%s" "%s" in the field, and buys %s', (typed, text, quantity) => {
  expect(readTypedQuantity(typed)).toEqual({ text, quantity })
})

it('makes the rule and its words of what is known', () => {
  expect(buildQuantityRule(undefined, 0)).toEqual({ minQuantity: 1, stepQuantity: 1 })
  // A step is cut to a whole number, 2.7 to 2, and the 0 above becomes 1, since a step of 0 would
  // never move the quantity.
  expect(buildQuantityRule(3, 2.7)).toEqual({ minQuantity: 3, stepQuantity: 2 })
  // A unit in the server's own wording wins over both the type and the weighed flag; the flag then
  // wins over type 2.
  expect(resolveQuantityUnit(1, '按箱计价', true)).toBe('箱')
  expect(resolveQuantityUnit(2, '', true)).toBe('斤')
  expect(resolveQuantityUnit(3, undefined, false)).toBe('个')
  expect(formatQuantityRuleText({ minQuantity: 5, stepQuantity: 2 })).toBe('5件起 · 每次增减2件')
  expect(formatQuantityRuleText({ minQuantity: 1, stepQuantity: 1 })).toBe('')
})

it('takes a price that is not there for missing, never for free', () => {
  expect(getSkuPrice({ wholesalePrice: 8 })).toBe(8)
  // A price of 0 that was sent is a real price, so the wholesale price must not replace it.
  expect(getSkuPrice({ retailPrice: 0, wholesalePrice: 8 })).toBe(0)
  // The null minimum is read as absent, which lets the first SKU's 12.5 step in.
  expect(getProductListPrice(readProduct({ minPrice: null, skus: [{ id: 1, retailPrice: 12.5 }] }))).toBe(12.5)
  expect(getProductListPrice(readProduct({ skus: [{ id: 1 }] }))).toBeUndefined()
})
