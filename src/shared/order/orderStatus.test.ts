/*
 * Checks that a code or a name, with stray blanks or in lower case, leads to one status with its
 * text and group, and that unknown values give empty strings. The lookup compares text, so "07" is
 * not 7.
 */
import { expect, test } from 'vitest'
import { getOrderActionGroup, getOrderStatusText, isShippedStatusText, normalizeOrderStatus } from './orderStatus'

test.each([
  [7, 'SHIPPED', '已发货', 'IN_DELIVERY'],
  [' shipped ', 'SHIPPED', '已发货', 'IN_DELIVERY'],
  ['PENDING_RECEIPT', 'SHIPPED', '已发货', 'IN_DELIVERY'],
  [0, 'PENDING_PAY', '待支付', 'PENDING_PAY'],
  ['canceled', 'CANCELLED', '已取消', 'CANCELLED_OR_CLOSED'],
  ['ALL', 'ALL', '', ''],
  [9, '', '', ''],
  ['07', '', '', ''],
  [null, '', '', ''],
])('order status %j is %s', (value, name, text, group) => {
  expect([normalizeOrderStatus(value), getOrderStatusText(value), getOrderActionGroup(value)]).toEqual([
    name,
    text,
    group,
  ])
})

test('a package is on its way only after the shop has sent it', () => {
  // "待发货" also contains "发货", so the words for not yet shipped have to win.
  expect(['待发货', '已签收', '已完成', ''].map(isShippedStatusText)).toEqual([false, true, false, false])
})
