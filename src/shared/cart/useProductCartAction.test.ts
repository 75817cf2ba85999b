/*
 * Tests the cart action of product cards together with the real store, `putIntoCart` and request
 * code, over a replaced host. The host plays a small server: `held` is what its cart contains, and
 * the flags make it refuse, lose an answer or be unreachable for reads. Tests check the bodies of
 * changes in `added` and the messages to the buyer in `texts`. Timers are fake, so the time
 * between two taps passes only when a test advances it.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import type { SystemInfo } from '@/host/system'
import { inPage, memoryStorage, replaceHost } from '@/host/testing'
import type { ProductSummary } from '@/shared/product/products'
import { useCartStore } from './cartStore'
import { putIntoCart } from './putIntoCart'
import { useAddCartAnimation } from './useAddCartAnimation'
import { useProductCartAction } from './useProductCartAction'

const card: ProductSummary = { id: '1', spuName: '面粉', mainImages: [], skus: [] }
const tap = new Event('click')

let detail: object
let held: number
let addFails: boolean
let isAnswerLost: boolean
let isCartUnreachable: boolean
let added: unknown[]
let texts: string[]
let undo = () => {}

/**
 * An empty cart has no groups at all, not a line with quantity 0.
 */
const cartOf = (quantity: number) => ({
  groups: quantity ? [{ items: [{ id: '9', spuId: '1', skuId: '11', quantity, available: true }] }] : [],
})

beforeEach(() => {
  vi.useFakeTimers()
  detail = { id: '1', minOrderQty: 5, minOrderIncr: 2, skus: [{ id: '11', stockQty: 20 }] }
  held = 0
  addFails = false
  isAnswerLost = false
  isCartUnreachable = false
  added = []
  texts = []
  // The server's side of each request. The order matters: a refused change returns before anything
  // is recorded, while a lost answer is thrown after `held` has changed, so the pieces are in the
  // cart although the page hears of a failure.
  const answer = (url: string, body: unknown) => {
    if (url.includes('getDetail')) return { code: '0', data: detail }
    const isChange = /cart\/(add|updateQuantity)$/.test(url)
    if (!isChange && isCartUnreachable) throw { errMsg: 'request:fail' }
    if (!isChange) return { code: '0', data: cartOf(held) }
    if (addFails) return { code: '500', message: '库存不足' }
    added.push(body)
    // `/add` brings pieces on top of those held, `/updateQuantity` sets the number itself: with 9
    // held, an update to 5 leaves 5.
    held = (body as { quantity: number }).quantity + (url.endsWith('/add') ? held : 0)
    if (isAnswerLost) throw { errMsg: 'request:fail' }
    return { code: '0', data: { cartCount: held } }
  }
  undo = replaceHost({
    storage: memoryStorage({ token: 'a.b', user_info: { userId: '7', userType: 1 } }),
    network: { networkType: async () => ({ networkType: 'wifi' }) },
    log: { log: () => {} },
    http: { request: async ({ url, data }) => ({ statusCode: 200, data: answer(url, data), header: {} }) },
    ui: {
      toast: ({ title }) => void texts.push(title),
      modal: async ({ content = '' }) => {
        texts.push(content)
        return { confirm: true, cancel: false }
      },
    },
  })
  setActivePinia(createPinia())
})
afterEach(() => {
  undo()
  vi.useRealTimers()
})

/**
 * Gives the store the cart as it is at this moment. A test that changes `held` afterwards plays
 * another phone, whose change the page hasn't seen.
 */
function open(onAdded?: () => void) {
  const cart = useCartStore()
  cart.setCartList(cartOf(held) as Parameters<typeof cart.setCartList>[0], cart.startRequest())
  return inPage(() => useProductCartAction({ onAdded }))
}

// The rule is 5 at least, then steps of 2, so valid amounts are 5, 7, 9 and so on. From 6 the next
// wish is 8, which becomes 9, hence 3 more. From 19 the next would be 21, beyond the stock of 20,
// so nothing is added.
it.each([
  { inCart: 0, stock: 20, adds: 5, says: '已加入5件' },
  { inCart: 5, stock: 20, adds: 2, says: '已增加2件，购物车共7件' },
  { inCart: 6, stock: 20, adds: 3, says: '已增加3件，购物车共9件' },
  { inCart: 19, stock: 20, adds: 0, says: '已达到可购买库存上限' },
  { inCart: 0, stock: 3, adds: 0, says: '库存不足起批量' },
])('with $inCart in the cart and $stock in stock a tap adds $adds', async ({ inCart, stock, adds, says }) => {
  held = inCart
  detail = { ...detail, skus: [{ id: '11', stockQty: stock }] }
  await open().result.handleCartAction(card, tap)
  expect(added).toEqual(adds ? [{ skuId: '11', quantity: adds }] : [])
  expect(texts).toEqual([says])
})

it('takes a burst of taps for one, however fast the cart answers', async () => {
  const { handleCartAction } = open().result
  void handleCartAction(card, tap)
  // Each tap comes 90 ms after the one before and renews the time, so the 400 ms never run out,
  // although the burst lasts 1800 ms. Only the pause of 500 ms makes the next tap a new wish.
  for (let taps = 0; taps < 20; taps++) {
    await vi.advanceTimersByTimeAsync(90)
    void handleCartAction(card, tap)
  }
  expect(added).toHaveLength(1)
  await vi.advanceTimersByTimeAsync(500)
  await handleCartAction(card, tap)
  expect(added).toHaveLength(2)
})

// The change fails for the page, but the cart can still be read and shows 5 where 0 were before.
// That counts as success, and the second tap goes on from 5 to 7.
it('finds in the cart what was added although the answer was lost', async () => {
  const { handleCartAction } = open().result
  isAnswerLost = true
  await handleCartAction(card, tap)
  await vi.advanceTimersByTimeAsync(500)
  isAnswerLost = false
  await handleCartAction(card, tap)
  expect(texts).toEqual(['已加入5件', '已增加2件，购物车共7件'])
})

// Here the cart can't be read either, so the first tap ends without a result. The second finds the
// 5 wanted pieces already there and sends no change, which is why `added` keeps one entry.
it('looks again before it adds the same once more', async () => {
  const { handleCartAction } = open().result
  isAnswerLost = true
  isCartUnreachable = true
  await handleCartAction(card, tap)
  await vi.advanceTimersByTimeAsync(500)
  isAnswerLost = false
  isCartUnreachable = false
  await handleCartAction(card, tap)
  expect([added.length, texts]).toEqual([1, ['没有收到结果，请检查网络后查看', '已加入5件']])
})

it('claims nothing that another phone may have made untrue', async () => {
  const { handleCartAction } = open().result
  // The page believes the cart empty and asks for 5, so the server comes to 10, neither 0 nor 5:
  // nobody can tell whose pieces they are. The page has now seen 10, so the next tap aims at 13
  // and adds 3; on top of the 12 held by then that makes 15.
  held = 5
  isAnswerLost = true
  await handleCartAction(card, tap)
  await vi.advanceTimersByTimeAsync(500)
  held = 12
  isAnswerLost = false
  await handleCartAction(card, tap)
  expect(texts).toEqual(['没有收到结果，请检查网络后查看', '已增加3件，购物车共15件'])
})

// The 9 pieces arrived unseen. Since the buyer now wants 5, the line is set to 5 instead of
// growing to 14; after that an addition counts on from there as usual.
it('holds what the buyer chose last when the first answer was lost', async () => {
  open()
  isAnswerLost = isCartUnreachable = true
  await expect(putIntoCart({ skuId: '11', quantity: 9 })).rejects.toThrow()
  isAnswerLost = isCartUnreachable = false
  await putIntoCart({ skuId: '11', quantity: 5 })
  expect(held).toBe(5)
  await putIntoCart({ skuId: '11', quantity: 2 })
  expect(held).toBe(7)
})

it('takes nothing away that another phone has put into the cart after a lost answer', async () => {
  open()
  isAnswerLost = isCartUnreachable = true
  await expect(putIntoCart({ skuId: '11', quantity: 9 })).rejects.toThrow()
  isAnswerLost = isCartUnreachable = false
  // 9 + 3 = 12 is neither the 0 from before nor the 9 that may have arrived, so the change is
  // refused and the cart left alone. The refusal has loaded the cart, so the next 5 start from 12.
  held += 3
  await expect(putIntoCart({ skuId: '11', quantity: 5 })).rejects.toThrow('没有收到结果')
  expect(held).toBe(12)
  await putIntoCart({ skuId: '11', quantity: 5 }) // now he has seen what it holds
  expect(held).toBe(17)
})

// No `open` here: the store starts unloaded and must fetch the 5 pieces before the next amount is
// reckoned.
it('knows what the cart held before this page', async () => {
  held = 5
  await inPage(() => useProductCartAction()).result.handleCartAction(card, tap)
  expect(texts).toEqual(['已增加2件，购物车共7件'])
})

it('counts as added although the animation fails', async () => {
  const { result } = open(() => {
    throw new Error('no anchor')
  })
  await result.handleCartAction(card, tap)
  expect(texts).toEqual(['已加入5件'])
})

it('lets a product fly into the cart at once, with another picture when it has none', async () => {
  const systemInfo = () => ({ windowWidth: 375, windowHeight: 812, safeAreaInsets: { bottom: 0 } }) as SystemInfo
  onTestFinished(
    replaceHost({ system: { systemInfo, measure: async () => undefined, touchPoint: () => ({ x: 9, y: 9 }) } }),
  )
  const { result } = inPage(() => useAddCartAnimation('flour.jpg'))
  void result.handleAddCartClick(card, tap)
  // Lets pending promises finish without moving the clock, so the picture is still in flight when
  // it is looked at.
  await vi.advanceTimersByTimeAsync(0)
  expect([texts, result.cartFlyBall.value]).toMatchObject([['已加入5件'], { visible: true, image: 'flour.jpg' }])
})

it('lets the buyer choose among several kinds, and keeps the choice when the cart refuses', async () => {
  const skus = [
    { id: '10', stockQty: 4 },
    { id: '11', stockQty: 20 },
  ]
  detail = { ...detail, skus }
  const { result, emit } = open()
  await result.handleCartAction(card, tap)
  // SKU 10 has 4 pieces, fewer than the minimum of 5, so the first one that can be bought is
  // chosen beforehand.
  expect([result.showSkuPopup.value, result.selectedSkuId.value, result.quantity.value]).toEqual([true, '11', 5])

  await result.handleSkuConfirm({ skuId: '10', quantity: 5 })
  addFails = true
  await result.handleSkuConfirm({ skuId: '11', quantity: 6 })
  expect([result.showSkuPopup.value, texts]).toEqual([true, ['请选择库存满足起批量的规格', '库存不足']])

  addFails = false
  // Two confirmations at once make one addition, and 6 is raised to 7 to fit the steps of 2.
  await Promise.all([1, 2].map(() => result.handleSkuConfirm({ skuId: '11', quantity: 6 })))
  expect([result.showSkuPopup.value, added]).toEqual([false, [{ skuId: '11', quantity: 7 }]])

  // The confirmations don't renew the time of the first tap, so without this pause the same card's
  // next tap would be dropped as a repeat.
  await vi.advanceTimersByTimeAsync(500)
  const loading = result.handleCartAction(card, tap)
  emit('hide')
  await loading
  expect(result.showSkuPopup.value).toBe(false) // nobody waits for it on a page that was left
})
