/*
 * Checks the request that a claim sends and how a page of held coupons is read.
 */
import { expect, test } from 'vitest'
import { useBackend } from '@/base/request/testing'
import { claimCoupon, fetchUserCouponPage } from './coupons'

const { backend, expectRequest } = useBackend()

// The `&` must arrive as `%26`, or it would end the id and begin another parameter.
test('a claim has no body', () =>
  expectRequest(() => claimCoupon('1&2'), 'apis/promotion/buyer/coupon-center/claim?id=1%262', undefined))

test('coupons without a total count as none', async () => {
  backend.data = { list: [{ id: '1' }] }
  expect(await fetchUserCouponPage({ pageNum: 2, pageSize: 5 })).toMatchObject({ total: 0, page: 2, size: 5 })
})
