/*
 * Drives the whole home page through page events and a fake server, and reads the feed, the notice
 * and the categories that come of it. The tests share the basic parts of the host and add their
 * own http, location or pages. Each sets a new Pinia before it opens the page, so that no store
 * state passes from one test to the next. Fake timers stand in where minutes or time limits have
 * to pass.
 */
import { createPinia, setActivePinia } from 'pinia'
import { expect, onTestFinished, test, vi } from 'vitest'
import { invalidateEveryPage } from '@/base/navigation/refreshGate'
import { inPage, memoryStorage, replaceHost } from '@/host/testing'
import { useUserStore } from '@/shared/account/userStore'
import { readAddress } from '@/shared/address/address'
import { useHomePage } from './useHomePage'

/**
 * A function, so that each test gets a storage of its own.
 */
const phone = () => ({
  storage: memoryStorage(),
  log: { log: () => {} },
  ui: { toast: () => {} },
  screen: { onNextTouch: () => () => {} },
  system: { measureAll: async () => [] },
  network: { networkType: async () => ({ networkType: 'wifi' }) },
})

test('whoever comes back to old products finds as many as he had, and a pull begins anew', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const http = {
    async request({ url, data }: { url: string; data?: unknown }) {
      const { cursor = '' } = (data ?? {}) as { cursor?: string }
      // The id names the round and the cursor: in round 1 the first page holds "1 " and the second
      // "1 +". There is always more, so the number of pages depends on the home page alone.
      const page = { list: [{ id: `${asked} ${cursor}` }], nextCursor: `${cursor}+`, hasMore: true }
      const answers = { getQiniuDomains: 'cdn.test', tree: { categories: [{ id: '1' }] }, page }
      // The first key that the address ends with gives the answer; other calls get an empty list.
      const answer = Object.entries(answers).find(([call]) => url.endsWith(call))?.[1] ?? []
      return { statusCode: 200, data: { code: 0, data: answer }, header: {} }
    },
  }
  // Raised before each refresh, so that the ids tell which round the shown products come from.
  let asked = 1
  onTestFinished(replaceHost({ ...phone(), http }))
  setActivePinia(createPinia())
  useUserStore().setCurrentAddress(readAddress({ addressId: '7' }))
  const { result: home, emit, close } = inPage(() => useHomePage({ refreshParts: async () => {} }))
  onTestFinished(close)
  const shown = () => home.recommendFeed.value?.pages.map(({ items }) => items[0]?.product.id)
  await vi.advanceTimersByTimeAsync(5000)
  // Brings a second page, so that there are two to be found again after the return.
  await home.loadMore()
  emit('hide')
  // Three minutes out of sight are enough for the products to count as old when the page is shown
  // again.
  await vi.advanceTimersByTimeAsync(180_000)
  asked = 2
  emit('show')
  await vi.advanceTimersByTimeAsync(100)
  expect(shown()).toEqual(['2 ', '2 +'])
  asked = 3
  // Unlike the return, a pull does not restore the number of pages: only the first one comes.
  emit('pullDown')
  await vi.advanceTimersByTimeAsync(100)
  expect(shown()).toEqual(['3 '])
})

test('the position comes last: who has left the page is not asked for it, and "重试" does not wait for it', async () => {
  let isServerUp = false
  let isLocating = false
  let answer = () => {}
  // Holds the product answers back until the test has left the page.
  const products = new Promise<void>((resolve) => (answer = resolve))
  const undo = replaceHost({
    ...phone(),
    location: {
      devicePosition: () => {
        isLocating = true
        // The position never comes, so whatever waited for it would hang, "重试" included.
        return new Promise(() => {})
      },
    },
    http: {
      async request({ url }) {
        if (url.includes('products/')) await products
        const categories = [{ id: '1', categoryName: '面粉' }]
        const data = url.includes('notice/') ? 'Open on Sunday' : url.endsWith('/tree') ? { categories } : [{ id: '1' }]
        return { statusCode: isServerUp ? 200 : 500, data: { code: 0, data }, header: {} }
      },
    },
  })
  onTestFinished(undo)
  setActivePinia(createPinia())
  const { result: home, emit, close } = inPage(() => useHomePage({ refreshParts: async () => {} }))
  onTestFinished(close)

  // A failed notice becomes an empty text, which is defined too; this waits for the answer, not
  // for words.
  await expect.poll(() => home.noticeText.value).toBeDefined()
  emit('hide')
  answer()
  await expect.poll(() => home.recommendFeed.value?.error).toBeDefined()
  // Gives a request for the position that should not happen the time to show itself.
  await new Promise((resolve) => setTimeout(resolve, 20))
  expect(isLocating).toBe(false)

  emit('show')
  await expect.poll(() => isLocating).toBe(true)
  // The server still answers 500 at this point, so the categories have failed before the retry.
  expect(home.areCategoriesLost.value).toBe(true)
  isServerUp = true
  home.retry()
  await expect
    .poll(() => [home.recommendFeed.value?.fixedItems.length, home.noticeText.value, home.areCategoriesLost.value])
    .toEqual([1, 'Open on Sunday', false])
})

test('a pull ends, though an advertisement never comes', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const stopPullDown = vi.fn()
  const http = { request: async () => ({ statusCode: 500, data: {}, header: {} }) }
  onTestFinished(replaceHost({ ...phone(), http, pages: { stopPullDown } }))
  setActivePinia(createPinia())
  // These parts never finish, so the pull can end only if the page stops waiting for them.
  const { emit, close } = inPage(() => useHomePage({ refreshParts: () => new Promise(() => {}) }))
  onTestFinished(close)
  emit('pullDown')
  await vi.advanceTimersByTimeAsync(5000)
  expect(stopPullDown).toHaveBeenCalledOnce()
})

test('each tap on "首页" brings new goods, but not the categories that have just come', async () => {
  const asked = { tree: 0, goods: 0 }
  const http = {
    async request({ url }: { url: string }) {
      if (url.endsWith('/tree')) asked.tree++
      if (url.endsWith('/findByRecommendations')) asked.goods++
      const data = url.endsWith('/tree') ? { categories: [{ id: '1', categoryName: '面粉' }] } : [{ id: '1' }]
      return { statusCode: 200, data: { code: 0, data }, header: {} }
    },
  }
  const location = { devicePosition: () => new Promise<never>(() => {}) }
  onTestFinished(replaceHost({ ...phone(), http, location }))
  setActivePinia(createPinia())
  invalidateEveryPage()
  // Each round opens the page anew, as a tap does. The tree is asked for once in both rounds
  // together, while the goods are asked for once in each: 1, then 2.
  for (const taps of [1, 2]) {
    const { result: home, close } = inPage(() => useHomePage({ refreshParts: async () => {} }))
    await expect.poll(() => [home.categories.value.length, home.recommendInitialized.value]).toEqual([1, true])
    expect(asked).toEqual({ tree: 1, goods: taps })
    close()
  }
})
