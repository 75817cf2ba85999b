import { createPinia, setActivePinia } from 'pinia'
import { expect, test } from 'vitest'
import { inPage, memoryStorage, replaceHost } from '@/host/testing'
import { useHomePage } from './useHomePage'

test('"重试" brings the products while the phone still looks for its position', async () => {
  let isServerUp = false
  let isLocating = false
  const undo = replaceHost({
    storage: memoryStorage(),
    log: { log: () => {} },
    ui: { toast: () => {} },
    system: { measureAll: async () => [] },
    network: { networkType: async () => ({ networkType: 'wifi' }) },
    location: {
      devicePosition: () => {
        isLocating = true
        return new Promise(() => {})
      },
    },
    http: {
      request: async ({ url }) => ({
        statusCode: url.includes('products/') && !isServerUp ? 500 : 200,
        data: { code: 0, data: url.includes('products/') ? [{ id: '1' }] : null },
        header: {},
      }),
    },
  })
  setActivePinia(createPinia())
  const { result: home, close } = inPage(() => useHomePage({ refreshParts: async () => {} }))
  await expect.poll(() => isLocating && home.recommendFeed.value?.error).toBeTruthy()
  isServerUp = true
  home.retry()
  await expect.poll(() => home.recommendFeed.value?.fixedItems.length).toBe(1)
  close()
  undo()
})
