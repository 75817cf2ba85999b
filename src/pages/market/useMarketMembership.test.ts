/*
 * Checks that the membership counts as unknown until an answer has come, and again after a failed
 * one. One switch turns the fake server off and on between the calls.
 */
import { createPinia, setActivePinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { inPage, memoryStorage, replaceHost } from '@/host/testing'
import { useMarketMembership } from './useMarketMembership'

test('nobody is told that he is no member before the server has said so', async () => {
  let isDown = true
  const undo = replaceHost({
    storage: memoryStorage({ token: 'a.b', user_info: { userId: '7', userType: 1 } }),
    log: { log: () => {} },
    network: { networkType: async () => ({ networkType: 'wifi' }) },
    http: {
      async request() {
        if (isDown) throw { errMsg: 'timeout' }
        // No membership and a count of 0: isKnown must turn true on the zero itself, not only on a
        // positive count.
        return { statusCode: 200, data: { code: '0', data: { remainingFreeCount: 0, isVip: 0 } }, header: {} }
      },
    },
  })
  setActivePinia(createPinia())
  const { isKnown, fetchCurrent, error } = inPage(useMarketMembership).result
  expect(isKnown.value).toBe(false)
  await vi.waitUntil(() => error.value)
  expect(isKnown.value).toBe(false)
  isDown = false
  await fetchCurrent()
  expect(isKnown.value).toBe(true)
  isDown = true
  await fetchCurrent()
  const trying = fetchCurrent()
  // Looked at while the next try still runs: the failure before it must not leave the old answer
  // standing.
  expect(isKnown.value).toBe(false)
  await trying
  undo()
})
