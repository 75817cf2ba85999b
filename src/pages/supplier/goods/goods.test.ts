/*
 * Checks the product lists of a shop (all products, one category, the category page and the shop
 * search) and the short texts for their figures. The pages run on a fake host under fake timers,
 * so a test decides when an answer arrives and how long a wait lasts. Requests gather in `asked`
 * with address and data, toasts in `toasts`, and `answer` plays the server and is replaced in the
 * middle of a test to let it fail or change. Many answers build a row's id from the request's own
 * data, so that the ids on screen show which request they came from.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { watch } from 'vue'
import { resetPaginationPrefix } from '@/base/lists/paginationState'
import { resetPageStatePrefix } from '@/base/navigation/pageState'
import { invalidateEveryPage } from '@/base/navigation/refreshGate'
import { useAppStore } from '@/base/place/appStore'
import { inPage, memoryStorage, replaceHost } from '@/host/testing'
import { useUserStore } from '@/shared/account/userStore'
import type { Address } from '@/shared/address/address'
import { useShopSearch } from '../search/useShopSearch'
import { useShopTabs } from '../shell/useShopTabs'
import { goodRateText, minOrderText, saleCountText } from './figures'
import { useCategoryProducts } from './useCategoryProducts'
import { useShopCategoryPage } from './useShopCategoryPage'
import { useSupplierProducts } from './useSupplierProducts'

type Asked = { url: string; data: Record<string, unknown> }

let asked: Asked[]
/**
 * Returns the data itself or a promise of it. A rejected promise rejects the whole request, as
 * when the network is down.
 */
let answer: (asked: Asked) => unknown
let toasts: string[]
let undo = () => {}
/**
 * Lets promises and timers already due run without moving the clock on, so a wait for the phone's
 * place does not run out here.
 */
const settle = () => vi.advanceTimersByTimeAsync(0)
const rows = (...ids: string[]) => ids.map((id) => ({ id, spuId: id, spuName: id, mainImages: [], skus: [] }))

beforeEach(() => {
  // Comes first, so that timers started by the setup or the pages are fake ones too.
  vi.useFakeTimers()
  asked = []
  toasts = []
  undo = replaceHost({
    storage: memoryStorage(),
    log: { log: () => {} },
    network: { networkType: async () => ({ networkType: 'wifi' }) },
    location: { devicePosition: () => Promise.reject({ errMsg: 'fail' }) },
    ui: { toast: ({ title }) => void toasts.push(title), modal: async () => ({ confirm: true, cancel: false }) },
    http: {
      async request({ url, data }) {
        const call = { url, data: (data ?? {}) as Asked['data'] }
        // Left out of `asked`, where it would shift the indexes and the counts.
        if (url.endsWith('getQiniuDomains')) return { statusCode: 200, data: { code: 0, data: 'cdn' }, header: {} }
        asked.push(call)
        return { statusCode: 200, data: { code: '0', data: await answer(call) }, header: {} }
      },
    },
  })
  setActivePinia(createPinia())
  // A new Pinia renews the stores alone; saved paging, page state and freshness are reset apart
  // from it, so that a test does not begin with the rows of the one before.
  resetPageStatePrefix('')
  resetPaginationPrefix('')
  invalidateEveryPage()
})
afterEach(() => {
  undo()
  vi.useRealTimers()
})

// A missing value reads like -1 where that is the default. 98.04 rounds to 98.0 and loses its
// empty decimal, 12345 becomes 1.2万, and 9999.9 is cut to 9999, as it has not reached 1万.
test.each<[text: (value?: number) => string, values: (number | undefined)[], texts: string[]]>([
  [minOrderText, [12.5, 12, -1, undefined], ['￥12.5起订', '￥12起订', '查看价格', '查看价格']],
  [goodRateText, [98, 98.04, 97.26, undefined], ['98%', '98%', '97.3%', '--']],
  [saleCountText, [12345, 10000, 9999.9, undefined, 0], ['1.2万', '1万', '9999', '--', '0']],
])('figures: %o', (text, values, texts) => expect(values.map((value) => text(value))).toEqual(texts))

/**
 * One category with a child and one without, for moves into and past subcategories.
 */
const tree = [
  { id: 'flour', name: '面粉', children: [{ id: 'strong', name: '高筋' }] },
  { id: 'butter', name: '黄油' },
]
/**
 * Mounts a new page on each call but keeps the stores and saved state of the test, so a second
 * call is a later visit.
 */
async function openAllProducts(shopId = '7') {
  const page = inPage(() => useSupplierProducts({ getShop: () => ({ supplierId: '5', shopId }) }))
  await settle()
  return page.result
}

test('a category without an answer never shows the products of the one before', async () => {
  answer = ({ url }) => (url.endsWith('categories') ? tree : { list: rows('1'), total: 1 })
  const { products, select } = await openAllProducts()
  expect(products.list.value.map(({ id }) => id)).toEqual(['1'])
  // Replaced after the first rows are in: the next category fails, and its list must be empty with
  // an error instead of showing row "1".
  answer = () => Promise.reject(new Error('late'))
  await select('butter')
  expect([products.list.value, products.error.value instanceof Error]).toEqual([[], true])
})

test('the end of a category stays in sight until the buyer comes there again', async () => {
  // Twelve products in each category: ten on page 1 and two on page 2, with ids that go on
  // counting from the page's offset.
  answer = ({ url, data }) => {
    if (url.endsWith('categories')) return tree
    const from = (Number(data.page) - 1) * 10
    return { list: rows(...Array.from({ length: data.page === 1 ? 10 : 2 }, (_, i) => `${url}${from + i}`)), total: 12 }
  }
  const { products, activeSubCategoryId, forward, backward, select } = await openAllProducts()
  await select('flour')
  // The first step forward loads the two remaining rows and stays in the category. The next one,
  // at the end of the list, moves on to the subcategory, and backward returns from there.
  await forward()
  expect([products.list.value.length, activeSubCategoryId.value]).toEqual([12, ''])
  await forward()
  expect(activeSubCategoryId.value).toBe('strong')
  await backward()
  expect(activeSubCategoryId.value).toBe('')
})

test.each([
  ['flour', 'flour'],
  ['strong', 'strong'],
  ['gone', undefined],
])('another page that names the category %s gets the products of %s', async (wanted, shown) => {
  answer = ({ url }) => (url.endsWith('categories') ? tree : { list: rows('1'), total: 1 })
  useAppStore().setPendingCategoryId(wanted)
  const { products } = await openAllProducts()
  // The first request fetches the categories, so the rest are for products. There must be exactly
  // one: products of the whole shop fetched first would show up here. An id that the tree lacks
  // falls back to no category.
  expect(asked.slice(1).map(({ data }) => data.categoryId)).toEqual([shown])
  expect(products.list.value).toHaveLength(1)
})

test('all products of a shop are its own, also after a look at another shop', async () => {
  // Fills the whole first page with products of shop 9, so neither shop finds a row of its own
  // before page 2.
  const others = Array.from({ length: 10 }, (_, i) => [`other${i}`, '9'])
  // The last product names no shop and counts as belonging to whichever shop is open.
  const sold = [...others, ['1', '7'], ['2', '8'], ['3', '']]
  answer = ({ url, data }) => {
    if (url.endsWith('categories')) return tree
    const page = data.page === 1 ? sold.slice(0, 10) : sold.slice(10)
    return { list: page.map(([id = '', shopId]) => ({ ...rows(id)[0], shopId })), total: sold.length }
  }
  // The visits run one after the other on shared state, so rows kept from shop 7 would turn up in
  // shop 8.
  const idsOf = async (shopId: string) => (await openAllProducts(shopId)).products.list.value.map(({ id }) => id)
  expect([await idsOf('7'), await idsOf('8')]).toEqual([
    ['1', '3'],
    ['2', '3'],
  ])
})

test('only what has loaded counts as fresh', async () => {
  answer = () => Promise.reject(new Error('down'))
  const { categoryError, categories } = await openAllProducts()
  expect([categoryError.value instanceof Error, categories.value]).toEqual([true, []])
  // Now the products load and the categories still fail; the success of one must not mark the
  // other as fresh.
  answer = ({ url }) => (url.endsWith('categories') ? Promise.reject(new Error('down')) : { list: rows('1'), total: 1 })
  await openAllProducts()
  expect(toasts).toEqual([]) // the page tells it, with "重试"
  answer = ({ url }) => (url.endsWith('categories') ? tree : { list: [], total: 0 })
  // Two categories prove that the page asked for them again after both failures.
  expect((await openAllProducts()).categories.value).toHaveLength(2)
})

test('of three quick taps the last category shows', async () => {
  // Holds the release of each delayed answer under its category's id.
  const waiting: Record<string, () => void> = {}
  answer = ({ url, data }) => {
    if (url.endsWith('list')) return ['a', 'b', 'c'].map((id) => ({ id, displayName: id, iconUrl: '', children: [] }))
    const id = String(data.displayCategoryId)
    const page = { list: rows(id), hasMore: false, nextCursor: null }
    // Category "a", which opens by itself, is answered at once; "b" and "c" wait until the test
    // lets them go.
    return id === 'a' ? page : new Promise((resolve) => (waiting[id] = () => resolve(page)))
  }
  const { result: shop } = inPage(() => useShopCategoryPage({ getShopId: () => '7' }))
  void shop.initialize()
  await settle()
  // Not awaited, as the second tap must come while the first one's products are under way.
  void shop.selectPrimaryCategory(shop.categories.value[1])
  void shop.selectPrimaryCategory(shop.categories.value[2])
  await settle()
  // Releases the last choice first. The answer for "b" then arrives late and must not replace the
  // rows of "c".
  waiting.c?.()
  await settle()
  waiting.b?.()
  await settle()
  expect(shop.products.value.map(({ spuId }) => spuId)).toEqual(['c'])
})

// Names what fails in the second refresh: the products alone, or the categories and the products
// with them.
test.each(['products', 'categories'])(
  'a pull that brings no new %s of a shop keeps category and rows, and says so',
  async (missing) => {
    const tree = ['a', 'b'].map((id) => ({ id, displayName: id, iconUrl: '', children: [] }))
    const page = ({ data }: Asked) => ({ list: rows(String(data.displayCategoryId)), hasMore: false, nextCursor: null })
    answer = (call) => (call.url.endsWith('list') ? tree : page(call))
    const { result: shop } = inPage(() => useShopCategoryPage({ getShopId: () => '7' }))
    await shop.refresh()
    // Leaves the first category, so that a refresh which falls back to it would be noticed.
    await shop.selectPrimaryCategory(shop.categories.value[1])
    expect(toasts).toEqual([])
    answer = ({ url }) => (url.endsWith('list') && missing === 'products' ? tree : Promise.reject(new Error('down')))
    await shop.refresh()
    const shown = [shop.categories.value.length, shop.activePrimaryCategoryId.value, shop.products.value[0]?.spuId]
    // Both categories, the choice "b" and its row are still there, and the failure is told once,
    // not once for each request.
    expect([shown, toasts]).toEqual([[2, 'b', 'b'], ['加载失败，请重试']])
  },
)

test('a second tap on the sales begins with the fewest, at the last page', async () => {
  // Sales from 100 down to 78, best first as the server sorts them: two full pages and a third
  // with 80, 79 and 78.
  const sold = Array.from({ length: 23 }, (_, i) => 100 - i)
  answer = ({ data }) => {
    const from = (Number(data.page) - 1) * 10
    const list = sold.slice(from, from + 10).map((saleCount) => ({ ...rows(String(saleCount))[0], saleCount }))
    return { list, total: sold.length }
  }
  const { result } = inPage(
    () => {
      const { identity } = useShopTabs('cart')
      return useCategoryProducts({ getSupplierId: () => identity.value?.supplierId })
    },
    { query: { id: '5', shopId: '7', categoryId: 'c' } },
  )
  const shown = () => result.products.list.value.map(({ saleCount }) => saleCount)
  await result.sort('sales')
  expect(shown()).toEqual(sold.slice(0, 10))
  await result.sort('sales')
  // The fewest sales lie on the last page, which is turned round within itself. Its three rows are
  // the whole first page here.
  expect(shown()).toEqual([78, 79, 80])
  // Two calls bring the remaining pages; the third finds the end and must add nothing.
  for (let i = 0; i < 3; i++) await result.products.loadMore()
  expect(shown()).toEqual([...sold].reverse())
  await result.sort('price')
  await result.sort('price')
  const orders = asked.map(({ data }) => `${data.sortBy} ${data.page}`)
  // Leaves out the request from opening the page. The second "SALES 1" tells how many pages there
  // are, and its rows serve again as the last ones of the turned order, so no further "SALES 1"
  // follows "SALES 2".
  expect(orders.slice(1)).toEqual(['SALES 1', 'SALES 1', 'SALES 3', 'SALES 2', 'PRICE_ASC 1', 'PRICE_DESC 1'])
})

test('a shop search pages on with the words that were searched for, and says when it failed', async () => {
  // The id joins keyword and cursor, so "黄油n" is the second page of "黄油".
  answer = ({ data }) => ({ list: rows(`${data.keyword}${data.cursor ?? ''}`), hasMore: true, nextCursor: 'n' })
  const { result: search } = inPage(() => useShopSearch(), { query: { shopId: '7' } })
  expect([search.hasSearched.value, asked]).toEqual([false, []])
  const first = search.search('黄油')
  expect([search.loading.value, asked]).toEqual([true, []]) // the phone looks for its place
  await first
  // Typed but not searched for: the next page must still belong to "黄油".
  search.keyword.value = '面粉'
  await search.loadMore()
  expect(search.list.value.map(({ id }) => id)).toEqual(['黄油', '黄油n'])

  answer = () => Promise.reject(new Error('down'))
  // The second round goes back to the words whose rows were shown before; these must not hide the
  // new failure.
  for (const words of ['面粉', '黄油']) {
    await search.search(words)
    expect(search.hasFailed.value).toBe(true) // also for words whose rows have gone meanwhile
  }
  await search.search('面粉')
  await search.loadMore() // the old words' rows are still held
  expect(search.hasFailed.value).toBe(true)
  answer = ({ data }) => ({ list: rows(String(data.keyword)), hasMore: false, nextCursor: null })
  const retry = search.refresh()
  // Checked before anything is awaited, as this is what the buyer sees while the retry runs.
  expect([search.loading.value, search.list.value]).toEqual([true, []]) // not the old words' rows
  await retry
  expect([search.hasFailed.value, search.list.value.map(({ id }) => id)]).toEqual([false, ['面粉']])
})

test('a shop search begins anew when the place changes meanwhile', async () => {
  const at = (district: string) =>
    ({ addressId: '1', province: '浙江省', city: '杭州市', district, lng: 120, lat: 30 }) as Address
  useUserStore().setCurrentAddress(at('西湖区'))
  answer = ({ data }) => {
    // Changes the address while the first request is under way. The second one sets the same
    // district again, so the search settles after two.
    useUserStore().setCurrentAddress(at('滨江区'))
    return { list: rows(String(data.district)), hasMore: false, nextCursor: null }
  }
  const { result: search, emit } = inPage(() => useShopSearch(), { query: { shopId: '7', keyword: '黄油' } })
  await settle()
  expect(asked).toHaveLength(2)
  // The id is the district that was asked for, so the rows of the first place are gone.
  expect([search.list.value.map(({ id }) => id), search.loading.value]).toEqual([['滨江区'], false])

  // or while another page lies above it
  search.keyword.value = '面'
  emit('show')
  // Showing the page in the same place sends nothing.
  expect(asked).toHaveLength(2)
  useUserStore().setCurrentAddress(at('萧山区'))
  answer = () => Promise.reject(new Error('down'))
  emit('show')
  await settle()
  // Rows for the old place go even though the new search fails, while the typed text stays.
  expect([search.list.value, search.hasFailed.value, search.keyword.value]).toEqual([[], true, '面'])
  expect(asked[2]?.data).toMatchObject({ keyword: '黄油', district: '萧山区' })
})

test('rows stay while a place found late renews them, and no search waits for it twice', async () => {
  let find = (_: { longitude: number; latitude: number; accuracy: number }) => {}
  onTestFinished(replaceHost({ location: { devicePosition: () => new Promise((resolve) => (find = resolve)) } }))
  vi.advanceTimersByTime(600_000) // an earlier failure no longer counts
  const addressComponent = { province: '浙江省', city: '杭州市', district: '西湖区' }
  // Ids join the words, the cursor and the district. Until the place is found the district is
  // missing, so "黄油 " turns into "黄油 西湖区" once it is known.
  answer = ({ url, data }) => {
    if (url.includes('regeo')) return { status: '1', regeocode: { addressComponent } }
    return {
      list: rows(`${data.keyword} ${data.cursor ?? ''}${data.district ?? ''}`),
      hasMore: !data.cursor,
      nextCursor: data.cursor ? null : 'n',
    }
  }
  const { result: search } = inPage(() => useShopSearch(), { query: { shopId: '7', keyword: '面粉' } })
  // The first search waits this long for the place and then goes on without it.
  await vi.advanceTimersByTimeAsync(3000)
  expect(search.list.value).toHaveLength(1)
  // `settle` moves the clock by nothing, so rows can be here below only if this search did not
  // wait again.
  void search.search('黄油')
  await settle()
  await search.loadMore()
  const ids = () => search.list.value.map(({ id }) => id)
  expect(ids()).toEqual(['黄油 ', '黄油 n'])
  find({ longitude: 120, latitude: 30, accuracy: 20 })
  const lengths = new Set<number>()
  // Synchronous, to catch a list that is empty for just a moment. The one length seen is 2: both
  // pages are exchanged together.
  const stop = watch(search.list, (list) => lengths.add(list.length), { flush: 'sync' })
  await settle()
  stop()
  expect([[...lengths], ids()]).toEqual([[2], ['黄油 西湖区', '黄油 n西湖区']])
})

test('a shop without a usable id is said to be closed', () => {
  // The leading zero makes the id unusable. Opening the page raises no toast; trying to search
  // does.
  const { result } = inPage(() => useShopTabs('cart'), { query: { id: '5', shopId: '07' } })
  expect([result.hasShop.value, toasts]).toEqual([false, []]) // the page says so
  result.openSearch()
  expect(toasts).toEqual(['店铺暂时无法打开'])
})
