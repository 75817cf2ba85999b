/*
 * Checks the pure after-sales helpers: whether an order has goods to claim, which types an item
 * supports, and which negotiation message counts.
 */
import { expect, test } from 'vitest'
import { readOrderItem } from '@/shared/order/orders'
import { getLatestNegotiationContent, hasAftersaleableItems, supportedAftersaleTypesOf } from './aftersales'

test('after-sales rules of an order item', () => {
  const item = readOrderItem({ id: '1', canAftersale: 1, availableQuantity: 2 })
  expect(hasAftersaleableItems([item])).toBe(true)
  expect(hasAftersaleableItems([{ ...item, availableQuantity: 0 }])).toBe(false)
  // 4 is outside the two-bit set and reads like undefined, while 0 remains an answer of its own.
  expect([0, 3, 4, undefined].map((n) => supportedAftersaleTypesOf({ supportedAftersaleTypes: n }))).toEqual([
    0,
    3,
    undefined,
    undefined,
  ])
})

test('the newest message with words counts', () => {
  // The later message is empty, so the earlier one must win.
  const negotiations = [
    { content: 'first', createdTime: '2024-05-01 10:00:00' },
    { content: '', createdTime: '2024-05-02 09:00:00' },
  ]
  expect(getLatestNegotiationContent({ negotiations })).toBe('first')
  expect(getLatestNegotiationContent({ negotiations: [] })).toBe('')
})
