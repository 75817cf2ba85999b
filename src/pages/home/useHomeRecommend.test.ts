/*
 * Checks how the home feed loads, renews, pages on and survives failures, against a server made of
 * plain variables. Tests set the fixed products and the search pages by cursor, call the
 * composable, and compare the feed as one short string of ids and display orders. The place is a
 * ref that tests switch directly; a switch alone loads nothing, so a refresh or renewal has to
 * follow it.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { ref } from 'vue'
import type { ProductLocation } from '@/base/place/region'
import { memoryStorage, replaceHost } from '@/host/testing'
import type { ProductSummary } from '@/shared/product/products'
import { useHomeRecommend } from './useHomeRecommend'

type Products = Partial<ProductSummary>[]
const products = (ids: string): Products => [...ids].map((id) => ({ id: id === '-' ? undefined : id }))

const hangzhou = { province: '浙江省', city: '杭州市', district: '西湖区', lng: 120.1, lat: 30.2 }
const shanghai = { province: '上海市', city: '上海市', district: '徐汇区', lng: 121.4, lat: 31.2 }

/** What the server has: the fixed products, and the pages of the search by cursor. */
let fixed: Products | Promise<Products> | undefined
let pages: Record<string, Products | undefined>
let gate: Promise<void> | undefined
let searches: number
const place = ref<ProductLocation | undefined>()

let undo = () => {}
let home: ReturnType<typeof useHomeRecommend>
beforeEach(() => {
  undo = replaceHost({
    storage: memoryStorage(),
    log: { log: () => {} },
    ui: { toast: () => {} },
    network: { networkType: async () => ({ networkType: 'wifi' }) },
    http: {
      async request({ url, data }) {
        if (url.endsWith('getQiniuDomains')) return { statusCode: 200, data: { code: 0, data: 'cdn.test' }, header: {} }
        const { cursor = '' } = data as { cursor?: string }
        if (url.includes('search')) searches++
        const list = await (url.includes('findByRecommendations') ? fixed : pages[cursor])
        // The list is taken before the wait, so opening the gate later delivers what the server
        // had when it was asked. Fixed products don't pass through the gate.
        if (!url.includes('findByRecommendations')) await gate
        // An undefined list is a failed request, while an empty one is a good answer without
        // products.
        if (!list) return { statusCode: 500, data: {}, header: {} }
        // Cursors grow by one '+' a page. hasMore looks for the key alone, so a key with an
        // undefined value promises a page that then fails.
        const nextCursor = `${cursor}+`
        const page = { list, nextCursor, hasMore: nextCursor in pages }
        return { statusCode: 200, data: { code: 0, data: url.includes('search') ? page : list }, header: {} }
      },
    },
  })
  place.value = hangzhou
  gate = undefined
  searches = 0
  home = useHomeRecommend({ productLocation: place })
})
afterEach(() => {
  home.clearRecommendState()
  undo()
})

/**
 * 'C2' is product C at display order 2, and '-' is a product without id. Dropped pages are missing
 * here, and no feed at all gives an empty string.
 */
const shown = () => {
  const feed = home.recommendFeed.value
  const items = [...(feed?.fixedItems ?? []), ...(feed?.pages.flatMap((page) => page.items) ?? [])]
  return items.map(({ product, order }) => `${product.id || '-'}${order}`).join(' ')
}

test('fixed products come first and once, the others go on counting', async () => {
  fixed = products('AA-B')
  pages = { '': products('BC-'), '+': products('AB'), '++': products('D') }
  await Promise.all([home.recommendRefresh(), home.recommendRefresh()])
  // The fixed list loses its second A and the product without id. B is known by then, so the
  // search page adds C at 2 and its own product without id at 3. Both refreshes share one search.
  expect([shown(), searches]).toEqual(['A0 B1 C2 -3', 1])
  // Page '+' holds only A and B, which are already shown, so the same call goes on to '++' and D
  // gets order 4.
  await home.recommendLoadMore()
  expect(shown()).toBe('A0 B1 C2 -3 D4')
})

test('products that are there wait some seconds for the fixed ones, and then come without them', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  fixed = new Promise(() => {})
  pages = { '': products('A') }
  void home.recommendRefresh()
  await vi.advanceTimersByTimeAsync(2900)
  expect(shown()).toBe('')
  await vi.advanceTimersByTimeAsync(200)
  expect([shown(), home.recommendInitialized.value]).toEqual(['A0', true])
})

test('a sixth page takes the place of the first, which leaves its room behind in each column', async () => {
  fixed = []
  pages = Object.fromEntries(['', '+', '++', '+++', '++++', '+++++'].map((cursor, i) => [cursor, products(`${i}`)]))
  await home.recommendRefresh()
  home.updateRecommendPageHeight(1, [900, 840])
  // Five of these calls add pages 2 to 6, and the last finds hasMore false and returns. The
  // heights had to come first, as they are stored only on a page that is still in the feed.
  for (let i = 0; i < 6; i++) await home.recommendLoadMore()
  expect(shown()).toBe('11 22 33 44 55')
  expect(home.recommendFeed.value).toMatchObject({ topPlaceholderHeights: [900, 840], hasMore: false })
})

test('a failed first load can be tried again; a failed refresh keeps the products', async () => {
  fixed = undefined
  pages = {}
  await home.recommendRefresh()
  expect(home.recommendFeed.value?.error).toBeDefined()
  pages = { '': products('A') }
  await home.recommendLoadMore()
  expect([shown(), home.recommendFeed.value?.error]).toEqual(['A0', undefined])
  pages = {}
  await home.recommendRefresh()
  expect(shown()).toBe('A0')
})

test('products for another place replace the old ones once they are there, and a late answer changes nothing', async () => {
  fixed = []
  pages = { '': products('A') }
  await home.recommendRefresh()

  let open = () => {}
  gate = new Promise((resolve) => (open = resolve))
  const late = home.recommendRefresh()
  place.value = shanghai
  expect([shown(), home.recommendInitialized.value]).toEqual(['A0', false])
  gate = undefined
  pages = { '': products('S') }
  // A newer refresh makes the earlier one give up at its next check, before it writes to the
  // feeds.
  await home.recommendRefresh()
  open()
  await late
  expect(shown()).toBe('S0')
  place.value = hangzhou
  expect(shown()).toBe('A0')
})

test('products of one address are not shown for another that the buyer has picked, however long its own take', async () => {
  fixed = []
  pages = { '': products('A') }
  await home.recommendRefresh()
  let open = () => {}
  gate = new Promise((resolve) => (open = resolve))
  place.value = shanghai
  pages = {}
  const picked = home.recommendRefresh()
  // Checked before anything is awaited: the refresh puts an empty, loading feed in front at once,
  // which hides the products of the other address.
  expect([home.recommendFeed.value, home.recommendInitialized.value]).toEqual([undefined, false])
  open()
  await picked
  expect([shown(), home.recommendFeed.value?.error]).toEqual(['', expect.any(Error)])
  place.value = hangzhou
  expect(shown()).toBe('A0')
})

test('a place found late renews what the buyer has in hand, which stays when that fails', async () => {
  place.value = undefined
  fixed = products('F')
  pages = Object.fromEntries(['', '+', '++', '+++', '++++', '+++++', '++++++'].map((at, i) => [at, products(`${i}`)]))
  await home.recommendRefresh()
  home.updateRecommendPageHeight(1, [900, 840])
  for (let i = 0; i < 5; i++) await home.recommendLoadMore()
  const held = shown()
  expect(held).toBe('F0 12 23 34 45 56')

  place.value = hangzhou
  const whole = pages
  // The key stays, so the third page still reports more, and the renewal fails at the fourth of
  // the six pages it has to fetch.
  pages = { ...whole, '+++': undefined }
  await home.recommendRenew()
  expect([shown(), home.recommendFeed.value?.error]).toEqual([held, expect.any(Error)])
  pages = whole
  // No feed exists for the new place yet, so the error on the shown one turns this call into
  // another renewal.
  await home.recommendLoadMore() // "重试"
  expect([shown(), home.recommendInitialized.value]).toEqual([held, true])
  expect(home.recommendFeed.value).toMatchObject({ topPlaceholderHeights: [900, 840], error: undefined })
  await home.recommendLoadMore()
  expect(shown()).toBe('F0 23 34 45 56 67')
})

test('a renewal brings the page along that the buyer waits for, and keeps nobody from other products', async () => {
  fixed = []
  pages = { '': products('A'), '+': products('B'), '++': products('C') }
  await home.recommendRefresh()
  let open = () => {}
  gate = new Promise((resolve) => (open = resolve))
  const more = home.recommendLoadMore()
  gate = undefined
  await home.recommendRenew()
  // One page held and one being loaded make two for the renewal to fetch.
  expect(shown()).toBe('A0 B1')
  open()
  await more
  await home.recommendLoadMore()
  expect(shown()).toBe('A0 B1 C2')

  gate = new Promise((resolve) => (open = resolve))
  const renewal = home.recommendRenew()
  gate = undefined
  // A refresh doesn't join a running renewal but overtakes it, so one page is left instead of
  // three.
  await home.recommendRefresh()
  open()
  await renewal
  expect(shown()).toBe('A0')
})

test('a renewal that fails at the end of the products can be tried again there', async () => {
  fixed = []
  pages = { '': products('A') }
  await home.recommendRefresh()
  pages = {}
  await home.recommendRenew()
  expect([shown(), home.recommendFeed.value?.error]).toEqual(['A0', expect.any(Error)])
  pages = { '': products('B') }
  // hasMore is false here, and only the error makes this call renew instead of returning at once.
  await home.recommendLoadMore()
  expect([shown(), home.recommendFeed.value?.error]).toEqual(['B0', undefined])
})

test('a home page that closes takes no products from another one, nor the load that both wait for', async () => {
  fixed = []
  pages = { '': products('A') }
  const closing = useHomeRecommend({ productLocation: place })
  void closing.recommendRefresh()
  closing.clearRecommendState()
  // The running load belongs to the module and not to the composable that began it, so this call
  // joins it and searches stays at 1.
  await home.recommendRefresh()
  expect([shown(), searches]).toEqual(['A0', 1])
})
