/*
 * Passes raw records through `readAftersale` and checks the status view and the amount texts built
 * from them. Each row of the table names only the fields its case is about.
 */
import { expect, test } from 'vitest'
import { readAftersale } from './aftersales'
import { aftersaleAmountText, aftersaleRowAmountText, buildAftersaleStatusView } from './aftersaleView'

/**
 * The newest entry is blank and the rest are not sorted newest first, so the first row's '退一半' of
 * 2 May must be found by date among the entries with content.
 */
const negotiations = [
  { content: '', createdTime: '2026-05-03 08:00:00' },
  { content: '可以换货', createdTime: '2026-05-01 08:00:00' },
  { content: '退一半', createdTime: '2026-05-02 08:00:00' },
]

test.each<[about: string, record: object, shown: object]>([
  [
    'a refusal, even when a refund failed before',
    { status: 9, refundStatus: 3, appealDeadline: 5, negotiations },
    { title: '商家拒绝退款', description: '退一半', deadline: 5, tone: 'danger' },
  ],
  [
    'a failed refund before its success',
    { status: 4, refundStatus: 3 },
    { title: '退款失败', badge: '退款未到账', deadline: '', actions: ['home'] },
  ],
  ['a wish to return', { status: 0, aftersaleType: 2 }, { description: '你已提交退货申请，请耐心等待商家处理' }],
  ['the next deadline', { status: 8, inspectionDeadline: 7 }, { badge: '等待商家验收', deadline: 7 }],
  [
    'the day of the refund',
    { status: 4, completedTime: '2026-05-03 08:00:00' },
    { badge: '2026-05-03 08:00:00 已到账', tone: 'success' },
  ],
  [
    'a status from later times',
    { status: 12, statusText: '复核中' },
    { title: '复核中', actions: ['contact', 'home'] },
  ],
  ['a record without a status', {}, { title: '售后处理中' }],
])('a case shows %s', (_, record, shown) => {
  // `toMatchObject` ignores fields that a row leaves out, but compares arrays in full: `actions:
  // ['home']` also proves that 'contact' is absent.
  expect(buildAftersaleStatusView(readAftersale(record))).toMatchObject(shown)
})

test('the amount is what came back, once it has', () => {
  const amountOf = (status: number, actualRefundAmount: unknown) =>
    aftersaleAmountText(readAftersale({ refundAmount: 20, actualRefundAmount, status }))
  // At status 3 the actual amount of 0 is ignored and 20 shows; at status 4 the 0 counts as a real
  // amount, and only null falls back to 20.
  expect([amountOf(3, 0), amountOf(4, 0), amountOf(4, null)]).toEqual(['¥20.00', '¥0.00', '¥20.00'])
  expect(aftersaleRowAmountText(readAftersale({ refundAmount: 20, actualRefundAmount: 0 }))).toBe('¥0.00')
})
