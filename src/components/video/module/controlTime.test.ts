/*
 * Checks that fractions are cut off, not rounded, and that unknown or negative times read as zero.
 */
import { expect, test } from 'vitest'
import { formatControlTime } from './controlTime'

test.each([
  [65.9, false, '01:05'],
  [65, true, '00:01:05'],
  [3725, true, '01:02:05'],
  [NaN, false, '00:00'],
  [-1, false, '00:00'],
])('%s seconds, long form %s: %s', (seconds, isLong, text) => expect(formatControlTime(seconds, isLong)).toBe(text))
