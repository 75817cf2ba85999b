/*
 * Mounts the search result page and the search page on a fake host and checks what they ask the
 * server for and what the buyer is shown. Each search request goes through `answer`, which a test
 * replaces to change how the server behaves from then on. The request bodies gather in `asked` in
 * the order they were sent, while toasts, dialog titles and opened addresses gather in `said`. All
 * of this is set up anew before each test, with a first address in place, so indexes such as
 * `asked[1]` count from the test's own first request.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { watch } from 'vue'
import '@/base/place/findPlace' // by its first use the app has it
import { inPage, memoryStorage, replaceHost } from '@/host/testing'
import { useUserStore } from '@/shared/account/userStore'
import { useSearchPage } from './useSearchPage'
import { useSearchResult } from './useSearchResult'

let asked: Record<string, unknown>[]
/**
 * Gets the address after "/search/", or the whole address where that is absent, as for the map's
 * "regeo". A number that comes back is the HTTP status, another truthy value is the data of a 200,
 * and null makes a 500.
 */
let answer: (call: string, body: Record<string, unknown>) => unknown
let said: string[]
let undo = () => {}

beforeEach(() => {
  asked = []
  said = []
  answer = () => null
  undo = replaceHost({
    storage: memoryStorage(),
    log: { log: () => {} },
    network: { networkType: async () => ({ networkType: 'wifi' }) },
    ui: {
      toast: ({ title }) => void said.push(title),
      loading: () => () => {},
      modal: async ({ title = '' }) => {
        said.push(title)
        return { confirm: false, cancel: true }
      },
    },
    pages: {
      pages: () => [],
      push: async ({ url }) => {
        said.push(url)
        return { opened: true }
      },
    },
    http: {
      async request({ url, data }) {
        // Answered before it is recorded, so that it never shifts the indexes that the tests read
        // from `asked`.
        if (url.endsWith('getQiniuDomains')) return { statusCode: 200, data: { code: 0, data: 'cdn' }, header: {} }
        const body = (data ?? {}) as Record<string, unknown>
        // Recorded before the answer is awaited: an `answer` that reads `asked.length` already
        // counts its own request.
        asked.push(body)
        const found = await answer(url.replace(/.*\/search\//, ''), body)
        const statusCode = typeof found === 'number' ? found : found ? 200 : 500
        return { statusCode, data: { code: 0, data: found }, header: {} }
      },
    },
  })
  setActivePinia(createPinia())
  // Needs the Pinia that the line above makes active, as it writes to a store.
  moveTo('浙江省')
})
afterEach(() => undo())

function moveTo(province: string) {
  const place = { province, city: province, district: '一区', lng: 120, lat: 30 }
  const unnamed = { receiverName: '', receiverPhone: '', detailAddress: '', houseNumber: '', label: '' }
  useUserStore().setCurrentAddress({ addressId: '1', isDefault: 0, ...place, ...unnamed })
}
/**
 * A timer runs after the promise callbacks already queued, so a chain of answers without timers of
 * its own has ended by then. Under fake timers it would hang, which is why the test with a late
 * place advances the clock instead.
 */
const settled = () => new Promise<void>((resolve) => setTimeout(resolve))

/**
 * Opens the result page as a link would. Without a keyword the query is empty, and the page then
 * searches for nothing.
 */
async function search(keyword?: string) {
  const page = inPage(() => useSearchResult(), { query: keyword === undefined ? {} : { keyword } })
  await settled()
  return { ...page.result, show: () => page.emit('show') }
}
const onePage = (id: string) => ({ list: [{ id }], nextCursor: null, hasMore: false })

test('searches with the keyword as it stands, and with every sort and filter that the buyer sets', async () => {
  answer = () => onePage('a')
  const page = await search(' 54.5%黑巧克力 ')
  // The spaces around the keyword go, the percent sign within it stays. Matching against an array
  // also checks its length: opening the page sent one request.
  expect(asked).toMatchObject([{ pageSize: 10, keyword: '54.5%黑巧克力', province: '浙江省', lng: 120 }])
  await page.sortBy('PRICE_ASC')
  page.filter.value = { priceMin: '9.9', priceMax: '', deliveryMethod: 'EXPRESS', promotionType: '' }
  await page.refresh()
  expect(asked[1]).toMatchObject({ sort: 'priceAsc' })
  // An empty upper bound becomes the largest safe integer, as the server gets both ends or none;
  // below, an empty lower bound becomes 0.
  expect(asked[2]).toMatchObject({ priceRange: [9.9, Number.MAX_SAFE_INTEGER], deliveryMethod: 'EXPRESS' })
  page.filter.value = { ...page.filter.value, priceMin: '', priceMax: '20' }
  await page.refresh()
  expect(asked[3]).toMatchObject({ priceRange: [0, 20] })

  // Blank words end before any request, so the count stays at the four from opening, sorting and
  // two filters.
  await page.submitSearch('  ')
  expect(asked).toHaveLength(4)
  expect((await search()).loading.value).toBe(false)
})

test('a filter left without a word shows its products in the place of nothing, and lets a filled list stand', async () => {
  // Without prices the range is undefined and one row comes; a minimum of 900 makes it a pair, and
  // nothing is found.
  answer = (_, { priceRange }) => (priceRange ? { list: [], nextCursor: null, hasMore: false } : onePage('a'))
  const page = await search('奶油')
  page.filter.value = { ...page.filter.value, priceMin: '900' }
  // The list has a row, so closing the filter asks for nothing. `loadMore` stops too, as the list
  // has ended without an error; otherwise the unconfirmed price would be sent.
  await page.leaveFilter()
  await page.loadMore()
  expect([page.products.list.value.length, asked.length]).toEqual([1, 1])
  await page.refresh()
  expect(page.products.list.value).toEqual([])

  page.resetFilter()
  await page.leaveFilter()
  expect(page.products.list.value).toHaveLength(1)
})

test('an answer that the open filter made useless is asked for again when the filter closes', async () => {
  let open = () => {}
  const wait = new Promise<void>((resolve) => (open = resolve))
  answer = async () => {
    // Holds the first answer until `open` is called; later ones come at once.
    if (asked.length === 1) await wait
    return onePage('a')
  }
  const page = await search('奶油')
  // The filter is part of the list's key, so the answer still under way no longer fits and its row
  // is not taken.
  page.filter.value = { ...page.filter.value, priceMin: '9' }
  open()
  await settled()
  // Going back to the earlier filter does not bring the dropped answer back; closing the filter
  // has to ask again.
  page.resetFilter()
  expect(page.products.list.value).toEqual([])
  await page.leaveFilter()
  expect(page.products.list.value).toHaveLength(1)
})

test('a place that changes while the search runs gets its own products', async () => {
  answer = async (_, { province }) => {
    // Moves the buyer before the first answer is out. The second request already names the new
    // province, so the loop in `load` ends after two.
    if (province === '浙江省') moveTo('上海市')
    return onePage('a')
  }
  const page = await search('奶油')
  expect([page.products.list.value.length, asked.length]).toEqual([1, 2])
})

test('a place found late renews the rows where they stand', async () => {
  useUserStore().setCurrentAddress(null)
  // Does nothing until the page asks for the position; then it becomes the way to deliver one.
  let find = (_: { longitude: number; latitude: number; accuracy: number }) => {}
  onTestFinished(replaceHost({ location: { devicePosition: () => new Promise((resolve) => (find = resolve)) } }))
  const addressComponent = { province: '浙江省', city: '杭州市', district: '西湖区' }
  // Each row's id is made of cursor and district, so it tells which page it came from and whether
  // the place was known: '' and 'n' before, '西湖区' and 'n西湖区' after.
  answer = (call, { cursor = '', district = '' }) =>
    call.includes('regeo')
      ? { status: '1', regeocode: { addressComponent } }
      : { list: [{ id: `${String(cursor)}${String(district)}` }], hasMore: !cursor, nextCursor: cursor ? null : 'n' }
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const { result: page } = inPage(() => useSearchResult(), { query: { keyword: '奶油' } })
  // Long enough for the page to stop waiting and search without a place.
  await vi.advanceTimersByTimeAsync(3000)
  await page.loadMore()
  const lengths = new Set<number>()
  // A synchronous watcher sees each length the list passes through. A batched one would miss a
  // list emptied and refilled in the same tick.
  onTestFinished(watch(page.products.list, (list) => lengths.add(list.length), { flush: 'sync' }))
  find({ longitude: 120, latitude: 30, accuracy: 20 })
  await vi.advanceTimersByTimeAsync(0)
  expect([[...lengths], page.products.list.value.map(({ id }) => id)]).toEqual([[2], ['西湖区', 'n西湖区']])
})

test('says when a search failed, and searches anew for another address only', async () => {
  const page = await search('奶油')
  expect(page.products.error.value).toBeDefined()
  answer = () => onePage('a')
  await page.refresh()
  // Shown again with the region unchanged, the page sends nothing; after the move below it does.
  page.show()
  await settled()
  expect(asked).toHaveLength(2)
  moveTo('上海市')
  page.show()
  await settled()
  expect(asked[2]).toMatchObject({ province: '上海市' })
})

test('marked keywords leave the history with "完成", and come back when the server has kept them', async () => {
  // The history can be read, but the deletion gets null and so fails with a 500.
  answer = (call) => (call === 'history' ? { historyKeywords: ['黄油', '奶油', '糖'], hotKeywords: [] } : null)
  const { result: page } = inPage(() => useSearchPage())
  await settled()
  page.enterHistoryDeleteMode()
  page.markHistoryForDeletion('奶油')
  expect(page.visibleHistoryList.value).toEqual(['黄油', '糖'])
  await page.deletePendingHistory()
  // The failure takes the marks away, so all three keywords are back, and the delete mode stays on
  // for another try.
  expect([page.visibleHistoryList.value.length, page.isHistoryDeleteMode.value]).toEqual([3, true])
  expect(said.slice(-1)).toEqual(['删除失败，请重试'])

  answer = () => 401
  said = []
  await page.deleteAllHistory()
  // A 401 brings the login dialog alone, without the text for a failed deletion on top.
  expect(said).toEqual(['登录提示'])

  answer = (call) => (call === 'history' ? { historyKeywords: ['黄油', '糖'], hotKeywords: [] } : null) // done, but not heard of
  page.markHistoryForDeletion('奶油')
  // The deletion request fails again, but the history read afterwards lacks "奶油", and that counts
  // as done.
  await page.deletePendingHistory()
  expect([page.historyList.value, page.isHistoryDeleteMode.value]).toEqual([['黄油', '糖'], false])
  page.search('黄油')
  expect(said.slice(-2)).toEqual(['已删除', `/pages/search/result?keyword=${encodeURIComponent('黄油')}`])
})
