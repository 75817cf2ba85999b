/*
 * Checks which buttons an order offers and what its review entry says. The orders are built
 * through the real readers from a few raw fields, and the buttons are compared as one string of
 * their texts, so a wrong order fails as well as a wrong set. Paid orders are looked up in stored
 * pending payments, which is why storage and store are made anew before each test.
 */
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test } from 'vitest'
import { memoryStorage, replaceHost } from '@/host/testing'
import { readOrder, readOrderItem } from '@/shared/order/orders'
import { keepAsPaid, savePendingPayment } from '@/shared/payment/pendingPayment'
import { buildOrderActions, getOrderReviewEntry } from './orderActions'

beforeEach(() => {
  replaceHost({ storage: memoryStorage({ token: 'a.b', user_info: { userId: '7', userType: 1 } }) })
  setActivePinia(createPinia())
})

/**
 * The given fields come last, so a case can replace the default ids too.
 */
const item = (more: object) => readOrderItem({ id: '1', skuId: '2', ...more })
const returnable = item({ canAftersale: 1, availableQuantity: 2 })
const reviewed = item({ canReview: 1, reviewStatus: 1 })
const finished = item({ canReview: 0, reviewStatus: 2 })

/**
 * The order is spread after the default items, so a case that passes its own items replaces the
 * returnable one.
 */
const texts = (order: object, options?: Parameters<typeof buildOrderActions>[1]) =>
  buildOrderActions(readOrder({ items: [returnable], ...order }), options)
    .map(({ text }) => text)
    .join(' ')

// The default item can be returned, so 售后 or 申请退款 shows wherever the group allows it; statuses 10
// and 11 offer only 再来一单. Status 7 and 'PENDING_RECEIPT' must read as the same state.
test.each<[status: number | string, buttons: string]>([
  [0, '取消订单 立即支付'],
  [1, '申请退款 催发货'],
  [2, '申请退款 催发货'],
  [3, '申请退款 催发货'],
  [4, '申请退款 催发货'],
  [5, '申请退款 催发货'],
  [6, '售后 查看物流'],
  [7, '售后 查看物流 确认收货'],
  ['PENDING_RECEIPT', '售后 查看物流 确认收货'],
  [8, '售后 再来一单'],
  [10, '再来一单'],
  [11, '再来一单'],
  [9, ''],
])('an order of status %s offers "%s"', (orderStatus, buttons) => expect(texts({ orderStatus })).toBe(buttons))

test('facts of the order add and take buttons', () => {
  expect(texts({ orderStatus: 0 }, { hasTimeToPay: false })).toBe('取消订单')
  // The item allows after-sales but has a quantity of 0 left, which is enough to take 售后 away.
  expect(texts({ orderStatus: 7, items: [item({ canAftersale: 1, availableQuantity: 0 })] })).toBe('查看物流 确认收货')
  expect(texts({ orderStatus: 8, invoiceStatus: 3, canInvoice: 0 })).toBe('售后 再来一单 查看发票')
  // The finished item has no after-sales flag, so 售后 is missing here, while its review adds 查看评价
  // in front.
  const closedInvoice = { orderStatus: 8, invoiceStatus: 4, canInvoice: 1, items: [finished] }
  expect(texts(closedInvoice)).toBe('查看评价 再来一单 重新申请开票')
  expect(texts(closedInvoice, { offersReapply: false })).toBe('查看评价 再来一单')
})

test('what the buyer has paid is not to be paid or cancelled, though the platform still calls it unpaid', () => {
  const payment = { paymentNo: 'P1', checkoutId: 'c', requestId: 'r', createdAt: 0 }
  savePendingPayment({ ...payment, provider: 'ALIPAY_MINI_PROGRAM', orderId: '1', subOrderId: '2' })
  // A function, because the same two parts of order 1 are read before and after the payment is
  // marked as paid. Only part 2 has a payment, so part 3 must keep its buttons.
  const offered = () => ['2', '3'].map((subOrderId) => texts({ orderStatus: 0, orderId: '1', subOrderId }))
  expect(offered()).toEqual(['取消订单 立即支付', '取消订单 立即支付'])
  keepAsPaid('P1')
  expect(offered()).toEqual(['', '取消订单 立即支付'])
})

// One open item among several is enough for 'selection'; 'completed' needs each item finished, so
// a finished one beside an unreviewable one shows nothing.
test.each([
  [[], null, ''],
  [[reviewed], 'additional', '追评'],
  [[reviewed, item({ canReview: 0, reviewStatus: 0 })], 'selection', '评价'],
  [[finished, finished], 'completed', '已评价'],
  [[finished, item({ canReview: 0, reviewStatus: 0 })], null, ''],
])('what is left to review of an order (%#)', (items, kind, text) =>
  expect(getOrderReviewEntry(items)).toMatchObject({ kind, text }),
)
