import { createPinia, setActivePinia } from 'pinia'
import { expect, test } from 'vitest'
import { inPage, memoryStorage, replaceHost } from '@/host/testing'
import { useHomePage } from './useHomePage'

test('"重试" brings products and notice while the phone still looks for its position', async () => {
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
        statusCode: isServerUp ? 200 : 500,
        data: { code: 0, data: url.includes('notice/') ? 'Open on Sunday' : [{ id: '1' }] },
        header: {},
      }),
    },
  })
  setActivePinia(createPinia())
  const { result: home, close } = inPage(() => useHomePage({ refreshParts: async () => {} }))
  await expect.poll(() => isLocating && home.recommendFeed.value?.error).toBeTruthy()
  isServerUp = true
  home.retry()
  await expect
    .poll(() => [home.recommendFeed.value?.fixedItems.length, home.noticeText.value])
    .toEqual([1, 'Open on Sunday'])
  close()
  undo()
})
