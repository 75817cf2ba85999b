/*
 * Checks the chart's arithmetic with small hand-computed cases: axis labels and point heights, the
 * lines between points, and profit in whole cents.
 */
import { expect, test } from 'vitest'
import { trendAxis, trendDays, trendPoints, trendSegments } from './trendChart'

const days = (...values: number[]) => values.map((value, i) => ({ date: `2026-03-0${i + 1}`, value }))

// In "losses only" the scale still reaches up to 1, so it spans 301 and -100 lies at 8 + 101 / 301
// × 84 = 36.2.
test.each([
  ['small sums', [0, 5], ['5', '3.8', '2.5', '1.3', '0'], [92, 8]],
  ['losses only', [-300, -100], ['1', '-74.3', '-149.5', '-224.8', '-300'], [92, 36.2]],
  ['large sums', [25_000, -15_000], ['2.5w', '1.5w', '5000', '-5000', '-1.5w'], [8, 92]],
  ['nothing earned', [0, 0], ['1', '0.8', '0.5', '0.3', '0'], [92, 92]],
  ['nine digits', [123_456_789], ['12345.7w', '9259.3w', '6172.8w', '3086.4w', '0'], [8]],
])('%s', (_, values, axis, tops) => {
  expect(trendAxis(days(...values)).map(({ label }) => label)).toEqual(axis)
  expect(trendPoints(days(...values)).map(({ top }) => Math.round(top * 10) / 10)).toEqual(tops)
})

test('lines join the points, and a single day has none', () => {
  const [alone] = trendPoints(days(3))
  expect([alone?.left, trendSegments(alone ? [alone] : [], 0.5)]).toEqual([50, []])
  // The two points are 84 apart in height; times 100 / 84 that equals the 100 across, hence 45
  // degrees.
  const [line] = trendSegments(trendPoints(days(1, 0)), 100 / 84)
  expect([line?.left, line?.top, line?.angle.toFixed(4), line?.length.toFixed(2)]).toEqual([0, 8, '45.0000', '141.42'])
})

test('profit is what is left of the day, to the cent', () => {
  // Plain floating point would give 0.19999999999999998 here.
  const day = { billDate: '2026-03-05', incomeAmount: 0.3, expenseAmount: 0.1, bills: [] }
  expect(trendDays([day], 'profit')).toEqual([{ date: '2026-03-05', value: 0.2 }])
})
