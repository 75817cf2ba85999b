/*
 * Checks small rules on requests and readings around orders: the ids sent for a whole order, tab
 * keys, payment states, coupon parameters and the supplier of a group.
 */
import { expect, test } from 'vitest'
import { useBackend } from '@/base/request/testing'
import { toPaymentStatus } from '@/shared/payment/payments'
import { buildCouponSelectionParams, orderConfirmAccessors, readPreview } from './checkout'
import { orderApi, orderTabKey } from './orders'

const { expectRequest } = useBackend()

test('a whole order has an empty part id', () =>
  expectRequest(() => orderApi.getBuyerOrderDetail({ orderId: '8' }), 'apis/order/buyer/orderDetail', {
    orderId: '8',
    subOrderId: '',
  }))

test('small order rules', () => {
  expect([orderTabKey(''), orderTabKey('a b/c_d')]).toEqual(['all', 'status-a-b-c_d'])
  expect([2, 3, 4, undefined].map(toPaymentStatus)).toEqual(['SUCCESS', 'FAILED', 'REFUNDED', 'PENDING'])
  // Mode 2 without a coupon sends nothing at all, and mode 3 drops the coupon id even when one is
  // given.
  expect(buildCouponSelectionParams(2, '')).toEqual({})
  expect(buildCouponSelectionParams(2, '5')).toEqual({ couponSelectionMode: 2, userCouponId: '5' })
  expect(buildCouponSelectionParams(3, '5')).toEqual({ couponSelectionMode: 3 })
  const { groups } = readPreview({ groups: [{ shopId: 4 }, null, { supplierId: '3', shopId: '4' }] })
  // The null group is left out. The first group has no supplier and falls back to its shop, 4; in
  // the second the supplier wins over the shop.
  expect(groups.map(orderConfirmAccessors.getGroupSupplierId)).toEqual(['4', '3'])
})
