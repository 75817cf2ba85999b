/*
 * Checks that a product's page still opens when its look-up never answers, and that the mark for
 * the product being opened is cleared afterwards.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { inPage, memoryStorage, replaceHost } from '@/host/testing'
import { useReviews } from './useReviews'

afterEach(() => void vi.useRealTimers())

it('opens a product whose look-up is long in coming', async () => {
  vi.useFakeTimers()
  const opened: string[] = []
  const undo = replaceHost({
    storage: memoryStorage(),
    network: { networkType: async () => ({ networkType: 'wifi' }) },
    http: { request: () => new Promise(() => {}) },
    pages: {
      push: async ({ url }) => {
        opened.push(url)
        return { opened: true }
      },
    },
  })
  const { handleProductClick, openingProductId } = inPage(useReviews).result
  void handleProductClick({ spuId: '7' })
  // The request never settles, so only the end of the brief wait can open the page; fake time
  // moves past it.
  await vi.advanceTimersByTimeAsync(4000)
  expect([opened, openingProductId.value]).toEqual([['/pages/product/detail?id=7'], ''])
  undo()
})
