/*
 * Drives the whole product page through `useDetail`, with only the host beneath it replaced. A
 * test sets `detail` and `answers`, opens the page, acts on it and then compares the page's refs
 * with the requests in `sent` and the messages in `texts`. Setting `hold` keeps answers back,
 * which lets a test decide the order in which they arrive. All of these are set anew before each
 * test, and the clock is fake, so `settled` has to run before results are read.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { inPage, memoryStorage, replaceHost } from '@/host/testing'
import { useUserStore } from '@/shared/account/userStore'
import { readCoupon } from '@/shared/coupon/coupons'
import { useDetail } from './useDetail'

const sku = (id: string, stockQty: number) => ({ id, stockQty, retailPrice: 9.9 })
/**
 * The 3 matters to the claim test: an answer with `claimedCount` 3 reaches it, one with 1 does
 * not.
 */
const coupon = readCoupon({ id: '5', couponId: '5', claimableCount: 3 })

let detail: Record<string, unknown>
/** by the end of the path; an error refuses the call */
let answers: Record<string, unknown>
/**
 * Holds each request in the order of sending, refused ones included.
 */
let sent: { path: string; data: unknown }[]
/**
 * Toast titles and the contents of dialogs land in the same list.
 */
let texts: string[]
/**
 * A request waits for the promise that stands here when it gets that far; replacing the variable
 * later does not free it.
 */
let hold: Promise<unknown> | undefined
let undo = () => {}

const pathsOf = (end: string) => sent.filter(({ path }) => path.endsWith(end))
/**
 * Advancing by 0 lets waiting promises and timers that are already due run, without time passing.
 */
const settled = () => vi.advanceTimersByTimeAsync(0)

beforeEach(() => {
  vi.useFakeTimers()
  detail = { id: '1', isFavorite: 0, minOrderQty: 1, minOrderIncr: 1, skuCount: 1, skus: [sku('10', 20)] }
  answers = {
    // Being a function, it reads `detail` at each request and answers with a new object, as a
    // server would.
    getDetail: () => ({ ...detail }),
    getQiniuDomains: 'cdn.test',
    'cart/add': { cartCount: 1 },
    claim: { couponId: '5', claimedCount: 3 },
    'address/list': [{ addressId: '8', isDefault: 1 }],
    'address/default': { addressId: '8' },
    'checkout/preview': { available: true },
  }
  sent = []
  texts = []
  hold = undefined
  undo = replaceHost({
    storage: memoryStorage({ token: 'a.b', user_info: { userId: '7', userType: 1 } }),
    network: { networkType: async () => ({ networkType: 'wifi' }) },
    log: { log: () => {} },
    http: {
      async request({ url, data }) {
        const path = url.replace(/\?.*/, '')
        sent.push({ path, data })
        // The first ending that fits wins. A path without an entry is not refused; it succeeds
        // with undefined as its data.
        const found = Object.entries(answers).find(([end]) => path.endsWith(end))?.[1]
        const answer = typeof found === 'function' ? found() : found
        // The answer is picked before the wait, so a held request brings what was true when it was
        // sent. The tests of late answers depend on this order.
        await hold
        // A refusal comes with status 200 and a code of 500 in the body, so it tests the reading
        // of the body and not of the status.
        const refused = answer instanceof Error
        return {
          statusCode: 200,
          header: {},
          data: refused ? { code: '500', message: answer.message } : { code: '0', data: answer },
        }
      },
    },
    ui: {
      toast: ({ title }) => void texts.push(title),
      modal: async ({ content = '' }) => {
        texts.push(content)
        return { confirm: true, cancel: false }
      },
    },
  })
  // A new store for each test, so that no login, address or cart is carried over.
  setActivePinia(createPinia())
})
afterEach(() => {
  undo()
  vi.useRealTimers()
})

async function open(query = {}) {
  const page = inPage(useDetail, { query: { id: '1', ...query } })
  await settled()
  return page
}

test('opens with the first kind in stock and asks again for the address it learns', async () => {
  // Kind 10 has no stock, so 11 is chosen. The first request goes out before any address is known;
  // the list then brings address 8, and the second request carries it. The shop's status is asked
  // once because the request for the address skips it when it is known.
  detail = { ...detail, shopId: '5', skuCount: 2, skus: [sku('10', 0), sku('11', 3)] }
  answers.isFollowedShop = 1
  const { result } = await open()
  expect([result.skuId.value, result.facts.value?.price, result.facts.value?.stock]).toEqual(['11', '9.90', '库存3'])
  expect(pathsOf('getDetail').map(({ data }) => data)).toEqual([{ id: '1' }, { id: '1', addressId: '8' }])
  expect(pathsOf('isFollowedShop')).toHaveLength(1)
})

test('a shop can be followed, though nobody has said whether it is already, and a tap never ends that', async () => {
  detail = { ...detail, shopId: '5' }
  // The status of the shop stays unknown here. The tap still sends a request to follow, because an
  // unknown shop counts as not followed.
  answers.isFollowedShop = new Error('系统繁忙')
  const { result } = await open()
  expect([result.isShopFavorited.value, result.isShopBusy.value]).toEqual([false, false])
  await result.toggleShop()
  expect([result.isShopFavorited.value, pathsOf('followShop').length, texts]).toEqual([true, 1, ['收藏成功']])
})

test('asks a buyer who has saved no address for one, and the server for the product once', async () => {
  Object.assign(answers, { 'address/list': [], 'address/default': null })
  const { result } = await open()
  expect([result.hasAddress.value, pathsOf('getDetail').length]).toEqual([false, 1])
  expect(result.missingAddress.value).toBe('请选择收货地址')
})

test('asks for no address before the server has said that there is none', async () => {
  let goOn = () => {}
  // The address list is held first and fails once released, so the test sees both texts: loading,
  // then failed.
  hold = new Promise<void>((resolve) => (goOn = resolve))
  answers['address/list'] = new Error('系统繁忙')
  const { result } = await open()
  expect(result.missingAddress.value).toBe('地址加载中...')
  goOn()
  await settled()
  expect(result.missingAddress.value).toBe('地址加载失败')
})

test('says why it has nothing to show, and a failed refresh keeps what is shown', async () => {
  answers.getDetail = new Error('系统繁忙')
  const { result, emit } = await open()
  expect([result.failure.value, result.product.value, texts]).toEqual([new Error('系统繁忙'), undefined, []])

  answers.getDetail = () => ({ ...detail })
  await result.load()
  answers.getDetail = new Error('系统繁忙')
  // Coming back to the page refreshes it. Only `load` sets `failure` and empties the product, so a
  // refused refresh leaves both as they were.
  emit('show')
  await settled()
  expect([result.failure.value, result.product.value?.id, texts]).toEqual([undefined, '1', []])
})

test('promises nobody the delivery that was worked out for another address', async () => {
  const { result, emit } = await open()
  const { currentAddress, defaultAddress, setCurrentAddress } = useUserStore()
  const address = currentAddress ?? defaultAddress
  // The shown delivery was worked out for address 8. With 9 chosen and the refresh refused, the
  // two differ until a later refresh succeeds.
  if (address) setCurrentAddress({ ...address, addressId: '9' })
  answers.getDetail = new Error('系统繁忙')
  emit('show')
  await settled()
  expect([result.isDeliveryKnown.value, result.isRefreshing.value]).toEqual([false, false])
  answers.getDetail = () => ({ ...detail })
  await result.refresh()
  expect(result.isDeliveryKnown.value).toBe(true)
})

test('an answer that a newer one has overtaken is dropped', async () => {
  const { result } = await open()
  let release = () => {}
  hold = new Promise<void>((resolve) => (release = resolve))
  detail = { ...detail, spuName: '旧' }
  const late = result.refresh()
  await settled()
  // The first refresh already waits on the old promise; clearing `hold` lets the second one
  // through ahead of it. The first then arrives last with 旧 and must change nothing.
  hold = undefined
  detail = { ...detail, spuName: '新' }
  await result.refresh()
  release()
  await late
  expect([result.product.value?.spuName, result.isRefreshing.value]).toEqual(['新', false])
})

// With a minimum of 1 and stock the order starts at once; a minimum of 5 opens the choice with 5
// filled in. No stock or status 3 ends in a message, with neither a choice nor a request.
test.each([
  { min: 1, stock: 0, says: ['库存不足起批量'], chooses: false, buys: 0 },
  { min: 1, stock: 9, says: [], chooses: false, buys: 1 },
  { min: 5, stock: 9, says: [], chooses: true, buys: 0 },
  { min: 5, stock: 9, status: 3, says: ['商品已下架'], chooses: false, buys: 0 },
])('buying $min at least of $stock, status $status', async ({ min, stock, status, says, chooses, buys }) => {
  detail = { ...detail, status, minOrderQty: min, skus: [sku('10', stock)] }
  const { result } = await open()
  result.start('buy')
  await settled()
  expect([texts, result.isChoosing.value, pathsOf('preview').length]).toEqual([says, chooses, buys])
  if (chooses) expect(result.quantity.value).toBe(min)
})

test('a product that comes without kinds says that there is none to buy', async () => {
  // Null kinds are read as an empty list, so the choice opens and the refusal comes from
  // `confirm`.
  detail = { ...detail, skus: null }
  const { result } = await open()
  result.start('buy')
  await result.confirm({ skuId: '', quantity: 1 })
  expect([result.product.value?.skus, texts]).toEqual([[], ['请选择库存满足起批量的规格']])
})

test('a double tap adds once, what can be bought, and a refusal is told and shows what there is now', async () => {
  // From 5 in steps of 2 the valid quantities are 5, 7, 9 and so on, so the 6 asked for below is
  // sent as 7.
  detail = { ...detail, minOrderQty: 5, minOrderIncr: 2 }
  const { result } = await open()
  result.start('cart')
  expect(result.isChoosing.value).toBe(true)
  // Both calls start before either has an answer; the second finds `isSubmitting` set and returns.
  await Promise.all([1, 2].map(() => result.confirm({ skuId: '10', quantity: 6 })))
  expect(pathsOf('cart/add').map(({ data }) => data)).toEqual([{ skuId: '10', quantity: 7 }])
  expect([result.isChoosing.value, texts]).toEqual([false, ['已加入购物车']])

  answers['cart/add'] = new Error('库存不足')
  // The page still believes in 20 pieces, so the request goes out. Its refusal sets off the
  // refresh that brings the 3.
  detail = { ...detail, skus: [sku('10', 3)] }
  await result.confirm({ skuId: '10', quantity: 5 })
  await settled()
  expect([result.isSubmitting.value, texts[1], result.facts.value?.stock]).toEqual([false, '库存不足', '库存3'])
})

test("shows the new buyer's cart, whenever the earlier one's arrives", async () => {
  // The number of lines is what tells the carts apart: 3 for the earlier buyer, 2 for the new one.
  const cartOf = (lines: number) => ({ groups: [{ items: Array.from({ length: lines }, (_, id) => ({ id })) }] })
  const { result, emit } = await open()
  let release = () => {}
  hold = new Promise<void>((resolve) => (release = resolve))
  answers.groupList = cartOf(3)
  emit('show')
  await settled()
  hold = undefined
  answers.groupList = cartOf(2)
  useUserStore().setSession({ token: 'c.d', expiresAt: null, userInfo: { userId: '8', userType: 1, username: '' } })
  emit('show')
  await settled()
  expect(result.cartCount.value).toBe(2)
  // The earlier buyer's cart arrives only now, after the new one's, and the count has to stay at
  // 2.
  release()
  await settled()
  expect(result.cartCount.value).toBe(2)
})

test('a coupon counts as claimed when the server handed out all copies, else the server is asked', async () => {
  detail = { ...detail, claimableCoupons: [coupon, { id: '' }] }
  const { result } = await open()
  await Promise.all([1, 2].map(() => result.claim(coupon)))
  expect([pathsOf('claim').length, result.claimedIds.has('5'), texts]).toEqual([1, true, ['领取成功']])

  // A refresh brings a new product, which starts the claims afresh, so the same coupon can be
  // claimed a second time.
  await result.refresh()
  answers.claim = { couponId: '5', claimedCount: 1 }
  // One copy of three does not settle it, so the product is asked for again. As that fails, the
  // coupon is taken off the list and the buyer is told to refresh.
  answers.getDetail = new Error('系统繁忙')
  await result.claim(coupon)
  expect([result.coupons.value, texts[1]]).toEqual([[], '数据刷新失败，请稍后重新进入或刷新页面'])
})
