/*
 * Runs the shop home's composables against a replaced host. Requests are answered from a table
 * that a test may change midway, and their paths are recorded, so a test can check how often
 * something was asked for as well as what is shown. The clock is faked, which lets cache ages of
 * many minutes pass at once. The tests of the decoration loader drive it directly, one drives the
 * shop record alone, and the rest open the whole home page and send it taps and shows.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { forgetBuyerMemory } from '@/base/login/buyerMemory'
import '@/base/place/findPlace' // by its first use the app has it
import { inPage, memoryStorage, replaceHost } from '@/host/testing'
import { useUserStore } from '@/shared/account/userStore'
import type { RuntimeContext } from '@/store-decoration/format/runtimeContext'
import { useDecorationLoader } from './useDecorationLoader'
import { useShopDetail } from './useShopDetail'
import { useSupplierHome } from './useSupplierHome'

const header = {
  instanceId: 'store-header',
  type: 'StoreHeader',
  componentVersion: 1,
  property: { backgroundImage: 'a.png' },
}
const content = JSON.stringify({ schemaVersion: 3, storeHeader: header, components: [] })

/** by the end of the path; an error refuses the call */
let answers: Record<string, unknown>
/**
 * Paths without their query, in the order the requests went out, refused ones included.
 */
let sent: string[]
/**
 * While this is set, a request is recorded but gets no answer until the promise resolves.
 */
let hold: Promise<unknown> | undefined
let undo = () => {}

/**
 * Matches by ending, so 'followShop' counts `unfollowShop` too; with the slash, '/followShop'
 * counts follows alone.
 */
const count = (end: string) => sent.filter((path) => path.endsWith(end)).length
/**
 * Moves the clock by nothing but lets pending promise chains run to their end.
 */
const settled = () => vi.advanceTimersByTimeAsync(0)

beforeEach(() => {
  vi.useFakeTimers()
  answers = {
    getContentByPageType: content,
    'shop/getById': { id: '7', shopName: '麦田', supplierId: '3' },
    isFollowedShop: 0,
    '/followShop': null,
    getQiniuDomains: 'cdn.test',
  }
  sent = []
  hold = undefined
  // Kept so that `afterEach` can put the former host back.
  undo = replaceHost({
    storage: memoryStorage({
      current_address: { addressId: '0', province: '浙江省', city: '杭州市', district: '西湖区', lng: 120, lat: 30 },
    }),
    network: { networkType: async () => ({ networkType: 'wifi' }) },
    log: { log: () => {} },
    location: { devicePosition: () => Promise.reject({ errMsg: 'fail' }) },
    ui: { toast: () => {}, modal: async () => ({ confirm: true, cancel: false }) },
    pages: {
      push: async () => ({ opened: true }),
      pages: () => [{ route: 'pages/supplier/home', fullPath: '', query: { id: '7' }, title: '' }],
    },
    http: {
      async request({ url }) {
        const path = url.replace(/\?.*/, '')
        sent.push(path)
        // Comes after the push: a request that is held back is already counted.
        await hold
        // The first key that the path ends with wins. An answer may itself be a promise, which
        // holds back this one call and no other.
        const answer = await Object.entries(answers).find(([end]) => path.endsWith(end))?.[1]
        const refused = answer instanceof Error
        // A refusal travels in the body with HTTP status 200. An error named 'ended' gets the code
        // of a login that the server has ended, any other gets '500'.
        const data = refused
          ? { code: answer.name === 'ended' ? '1002' : '500', message: answer.message }
          : { code: '0', data: answer }
        return { statusCode: 200, header: {}, data }
      },
    },
  })
  // A new store for each test, so no login or favourite is carried over.
  setActivePinia(createPinia())
})
afterEach(() => {
  forgetBuyerMemory()
  undo()
  vi.useRealTimers()
})

const logIn = (userId = '7') =>
  useUserStore().setSession({ token: 't', expiresAt: null, userInfo: { userId, userType: 1, username: '' } })

const contextOf = (more: object = {}, district = '西湖区'): RuntimeContext => ({
  shop: { shopId: '7', name: '麦田', logoUrl: '', ...more },
  viewer: { mode: 'buyer-anonymous', region: { province: '浙江省', city: '杭州市', district } },
})
const loader = () => useDecorationLoader(() => undefined)

test('pages of one shop share the answer, each with its own context, and reuse it for a minute', async () => {
  // Both loads start before an answer is there, so the second finds the first one's promise in the
  // map of running loads and joins it.
  const [one, other] = [loader(), loader()]
  await Promise.all([one.load(contextOf({ isFollowed: true })), other.load(contextOf())])
  expect(count('getContentByPageType')).toBe(1)
  expect([one, other].map(({ runtimeContext }) => runtimeContext.value?.shop.isFollowed)).toEqual([true, undefined])

  // At 59,999 ms the cached page still counts as fresh and nothing is sent. One millisecond more
  // makes it 60,000: the page is still shown, but asked for again.
  await vi.advanceTimersByTimeAsync(59_999)
  await loader().load(contextOf())
  expect(count('getContentByPageType')).toBe(1)
  await vi.advanceTimersByTimeAsync(1)
  const later = loader()
  void later.load(contextOf())
  expect([later.viewModel.value?.status, later.loading.value]).toEqual(['PUBLISHED', false]) // at once, refreshed behind
  await settled()
  expect(count('getContentByPageType')).toBe(2)
})

test('a tap on the favourite after five minutes changes the button and nothing else', async () => {
  const { load, viewModel, runtimeContext, loading } = loader()
  await load(contextOf())
  const shown = viewModel.value
  // 400,000 ms is well past the minute of freshness. The loader still sends nothing, because the
  // shop is already shown and `load` returns before it looks at the cache.
  await vi.advanceTimersByTimeAsync(400_000)
  void load(contextOf({ isFollowed: true }))
  expect([viewModel.value === shown, loading.value, runtimeContext.value?.shop.isFollowed]).toEqual([true, false, true])
  expect(count('getContentByPageType')).toBe(1)
})

test('the document is the same for everybody: only its products are asked for again', async () => {
  const { load, viewModel, runtimeContext, loading } = loader()
  await load(contextOf())
  const shown = viewModel.value
  const viewer = { mode: 'buyer-authenticated', userType: 1 } as const
  // First another district, then a logged-in buyer without a region: both keep the very same page
  // object and replace the context.
  for (const next of [contextOf({}, '滨江区'), { ...contextOf(), viewer }]) {
    await load(next)
    expect([viewModel.value === shown, loading.value, runtimeContext.value]).toEqual([true, false, next])
  }
  expect(count('getContentByPageType')).toBe(1)
  // Not awaited on purpose: the old shop's page has to be gone before the new one has answered.
  void load(contextOf({ shopId: '8' }))
  expect([viewModel.value, loading.value]).toEqual([undefined, true])
})

test('a page that fails says why the server refuses it, until it is asked for again', async () => {
  const { load, retry, viewModel, errorMessage } = loader()
  answers.getContentByPageType = new Error('店铺不存在')
  await load(contextOf())
  await load(contextOf({ isFollowed: true })) // only the context has changed
  expect([errorMessage.value, count('getContentByPageType')]).toEqual(['店铺不存在', 1])
  answers.getContentByPageType = ''
  // `retry` clears the message first; a plain `load` would see the same shop with an error and
  // send nothing, as the second load above did.
  await retry(contextOf())
  expect([viewModel.value?.status, errorMessage.value]).toEqual(['UNPUBLISHED', ''])
})

test('a refresh that fails leaves the page', async () => {
  const { load, refresh, viewModel, errorMessage } = loader()
  await load(contextOf())
  answers.getContentByPageType = new Error('系统繁忙')
  // With a page on the screen the failure becomes a toast, so the page's own error stays empty.
  await refresh(contextOf())
  expect([viewModel.value?.status, errorMessage.value]).toEqual(['PUBLISHED', ''])
})

const open = (query: Record<string, string> = { id: '7' }) =>
  inPage(() => useSupplierHome({ refreshDecoration: () => undefined }), { query })

test('a shop that does not load shows as it was seen within half an hour', async () => {
  const { shopDetail, error, fetchShopDetail } = useShopDetail()
  await fetchShopDetail('7')
  answers['shop/getById'] = new Error('系统繁忙')
  // Twenty minutes: too old to be used without asking, young enough to stand in when the server
  // refuses.
  await vi.advanceTimersByTimeAsync(1_200_000)
  await fetchShopDetail('7', { force: true })
  expect([shopDetail.value?.shopName, error.value]).toEqual(['麦田', undefined])
  // Now the record is forty minutes old and the cache no longer gives it out, but this caller
  // still holds it.
  await vi.advanceTimersByTimeAsync(1_200_000)
  await fetchShopDetail('7', { force: true })
  expect([shopDetail.value?.shopName, error.value]).toEqual(['麦田', undefined]) // it is on the screen
  // A new caller holds nothing to fall back on, so the refusal comes through.
  const next = useShopDetail()
  await next.fetchShopDetail('7')
  expect(next.error.value).toEqual(new Error('系统繁忙'))
})

test("the shop's record and its content are asked for side by side", async () => {
  let release = () => {}
  // The executor runs at once, so `release` is the real resolver before the page opens.
  hold = new Promise<void>((resolve) => (release = resolve))
  const { result } = open()
  await settled()
  // Both requests are out although neither is answered; had the content waited for the record, its
  // count would be 0.
  expect([count('getById'), count('getContentByPageType'), result.runtimeContext.value]).toEqual([1, 1, undefined])
  release()
  await settled()
  expect(result.runtimeContext.value?.shop).toMatchObject({ name: '麦田', isFollowed: false })
})

test.each([
  ['leads there when it has come', undefined, [], 1],
  ['tells that it did not come', new Error('系统繁忙'), ['系统繁忙'], 0],
])("a tap on the shop's categories before its record is there %s", async (_, refusal, said, opened) => {
  const toast = vi.fn()
  const push = vi.fn(async () => ({ opened: true }))
  onTestFinished(replaceHost({ ui: { toast }, pages: { push } }))
  if (refusal) answers['shop/getById'] = refusal
  const { result } = open()
  // Two taps, one result: the newer tap replaces the older while both wait for the record, so
  // there is one page opened or one toast.
  void result.openTab('cart')
  void result.openTab('cart')
  expect(toast).not.toHaveBeenCalled()
  await settled()
  expect([toast.mock.calls.map(([{ title }]) => title), push.mock.calls.length]).toEqual([said, opened])
})

// Without an id no request is made. A server refusal is shown in its own words and may be retried.
// A record that arrives but can't be adapted gets the general text and no retry.
test.each<[query: Record<string, string>, detail: unknown, error: object]>([
  [{}, undefined, { userMessage: '店铺暂时无法打开', canRetry: false }],
  [{ id: '7' }, new Error('店铺不存在'), { userMessage: '店铺不存在', canRetry: true }],
  [{ id: '7' }, { id: 'x', shopName: '麦田' }, { userMessage: '店铺暂时无法打开', canRetry: false }],
])('the home of %j with %s', async (query, detail, error) => {
  answers['shop/getById'] = detail
  const { result } = open(query)
  await settled()
  expect(result.pageError.value).toEqual(error)
})

test.each(['the page it was tapped in', 'the next page of that shop'])(
  'what a visitor tapped is done once, by %s',
  async (where) => {
    const first = open()
    await settled()
    // Without a login the tap leads to the prompt, which the host confirms, and the wish is kept
    // for later.
    await first.result.handleToggleFavorite()
    logIn()
    if (where === 'the next page of that shop') open()
    else first.emit('show')
    await settled()
    expect(count('followShop')).toBe(1)
    // The wish was used up by the first page that took it, so neither another show nor another
    // page sends it again.
    first.emit('show')
    open()
    await settled()
    expect(count('followShop')).toBe(1)
  },
)

test.each<[userId: string, done: number]>([
  ['7', 1],
  ['8', 0],
])('what the server refused for an ended login is done after the login of buyer %s: %i', async (userId, done) => {
  logIn()
  const { result, emit } = open()
  await settled()
  // The local session still looks valid here; it is the server's reply that ends it.
  answers['/followShop'] = Object.assign(new Error('登录已失效'), { name: 'ended' })
  let confirm = () => {}
  const modal = () =>
    new Promise<{ confirm: boolean; cancel: boolean }>(
      (resolve) => (confirm = () => resolve({ confirm: true, cancel: false })),
    )
  onTestFinished(replaceHost({ ui: { modal } }))
  const tapped = result.handleToggleFavorite()
  // The question has to be open before `confirm` is called, since opening it is what puts the real
  // resolver there.
  await settled()
  confirm()
  await tapped
  answers['/followShop'] = null
  // The refused attempt is in the count as well, so only the difference tells what was done after
  // the login.
  const before = count('/followShop')
  logIn(userId)
  emit('show')
  await settled()
  expect(count('/followShop') - before).toBe(done)
})

test('a visitor who comes back without a login has thought better of it', async () => {
  const first = open()
  await settled()
  await first.result.handleToggleFavorite()
  // Showing the page without a login drops the kept wish, so the login that follows finds nothing
  // to do.
  first.emit('show')
  logIn()
  open()
  await settled()
  expect(count('followShop')).toBe(0)
})

test('a tap on "收藏" never unfollows a shop whose state has yet to come', async () => {
  logIn()
  let tell = (_: number) => {}
  // Holds back the follow state alone; the shop's record arrives as usual.
  answers.isFollowedShop = new Promise((resolve) => (tell = resolve))
  const { result } = open()
  await settled()
  expect(result.runtimeContext.value?.shop.isFollowed).not.toBe(true)
  const tapped = result.handleToggleFavorite()
  // The server says the shop is followed already. The tap asked for "followed", so nothing is left
  // to send, where a plain toggle would have unfollowed it. The count of 0 covers both calls.
  tell(1)
  await tapped
  expect([count('followShop'), result.runtimeContext.value?.shop.isFollowed]).toEqual([0, true])
})

test('a tap sets what the button offered', async () => {
  logIn()
  answers.isFollowedShop = 1
  const { result } = open()
  await settled()
  expect(result.runtimeContext.value?.shop.isFollowed).toBe(true)
  await result.handleToggleFavorite()
  // The slash matters: without it the one unfollow would be counted as a follow.
  expect([count('unfollowShop'), count('/followShop')]).toEqual([1, 0])
})
