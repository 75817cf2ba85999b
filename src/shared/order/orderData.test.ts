import { expect, test } from 'vitest'
import { createPageRefreshGate } from '@/base/navigation/refreshGate'
import { getOrderDataGeneration, notifyOrderDataChanged, orderDataListeners } from './orderData'

test('a changed order is told to all who show orders', () => {
  const gate = createPageRefreshGate('/pages/order/list', 60_000)
  gate.markPageRefreshed()
  const seen: number[] = []
  const listener = () => seen.push(getOrderDataGeneration())
  orderDataListeners.add(listener)
  notifyOrderDataChanged()
  orderDataListeners.delete(listener)
  notifyOrderDataChanged()
  expect([seen, gate.shouldRefreshPage()]).toEqual([[1], true])
})
