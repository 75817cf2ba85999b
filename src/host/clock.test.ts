/*
 * Checks which texts parseDate reads as local time and which it refuses.
 */
import { expect, test } from 'vitest'
import { parseDate } from './clock'

test.each([
  ['2024-02-29', new Date(2024, 1, 29)],
  ['2024/2/9 8:05', new Date(2024, 1, 9, 8, 5)],
  [' 2026-01-02 23:59:58 ', new Date(2026, 0, 2, 23, 59, 58)],
  ['2023-02-29', undefined],
  ['2024-01-02 25:00', undefined],
  ['2024-01-02T10:00:00Z', undefined], // another time zone
  ['明天', undefined],
])('%s is read in local time', (text, date) => {
  // 25:00 rolls over to the next day, which is why it is refused.
  expect(parseDate(text)).toEqual(date)
})
