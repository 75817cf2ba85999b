/*
 * Checks the texts of coupon cards and product tags, and the test of whether a claim succeeded.
 * Most inputs pass through `readCoupon` first, so the cases also cover numbers sent as text and
 * fields left out.
 */
import { expect, it } from 'vitest'
import { readCoupon } from './coupons'
import { couponSummaryText } from './couponSummary'
import {
  buildCouponViewModel,
  formatCouponValidity,
  isCouponClaimConfirmed,
  normalizeCouponDateTime,
} from './couponView'

/**
 * Noon on 1 March 2024 in local time, as months count from 0. A fixed moment keeps the validity
 * cases independent of the server clock.
 */
const now = new Date(2024, 2, 1, 12).getTime()

it('draws every kind of coupon record as one card', () => {
  expect(
    buildCouponViewModel(
      readCoupon({
        id: 7,
        couponType: '2',
        discountRate: 0.85,
        thresholdType: 1,
        minAmount: '99.9',
        scopeType: 3,
        claimableCount: 2,
      }),
      { now },
    ),
  ).toMatchObject({
    id: '7',
    name: '优惠券',
    value: '8.5',
    unit: '折',
    thresholdText: '满99.9可使用',
    scopeText: '指定商品',
    claimableCount: 2,
  })
  // `instanceId` "0" is a non-empty text, so it wins over the record's id "7". With `userCoupon`
  // the period is shown directly, though the record has no `validityType`. The amount 3.456 is
  // rounded to 3.46.
  const held = { id: '7', couponId: '8', discountAmount: 3.456, validStart: '2024-03-01', validEnd: '2024-03-09' }
  expect(buildCouponViewModel(readCoupon(held), { instanceId: '0', userCoupon: true })).toMatchObject({
    id: '0',
    value: '3.46',
    unit: '元',
    validityText: '2024-03-01至2024-03-09有效',
  })
})

// For a period, a start still ahead of `now` is shown first, then the end to the minute, then the
// bare date. Zero days says nothing, so the last row falls back to the server's words, trimmed by
// the reader.
it.each([
  [{ validityType: 1, validStart: '2024-03-02 00:00:00', validEnd: '2024-03-09' }, '2024-03-02 00:00 可用'],
  [{ validityType: 1, validStart: '2024-02-02 00:00:00', validEnd: '2024-03-09T23:59:59' }, '2024-03-09 23:59 到期'],
  [{ validityType: 1, validEnd: '2024-03-09' }, '有效期至2024-03-09'],
  [{ validityType: 2, validDays: 7 }, '领取后7天有效'],
  [{ validityType: 3, validDays: 7 }, '领取后次日7天有效'],
  [{ validityType: 2, validDays: 0, validityDesc: ' 长期有效 ' }, '长期有效'],
])('%j is valid: %s', (coupon, text) => {
  expect(formatCouponValidity(readCoupon(coupon), now)).toBe(text)
})

it('believes no moment that does not exist', () => {
  expect(normalizeCouponDateTime('2024-03-01T08:05:09')).toBe('2024-03-01 08:05:09')
  // The first three match the pattern but name no real moment, so formatting them does not give
  // the same text back. The last has no seconds and fails the pattern.
  for (const text of ['2024-02-30 10:00:00', '2024-03-01 24:00:00', '2024-03-01 10:60:00', '2024-03-01 08:05']) {
    expect(normalizeCouponDateTime(text)).toBe('')
  }
})

// In the third row `couponId` alone is enough to identify the coupon. The last has neither id, so
// it gets no text in spite of its amount.
it.each([
  [{ id: '1', couponType: 2, discountRate: 0.85, thresholdType: 1, minAmount: 100 }, '满100享8.5折'],
  [{ id: '1', couponType: 2, discountRate: 0.85 }, '无门槛8.5折'],
  [{ couponId: '1', discountAmount: 10, thresholdType: 1, minAmount: 100 }, '满100-10'],
  [{ id: '1', discountAmount: 10, thresholdType: 0 }, '无门槛减10'],
  [{ discountAmount: 10 }, ''],
])('%j is %s on a product card', (coupon, text) => {
  expect(couponSummaryText(readCoupon(coupon))).toBe(text)
})

// Two copies out of three don't count, nor do three of another coupon.
it('counts a claim only when the answer is about it and whole', () => {
  expect(isCouponClaimConfirmed({ couponId: '1', claimedCount: 3 }, '1', 3)).toBe(true)
  expect(isCouponClaimConfirmed({ couponId: '1', claimedCount: 2 }, '1', 3)).toBe(false)
  expect(isCouponClaimConfirmed({ couponId: '2', claimedCount: 3 }, '1', 3)).toBe(false)
  expect(isCouponClaimConfirmed({ couponId: '', claimedCount: 0 }, '1', 3)).toBe(false)
})
