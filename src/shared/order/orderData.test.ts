/*
 * Checks that a changed order reaches the listeners, the page gates and the generation number, and
 * that a page can tell when its order is old. The generation lives in the module and is never
 * reset, so the exact counts in the first test need it to run before the second.
 */
import { expect, test } from 'vitest'
import { ref } from 'vue'
import { createPageRefreshGate, invalidateEveryPage } from '@/base/navigation/refreshGate'
import { getOrderDataGeneration, notifyOrderDataChanged, orderDataListeners, useOrderDataAge } from './orderData'

test('a changed order is told to all who show orders', () => {
  const gates = ['/pages/order/list', '/pages/user/index'].map((page) => createPageRefreshGate(page, 60_000))
  gates.forEach((gate) => gate.markPageRefreshed())
  const seen: number[] = []
  const listener = () => seen.push(getOrderDataGeneration())
  orderDataListeners.add(listener)
  notifyOrderDataChanged()
  orderDataListeners.delete(listener)
  notifyOrderDataChanged()
  expect([seen, ...gates.map((gate) => gate.shouldRefreshPage())]).toEqual([[1], true, true])
  invalidateEveryPage() // the buyer was told to look what became of something
  // Two notifications and one invalidation of every page make 3. The listener saw only 1, as it
  // was removed before the second notification.
  expect(getOrderDataGeneration()).toBe(3)
})

test('after a change a page offers nothing old until an answer has come, and another try when none does', () => {
  const [loading, failure] = [ref(false), ref<unknown>()]
  const { isOutdated, isStuck, startLoading } = useOrderDataAge(loading, failure)
  const state = () => [isOutdated.value, isStuck.value]
  notifyOrderDataChanged()
  loading.value = true
  const setAge = startLoading()
  expect(state()).toEqual([true, false])
  failure.value = new Error('offline')
  loading.value = false
  expect(state()).toEqual([true, true])
  // Marks the generation noted by `startLoading` as shown, which clears both flags although
  // `failure` still holds the error.
  setAge()
  expect(state()).toEqual([false, false])
})
