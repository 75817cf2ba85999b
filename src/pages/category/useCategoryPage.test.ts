/*
 * Tests the category page against a replaced host. The fake server answers the category tree and,
 * for each category, a single product whose id names the category and, for 上海市, the place. Tests
 * open pages through show, drive them by their handlers and events, move the fake clock with pass,
 * and compare the products shown with the calls recorded. The variables calls, down, delays and
 * below are set anew before each test and read by the fakes when they are used, so a test can
 * change the server's behaviour midway.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { watch } from 'vue'
import type { AuthUserInfo } from '@/base/login/session'
import { resetPageStatePrefix } from '@/base/navigation/pageState'
import { invalidateEveryPage } from '@/base/navigation/refreshGate'
import { useAppStore } from '@/base/place/appStore'
import '@/base/place/findPlace' // by its first use the app has it
import type { ElementBox } from '@/host/system'
import { inPage, memoryStorage, replaceHost } from '@/host/testing'
import { useUserStore } from '@/shared/account/userStore'
import { useCategoryTree } from '@/shared/product/useCategoryTree'
import { useCategoryPage } from './useCategoryPage'

const node = (id: string, children: object[] = []) => ({ id, categoryName: id, children })
/**
 * Ids double as names. The node 10000 is expected to stay out of the page's categories, which
 * makes its child photos a category that the page doesn't know.
 */
const tree = [
  node('flour', [node('strong', [node('toast')]), node('weak')]),
  node('10000', [node('photos')]),
  node('butter', [node('sheets')]),
]

/**
 * Requests and the titles of toasts, in the order in which they came.
 */
let calls: string[]
let down: boolean
let delays: Record<string, number>
/** px that the product list has below the visible part */
let below: number
let undo = () => {}
let pages: ReturnType<typeof open>[]

/**
 * Even 0 ms is of use: the async form also lets pending promises go on, so answers without a delay
 * arrive.
 */
const pass = (ms = 0) => vi.advanceTimersByTimeAsync(ms)
const open = (query?: Record<string, string>) => inPage(() => useCategoryPage(), { query })
async function show(query?: Record<string, string>) {
  const page = open(query)
  pages.push(page)
  await pass()
  return page
}
const shown = ({ result }: ReturnType<typeof open>) => result.products.list.value.map(({ id }) => id)

beforeEach(() => {
  vi.useFakeTimers()
  calls = []
  down = false
  delays = {}
  below = 0
  pages = []
  undo = replaceHost({
    storage: memoryStorage(),
    log: { log: () => {} },
    network: { networkType: async () => ({ networkType: 'wifi' }) },
    ui: { toast: ({ title }) => void calls.push(title) },
    system: {
      // The visible part is 600 px high, so with below at 0 the list is already at its end, and
      // with 300 there is more to scroll.
      measure: async () => ({ scrollTop: 0, height: 600, scrollHeight: 600 + below }) as ElementBox,
      touchCount: () => 1,
      // The event is its own touch point, so the tests can pass plain { x, y } objects.
      touchPoint: (event) => event as unknown as MouseEvent,
    },
    http: {
      async request({ url, data, header }) {
        const { categoryId = '', province = '' } = (data ?? {}) as Record<string, string>
        // Only 上海市 is marked: 'strong' there becomes 'strong in 上海市', while in 浙江省, or with no
        // place, it stays 'strong'. The same text is the key in delays, so a delay for 'strong'
        // doesn't slow the request for 上海市.
        const call = url.endsWith('tree') ? 'tree' : `${categoryId}${province === '上海市' ? ' in 上海市' : ''}`
        if (url.endsWith('getQiniuDomains')) return { statusCode: 200, data: { code: 0, data: 'cdn' }, header: {} }
        if (url.includes('regeo')) {
          const addressComponent = { province: '上海市', city: '上海市', district: '静安区' }
          return { statusCode: 200, data: { status: '1', regeocode: { addressComponent } }, header: {} }
        }
        // Recorded before the request can wait or fail, so failed requests count too. The domain
        // and place lookups have returned by now and never show up in calls.
        calls.push(call)
        // A request that carries a token is refused, whatever the token: this server treats each
        // login as ended.
        if (header?.token) return { statusCode: 401, data: {}, header: {} }
        if (delays[call]) await new Promise((resolve) => setTimeout(resolve, delays[call]))
        // Read after the delay: a request under way fails if down is set while it waits.
        if (down) return { statusCode: 500, data: { message: '服务繁忙' }, header: {} }
        const found = { list: [{ id: `${call}-1` }], nextCursor: null, hasMore: false }
        return {
          statusCode: 200,
          data: { code: 0, data: call === 'tree' ? { categories: tree } : found },
          header: {},
        }
      },
    },
  })
  // Each test gets fresh stores. moveTo writes to the user store and so has to come after this.
  setActivePinia(createPinia())
  moveTo('浙江省')
})
afterEach(() => {
  // Also closes pages that a test has closed itself, so close has to bear a second call. It runs
  // while the replaced host and the fake clock are still in place.
  pages.forEach((page) => page.close())
  resetPageStatePrefix('')
  invalidateEveryPage()
  undo()
  vi.useRealTimers()
})

function moveTo(province: string) {
  const address = { province, city: province, district: '一区', lng: 120, lat: 30, addressId: '1' }
  useUserStore().setCurrentAddress({
    ...address,
    receiverName: '',
    receiverPhone: '',
    detailAddress: '',
    houseNumber: '',
    label: '',
    isDefault: 0,
  })
}

test('opens on the category that a link or the home page names, without the services', async () => {
  const page = await show({ categoryId: 'toast' })
  expect(page.result.categories.value.map(({ id }) => id)).toEqual(['flour', 'butter'])
  // toast lies under strong, the first child of flour. Index 0 stands for flour as a whole, 1 for
  // strong and 2 for weak, so subIndex is 1 while the products are those of toast.
  expect([page.result.subIndex.value, shown(page), calls]).toEqual([1, ['toast-1'], ['tree', 'toast']])
  page.close()
  useAppStore().setPendingCategoryId('butter')
  const next = await show()
  // slice(2) skips the two calls of the first page; a lone 'butter' shows that the tree was not
  // asked for again.
  expect([shown(next), calls.slice(2)]).toEqual([['butter-1'], ['butter']])
  next.close()
  const unknown = await show({ categoryId: 'photos' })
  // The link names an unknown category, so the page stays with butter, the last one chosen.
  expect(shown(unknown)).toEqual(['butter-1'])
})

test('the first visit takes the categories that the home page has just loaded', async () => {
  await useCategoryTree().loadCategories()
  expect([shown(await show()), calls]).toEqual([['flour-1'], ['tree', 'flour']])
})

test('the products of another category never appear, though a page left earlier asked for them', async () => {
  const page = await show()
  delays = { strong: 500 }
  // Not awaited: the answer needs 500 ms of fake time, which only pass lets go by.
  void page.result.selectSubAt(1)
  page.close()
  const next = await show()
  void next.result.selectSubAt(2)
  await pass()
  expect(shown(next)).toEqual(['weak-1'])
  await pass(500)
  // By now the late answer for strong has arrived, and weak must still stand.
  expect(shown(next)).toEqual(['weak-1'])
})

test('loads anew after the address has changed, and after ten minutes', async () => {
  const page = await show()
  moveTo('上海市')
  page.emit('show')
  await pass()
  expect(shown(page)).toEqual(['flour in 上海市-1'])
  calls = []
  page.emit('show')
  await pass(600_000)
  // Neither a show right after the load nor ten minutes on the screen asks again; it takes a show
  // after that time.
  expect(calls).toEqual([])
  page.emit('show')
  await pass()
  expect(calls).toEqual(['tree', 'flour in 上海市'])

  moveTo('浙江省')
  delays = { tree: 5000 }
  await pass(600_000)
  page.emit('show')
  expect(shown(page)).toEqual([]) // the products of 上海市 don't wait here for the categories
  await pass(5000)
  expect(shown(page)).toEqual(['flour-1'])
})

test('a place that changes while the products are on their way gets its own', async () => {
  const page = await show()
  delays = { strong: 500 }
  void page.result.selectSubAt(1)
  moveTo('上海市')
  // The first request went out for the old place and takes the whole 500 ms; the one for 上海市 has
  // no delay. No show is emitted, so the page has to notice the change by itself.
  await pass(500)
  expect(shown(page)).toEqual(['strong in 上海市-1'])
})

test('a place found late, even behind another page, renews the products where they stand', async () => {
  useUserStore().setCurrentAddress(null)
  let find = (_: { longitude: number; latitude: number; accuracy: number }) => {}
  // The position stays open until the test calls find, which this promise replaces with its own
  // resolve.
  onTestFinished(replaceHost({ location: { devicePosition: () => new Promise((resolve) => (find = resolve)) } }))
  const page = await show()
  await pass(3000)
  expect(shown(page)).toEqual(['flour-1'])
  page.emit('hide')
  const lengths = new Set<number>()
  // A sync watcher sees each change of the list. An emptying and refilling within one tick would
  // escape the default flush; a set of only 1 proves that the list was never empty.
  onTestFinished(watch(page.result.products.list, (list) => lengths.add(list.length), { flush: 'sync' }))
  find({ longitude: 121, latitude: 31, accuracy: 20 })
  await pass()
  page.emit('show')
  await pass()
  expect([[...lengths], shown(page), calls.slice(1)]).toEqual([
    [1],
    ['flour in 上海市-1'],
    ['flour', 'flour in 上海市'],
  ])
})

test('a buyer whose login has ended goes on as a visitor', async () => {
  useUserStore().setSession({ token: 'old', expiresAt: Infinity, userInfo: { userId: '1' } as AuthUserInfo })
  const page = await show()
  // The tree is asked for twice: the first request carries the token and gets a 401, the second
  // goes without it, as does the one for flour.
  expect([shown(page), calls]).toEqual([['flour-1'], ['tree', 'tree', 'flour']])
})

test('categories on the screen can be chosen while they are loaded anew', async () => {
  const page = await show()
  await pass(600_000)
  delays = { tree: 500 }
  page.emit('show')
  void page.result.selectSubAt(1)
  await pass()
  expect(shown(page)).toEqual(['strong-1'])
  await pass(500)
  // The tree has arrived by now and must not throw the buyer back to the first category.
  expect(shown(page)).toEqual(['strong-1'])
})

test('says what failed and loads it on the next try', async () => {
  down = true
  const page = await show()
  // Without categories there is nothing to ask products for, so the tree remains the only call,
  // and the loading state has ended.
  expect([calls, page.result.categoryLoading.value]).toEqual([['tree'], false])
  down = false
  page.result.retry()
  await pass()
  down = true
  await page.result.selectSubAt(1)
  expect([shown(page), page.result.products.error.value]).toEqual([[], expect.any(Error)])
  down = false
  // After a failed first load, loadMore is the way to try again.
  await page.result.products.loadMore()
  expect(shown(page)).toEqual(['strong-1'])
  await page.result.selectSubAt(0)
  down = true
  await page.result.refreshOrGoBack()
  // A failed refresh keeps the products on the screen. Toasts are recorded in calls too, so the
  // last entry is the message.
  expect([shown(page), calls.slice(-1)]).toEqual([['flour-1'], ['加载失败，请重试']])
})

// After the title come the way of the finger in px, the ms it rests before it lifts, the px still
// below the visible part, and the category expected at the end.
test.each([
  ['a long pull at the end leads on', { x: 0, y: -220 }, 0, 0, 'strong'],
  ['a short one does not', { x: 0, y: -100 }, 0, 0, 'flour'],
  ['nor one that rests', { x: 0, y: -220 }, 240, 0, 'flour'],
  ['nor the way through a long list', { x: 0, y: -220 }, 0, 300, 'flour'],
  ['nor a swipe to the side', { x: 200, y: -220 }, 0, 0, 'flour'],
])('%s', async (_, way, rest, left, category) => {
  const page = await show()
  below = left
  const { handleTouchStart, handleTouchMove, handleTouchEnd } = page.result
  const at = (x: number, y: number) => ({ x, y }) as unknown as Event
  handleTouchStart(at(100, 500))
  await handleTouchMove(at(100 + way.x, 500 + way.y))
  await pass(rest)
  await handleTouchEnd(at(100 + way.x, 500 + way.y))
  expect(shown(page)).toEqual([`${category}-1`])
})

test('a short pull down at the top leads back to the category before', async () => {
  const page = await show()
  await page.result.selectSubAt(1)
  const { handleTouchStart, handleTouchEnd } = page.result
  // 30 px must not lead back and 50 px must. The short pull comes first because it leaves the page
  // on strong, from where the longer one starts.
  for (const way of [30, 50]) {
    handleTouchStart({ x: 100, y: 300 } as unknown as Event)
    await handleTouchEnd({ x: 100, y: 300 + way } as unknown as Event)
    expect(shown(page)).toEqual([way < 40 ? 'strong-1' : 'flour-1'])
  }
})
