/*
 * Runs two taps on one order against a stubbed call that answers null.
 */
import { expect, test } from 'vitest'
import { orderApi } from './orders'
import { useRemindShipment } from './useRemindShipment'

test('a merchant is reminded once for two taps, also by an answer without data', async () => {
  let calls = 0
  orderApi.remindShipment = async () => (calls++, null)
  const { remindShipment, remindingOrderKeys } = useRemindShipment()
  const taps = [remindShipment({ orderId: '1', subOrderId: '2' }), remindShipment({ orderId: '1', subOrderId: '2' })]
  // The key 1:2 is set before the first await, so the second call already finds it and gets null.
  expect(remindingOrderKeys.value).toEqual(['1:2'])
  expect(await Promise.all(taps)).toEqual([true, null])
  expect([calls, remindingOrderKeys.value]).toEqual([1, []])
})
