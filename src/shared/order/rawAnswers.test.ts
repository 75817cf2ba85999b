/*
 * Feeds raw server answers through the real API calls and checks what the readers make of them. A
 * case first sets `backend.data`, then makes the call, and compares the record that comes out. The
 * answers mix numbers sent as text, nulls and empty rows, since a wrong reading of these would
 * change prices, rights or the number of goods. The later tests fix the difference between a value
 * that is missing and one that is 0, between an empty answer and a failure, and between paid and
 * unpaid.
 */
import { expect, it } from 'vitest'
import { useBackend } from '@/base/request/testing'
import { getDefaultShippingAddress, listShippingAddresses } from '@/shared/address/address'
import { fetchCartGroupList } from '@/shared/cart/cart'
import { claimCoupon, fetchUserCouponPage, listCenterCoupons } from '@/shared/coupon/coupons'
import { paymentApi } from '@/shared/payment/payments'
import { orderApi } from './orders'

const { backend } = useBackend()
const query = { pageNum: 1, pageSize: 10 }
const ids = { orderId: '7' }
/**
 * A function, so that the request goes out only after the case has set its answer.
 */
const preview = () => orderApi.checkoutPreview({ source: 1, cartItemIds: ['1'] })

/** What a buyer loses money by when it is read wrongly. */
it.each<[what: string, ask: () => Promise<unknown>, sent: unknown, read: object]>([
  [
    'an order',
    () => orderApi.getBuyerOrderDetail(ids),
    {
      orderId: 7,
      orderStatus: 0,
      actualPayAmount: '203.60',
      items: [null, { id: 8, spuName: null, quantity: '3', canReview: 1 }],
      packages: [null, { id: 9, itemIds: [8, null], items: null }],
      aftersales: null,
    },
    {
      orderId: '7',
      orderStatus: '0',
      actualPayAmount: 203.6,
      items: [{ id: '8', spuName: '', quantity: 3, canReview: 1 }],
      packages: [{ id: '9', itemIds: ['8'], items: [] }],
      aftersales: [],
    },
  ],
  [
    'the orders of a page, with the empty rows counted',
    () => orderApi.getList(query),
    { list: [null, { subOrderId: 7 }], total: '12' },
    { list: [{ subOrderId: '7' }], total: 12, leftOut: 1 },
  ],
  [
    'a price: goods can be bought unless the server says no',
    preview,
    { payableAmount: '12.5', groups: [null, { shopId: 5, items: [null, { id: 1, skuId: 2, unitPrice: '-1' }] }] },
    { available: true, payableAmount: 12.5, groups: [{ shopId: '5', items: [{ id: '1', skuId: '2', unitPrice: 0 }] }] },
  ],
  ['an unavailable price', preview, { available: false }, { available: false, groups: [], couponOptions: [] }],
  [
    'the cart: only what is plainly available can be bought',
    fetchCartGroupList,
    { groups: [null, { shopId: 5, items: [null, { id: 1, quantity: '2', available: 1, checked: true }] }] },
    { groups: [{ shopId: '5', items: [{ id: '1', quantity: 2, available: false, checked: true }] }] },
  ],
  ['coupons to claim', listCenterCoupons, [null, { id: 5, couponName: null }], [{ id: '5', couponName: '' }]],
  [
    'coupons that are held',
    () => fetchUserCouponPage(query),
    { list: [{ id: 5, couponId: 6, minAmount: '99' }, null], total: 2 },
    { list: [{ id: '5', couponId: '6', minAmount: 99 }], total: 2, leftOut: 1 },
  ],
  ['a claim', () => claimCoupon('5'), { couponId: 5, claimedCount: '3' }, { couponId: '5', claimedCount: 3 }],
  [
    'addresses',
    listShippingAddresses,
    [null, { addressId: 8, city: null, lng: '120.1', isDefault: '1' }, { city: '杭州市' }],
    [{ addressId: '8', city: '', lng: 120.1, lat: null, isDefault: 1 }],
  ],
])('reads %s', async (_, ask, sent, read) => {
  backend.data = sent
  // Compares only the fields that are named, so a case lists just those it is about. Arrays must
  // still match in length, which proves that null rows are gone.
  expect(await ask()).toMatchObject(read)
})

// A null amount read as 0 would look like an order that costs nothing or whose time to pay has run
// out, so it has to stay undefined.
it('takes nothing that was not sent for a 0, and nothing but the number 1 for a right', async () => {
  const item = { canAftersale: true, canReview: '1' }
  backend.data = { payRemainingSeconds: null, actualPayAmount: null, canInvoice: '1', items: [item] }
  const { payRemainingSeconds, actualPayAmount, canInvoice, items } = await orderApi.getBuyerOrderDetail(ids)
  // Replaces the answer for the next request; the order above has been read by then.
  backend.data = { payStatus: null, payAmount: null }
  const { payStatus, payAmount } = await paymentApi.queryPaymentResult('P1')
  const unset = [payRemainingSeconds, actualPayAmount, canInvoice, items[0]?.canAftersale, items[0]?.canReview]
  // Keeps whatever is not undefined, so a single 0 or true among the seven values would show up
  // here and fail the test.
  expect([...unset, payStatus, payAmount].filter((value) => value !== undefined)).toEqual([])
})

it('takes an answer without a record for none, or for a failure', async () => {
  backend.data = null
  // Having no coupons or no default address is an ordinary state, so null is read as an empty list
  // or as null.
  expect([await listCenterCoupons(), await getDefaultShippingAddress()]).toEqual([[], null])
  // A price or an order has no such empty state: going on without one would show made-up values,
  // so both calls reject.
  await expect(preview()).rejects.toThrow()
  await expect(orderApi.getBuyerOrderDetail(ids)).rejects.toThrow()
})

// A field that is absent counts as still to be paid, but one sent as null does not. The text "0"
// is read as the number and also means no.
it.each([
  [{}, true],
  [{ needPayment: 1 }, true],
  [{ needPayment: '0' }, false],
  [{ needPayment: null }, false],
])('an order answered with %j is still to be paid: %s', async (answer, needPayment) => {
  backend.data = answer
  const request = { cartItemIds: ['1'], requestId: 'r', expectedAmount: 1 }
  expect(await orderApi.submitOrder({ source: 1, ...request })).toMatchObject({ needPayment })
})
