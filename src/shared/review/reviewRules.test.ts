/*
 * Checks the rules for review buttons, review texts and product rows with plain calls. The memory
 * storage set at import serves the whole run, and picture keys are resolved against the sandbox
 * CDN.
 */
import { expect, test } from 'vitest'
import { strictNumber } from '@/base/records'
import { memoryStorage, replaceHost } from '@/host/testing'
import { readOrderItem } from '@/shared/order/orders'
import { getItemReviewEntry, normalizeReviewImage, toReviewOrderItem, validateReviewContent } from './reviewRules'

replaceHost({ storage: memoryStorage() })

// Status 2 shows as reviewed even when canReview is 0. The text '0' goes through strictNumber and
// does not count as status 0, so that button stays hidden.
test.each([
  [0, 2, '已评价', true],
  [1, 0, '评价', false],
  [1, 1, '追评', false],
  [1, 3, '', true],
  [1, '0', '', true],
  [0, 0, '', true],
])('canReview %j with status %j: "%s"', (canReview, reviewStatus, text, disabled) => {
  expect(getItemReviewEntry(canReview, strictNumber(reviewStatus))).toMatchObject({
    text,
    disabled,
    visible: text !== '',
  })
})

test('a review has 10 to 500 characters', () => {
  // The spaces around do not count: 9 characters are left, one too few.
  expect(validateReviewContent('  123456789  ')).toBe('评价内容不能少于10个字')
  expect(validateReviewContent('好'.repeat(500))).toBeUndefined()
  expect(validateReviewContent('好'.repeat(501))).toBe('评价内容不能超过500个字')
})

test('a product row always has something to show', () => {
  // A record with hardly any fields still gives a full row, and the quantity of -1 is raised to 0.
  expect(toReviewOrderItem(readOrderItem({ id: '1', quantity: -1 }))).toMatchObject({
    image: '/static/common/placeholders/image.png',
    name: '商品信息',
    priceText: '¥0.00',
    quantity: 0,
  })
  expect(['HTTPS://a.test/x', 'a.jpg', 5].map((image) => normalizeReviewImage(image, ''))).toEqual([
    'HTTPS://a.test/x',
    'https://cdn.sandbox.test/a.jpg',
    '',
  ])
})
