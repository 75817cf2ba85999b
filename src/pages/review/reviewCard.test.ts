/*
 * Checks the label of a later review, including reversed, empty and unreadable dates, and the
 * star, score and time formats.
 */
import { expect, test } from 'vitest'
import { additionalReviewLabel, reviewStarFill, reviewTimeText, scoreText } from './reviewCard'

// The first row crosses midnight but spans two hours, so it counts as zero whole days.
test.each([
  ['2024-05-01 23:00:00', '2024-05-02 01:00:00', '用户当天追评'],
  ['2024-05-01T23:00:00', '2024-05-03 23:00:00', '用户2天后追评'],
  ['2024-05-03 09:00:00', '2024-05-01 09:00:00', '用户当天追评'],
  ['2024-05-03 09:00:00', '', '用户追评'],
  ['soon', '2024-05-01 09:00:00', '用户追评'],
])('written %s and added to %s: %s', (written, added, label) => {
  expect(additionalReviewLabel(written, added)).toBe(label)
})

test('stars are filled in part', () => {
  // At 4.5, star 5 gets 100 * (4.5 - 5 + 1) = 50, while star 1 gets 450, cut to 100.
  expect([1, 4, 5].map((star) => reviewStarFill(4.5, star))).toEqual([100, 100, 50])
  expect([reviewStarFill(0, 1), scoreText(0), scoreText(4)]).toEqual([0, '0.0', '4.0'])
  expect(reviewTimeText('2024-05-01T10:20:30')).toBe('2024-05-01 10:20')
})
