/*
 * Runs the order confirmation composable inside a simulated page, against a host whose storage,
 * requests, dialogs and navigation are replaced by recorders. A test sets up the answers in
 * server, acts through the page's result or its show, hide and close events, and then checks what
 * was requested (calls), told (said) and opened (opened). These variables are shared by the whole
 * file and renewed before each test, while the counters for buyers and checkouts only go up, so
 * that one test's orders don't meet those of the next. Time is faked: nothing that waits goes on
 * until a test advances the clock, by settle or by a number of milliseconds.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { AuthRequiredError } from '@/base/login/authError'
import { clearSession } from '@/base/login/clearSession'
import { useSessionStore } from '@/base/login/session'
import { ORDER_CONFIRM_ADDRESS_KEY } from '@/base/storageKeys'
import { hideApp, showApp } from '@/host/appLife'
import { within } from '@/host/http'
import { inPage, memoryStorage, replaceHost } from '@/host/testing'
import { useUserStore } from '@/shared/account/userStore'
import { readAddress } from '@/shared/address/address'
import { useCartStore } from '@/shared/cart/cartStore'
import { readPreview } from '@/shared/order/checkout'
import { handOverCartCheckout, handOverRepurchaseCheckout } from '@/shared/order/checkoutHandOff'
import { outdateInterruptedAddresses } from '@/shared/order/openCheckouts'
import { getOrderDataGeneration } from '@/shared/order/orderData'
import { readOrder } from '@/shared/order/orders'
import { forgetEndedOrders } from '@/shared/order/submissions'
import { useOrderConfirm } from './useOrderConfirm'

/**
 * One request as it reached the server: the name is the last part of the path, the data a shallow
 * copy of the body, so replacing a field of the sent object later does not change the record.
 */
interface Call {
  name: string
  data: Record<string, unknown>
}
/**
 * An ended login has to reach the page as a code in an ordinary response, as any other refusal
 * does, so the class of the error picks the code here.
 */
const codeOf = (refusal: Error) => (refusal instanceof AuthRequiredError ? '1002' : '1')
/** A price that names what it was made for. */
const priced = (payableAmount: number, more: object = {}) => ({
  payableAmount,
  couponSelectionMode: 1,
  userCouponId: '',
  promotionQuoteToken: `for ${payableAmount}`,
  groups: [{ supplierId: '5', shopName: '麦田', items: [{ id: '1', skuId: '11', spuId: '21', quantity: 2 }] }],
  ...more,
})
/**
 * The same id with another city stands for an address that was edited: tests rely on the page
 * comparing the content and not just the id.
 */
const addressOf = (addressId: string, city = '杭州市') => readAddress({ addressId, city })

/**
 * One object serves the whole file, so its content is cleared before each test. Tests write to it
 * directly to act as the address picker, by way of ORDER_CONFIRM_ADDRESS_KEY.
 */
const storage = memoryStorage()
/** A new one for each test: what is unknown of an order outlives his logout. */
let buyers = 0
/**
 * Requests in the order in which they were sent. They are entered before the answer is awaited, so
 * one that hangs or fails is counted too.
 */
let calls: Call[]
/**
 * What the buyer was told: a toast as its title, a dialog as "title: content". Tests may assign a
 * new array halfway, because the host's functions read the variable only when they are called.
 */
let said: string[]
/**
 * Push and replace both leave their URL here and a step back leaves "back", so a test sees where
 * the way led but not by which of the two calls.
 */
let opened: string[]
/**
 * The buyer's answer to each dialog, read when the dialog opens; change it before the action that
 * will ask.
 */
let confirms: boolean
/** by the last part of the path: what the server answers; an error is its refusal, a rejection no answer */
let server: Record<string, (data: Call['data']) => unknown>
let undo = () => {}

/**
 * The bodies of the requests with this name, oldest first. The array is a new one each time, so
 * pop on it takes nothing out of calls.
 */
const named = (name: string) => calls.filter((call) => call.name === name).map(({ data }) => data)
/**
 * Types the same text into every shop's remark. The event is passed on as given, since tests use
 * both shapes, target.value and detail.value.
 */
const remark = (page: ReturnType<typeof useOrderConfirm>, event: Parameters<typeof page.handleGroupRemarkInput>[1]) =>
  page.orderGroups.value.forEach((group) => page.handleGroupRemarkInput(group, event))
/**
 * Lets answers that are ready come through without moving the clock: a redirect that is due in 500
 * ms is still pending afterwards.
 */
const settle = () => vi.advanceTimersByTimeAsync(0)

// The clock is faked first, so that timers started by the set-up or the page are under the test's
// control. The counter of buyers has to go up before user_info is written, because buyer() reads
// it.
beforeEach(() => {
  vi.useFakeTimers()
  calls = []
  said = []
  opened = []
  confirms = true
  // Answers for the usual case. Tests replace single entries, and those that spoil one for a while
  // keep a copy of the object first and put it back later.
  server = {
    list: () => [addressOf('A'), addressOf('B', '上海市')],
    default: () => addressOf('A'),
    // Address B costs 200 and any other 100, so the amount on the page tells which address it was
    // priced for.
    preview: ({ addressId }) => priced(addressId === 'B' ? 200 : 100),
    submitOrder: () => ({ orderId: '77', needPayment: 1 }),
    getOrderSaga: () => ({ orderId: '77', sagaStatus: 'COMPLETED' }),
  }
  storage.content.clear()
  buyers++
  storage.setItem('token', 'a.b')
  storage.setItem('user_info', buyer())
  const open = async ({ url }: { url: string }) => {
    opened.push(url)
    return { opened: true }
  }
  undo = replaceHost({
    storage,
    network: { networkType: async () => ({ networkType: 'wifi' }) },
    log: { log: () => {} },
    pages: { push: open, replace: open, back: async () => void opened.push('back') },
    ui: {
      toast: ({ title }) => void said.push(title),
      modal: async ({ title, content }) => {
        said.push(`${title}: ${content}`)
        return { confirm: confirms, cancel: !confirms }
      },
    },
    http: {
      // Passes the caller's own timeout on to the wait, so a handler that never resolves is ended
      // by that limit; with no timeout given the limit is Infinity.
      request: async ({ url, data: sent, timeout = Infinity }) => {
        const call = { name: url.replace(/.*\//, ''), data: { ...(sent as Call['data']) } }
        calls.push(call)
        // The handler is looked up at the time of the request, so a replaced entry counts from the
        // next request on. A name without a handler is answered with code "0" and undefined data.
        const data = await within(timeout, async () => server[call.name]?.(call.data))
        // A refusal is still an HTTP 200 and differs only in its code. A handler that rejects
        // doesn't get here: its rejection leaves request itself, as a lost connection would.
        return {
          statusCode: 200,
          data: data instanceof Error ? { code: codeOf(data), message: data.message } : { code: '0', data },
          header: {},
        }
      },
    },
  })
  setActivePinia(createPinia())
})
// The logout runs while the replaced host and the fake clock are still in place; after undo it
// would work on the real ones.
afterEach(() => {
  clearSession('logout')
  undo()
  vi.useRealTimers()
})

/**
 * Gives each opening without a query of its own a new checkout id. Two such openings are therefore
 * two checkouts of the same goods, which the tests on repeated orders need.
 */
let checkouts = 0
/**
 * Returns once the answers that are ready have come in. Where an endpoint was made slow before,
 * the page is handed over still loading.
 */
const openConfirmation = async (
  query: Record<string, string> = { cartItemIds: '2,1', checkoutId: `c${++checkouts}` },
) => {
  const page = inPage(useOrderConfirm, { query })
  await settle()
  return page
}
/**
 * The same buyer for as long as the counter stands still: logging out and in again brings him
 * back, and raising buyers in between makes it somebody else.
 */
const buyer = () => ({ userId: String(buyers), userType: 1 as const, username: '' })
function logIn(): void {
  useSessionStore().keepToken('c.d')
  useSessionStore().keepUser(buyer())
}
/** A server that takes its time: the result ends the wait. */
function slow(name: string) {
  // Taken when slow is called: a handler put into server afterwards answers new requests but not
  // those that wait here. A test that wants a slow failure must therefore set the failing handler
  // first.
  const answer = server[name]
  const waiting: (() => void)[] = []
  // Requests queue up, and each call of the returned function answers the oldest one. The entry
  // stays slow, so a second request needs a second call.
  server[name] = (data) => new Promise((resolve) => waiting.push(() => resolve(answer?.(data))))
  return async () => {
    waiting.shift()?.()
    await settle()
  }
}

describe('the price', () => {
  test('comes with the buyer from the cart, for the same lines and address only', async () => {
    handOverCartCheckout({ cartItemIds: ['1', '2'], address: addressOf('A'), preview: readPreview(priced(90)) })
    const { result, emit } = await openConfirmation()
    expect([result.payAmount.value, result.canSubmit.value, named('preview')]).toEqual([90, true, []])
    emit('hide')
    emit('show')
    handOverCartCheckout({ cartItemIds: ['1', '2'], address: addressOf('B'), preview: readPreview(priced(90)) })
    const other = await openConfirmation()
    expect([named('preview').length, other.result.payAmount.value]).toEqual([1, 100])
  })

  test.each([
    ['as it was', '杭州市', 90],
    ['changed on another phone', '上海市', 100],
  ])('stands there while the address book is asked, and then for the address %s', async (_, city, amount) => {
    useUserStore().setCurrentAddress(addressOf('A'))
    handOverCartCheckout({ cartItemIds: ['1', '2'], address: addressOf('A'), preview: readPreview(priced(90)) })
    server.list = () => [addressOf('A', city)]
    const answerList = slow('list')
    const { result } = await openConfirmation()
    expect([result.payAmount.value, result.canSubmit.value]).toEqual([90, false])
    await answerList()
    expect([result.payAmount.value, result.canSubmit.value]).toEqual([amount, true])
  })

  // The first answer released is the one for A, at 100. It must not appear, not even for a moment,
  // as the address is B by then: the amount stays 0 and the button locked until the 200 for B
  // arrives. The order then carries B and 200 together.
  test('is asked for again when the address was changed while the first one was on its way', async () => {
    const answerPreview = slow('preview')
    const { result, emit } = await openConfirmation()
    emit('hide')
    storage.setItem(ORDER_CONFIRM_ADDRESS_KEY, addressOf('B', '上海市'))
    emit('show')
    await answerPreview()
    expect([result.payAmount.value, result.canSubmit.value]).toEqual([0, false])
    await answerPreview()
    expect([result.payAmount.value, result.canSubmit.value]).toEqual([200, true])
    await result.handleSubmit()
    expect(named('submitOrder')).toMatchObject([{ addressId: 'B', expectedAmount: 200 }])
  })

  test.each([
    ['edited', [addressOf('A', '乌鲁木齐市')], 'A'],
    ['deleted', [addressOf('B', '上海市')], 'B'],
  ])('follows an address that was %s in the address book', async (_, list, addressId) => {
    const { result, emit } = await openConfirmation()
    emit('hide')
    useUserStore().setAddressList(list)
    useUserStore().setDefaultAddressData(list[0] ?? null)
    emit('show')
    await settle()
    expect(result.currentAddress.value).toEqual(list[0])
    expect(named('preview').map((data) => data.addressId)).toEqual(['A', addressId])
    emit('hide')
    emit('show')
    expect(named('preview')).toHaveLength(2)
  })

  test('that is refused keeps the page, its reason and another try; goods in an address may be encoded twice', async () => {
    const mended = { ...server }
    server.preview = () => new Error('店铺已打烊')
    const { result } = await openConfirmation({ cartItemIds: '2%2C1' })
    await vi.advanceTimersByTimeAsync(5000)
    expect([said, opened, result.priceFailure.value]).toEqual([[], [], new Error('店铺已打烊')])
    server = mended
    await result.loadCheckout()
    expect([result.payAmount.value, named('preview')[1]]).toMatchObject([100, { cartItemIds: ['2', '1'] }])
  })

  // Both cases leave currentAddress null, so only the text tells them apart: a failed request must
  // not be taken for an empty address book.
  test('asks for an address only once the server has said that there is none', async () => {
    server.list = () => Promise.reject({ errMsg: 'request:fail' })
    const { result } = await openConfirmation()
    expect([result.currentAddress.value, result.missingAddress.value]).toEqual([null, '地址加载失败'])
    Object.assign(server, { list: () => [], default: () => null })
    await result.loadCheckout()
    expect([result.currentAddress.value, result.missingAddress.value]).toEqual([null, '选择您的收货物地址'])
  })

  // The first page accounts for one dialog and one step back. The counts still being 1 after the
  // second shows that a closed page neither speaks nor navigates, which would move whatever page
  // the buyer is on by then.
  test('for goods that cannot be had leads back, unless the buyer has left already', async () => {
    server.preview = () => priced(1, { available: false, fulfillmentMessage: '该地区暂不支持配送' })
    await openConfirmation()
    expect([said, opened]).toEqual([['无法结算: 该地区暂不支持配送'], ['back']])
    const answerPreview = slow('preview')
    const { close } = await openConfirmation()
    close()
    await answerPreview()
    await vi.advanceTimersByTimeAsync(1000)
    expect([said.length, opened.length]).toEqual([1, 1])
  })

  test.each([
    ['checkoutMode', 'repurchase', '结算信息已失效，请重新操作'],
    ['cartItemIds', ' ,', '未找到已选商品，请重新结算'],
  ])('needs goods: %s "%s" leads back', async (key, value, text) => {
    const { result } = await openConfirmation({ [key]: value })
    expect(result.hasGoods.value).toBe(false)
    await vi.advanceTimersByTimeAsync(800)
    expect([said, opened, named('preview')]).toEqual([[text], ['back'], []])
  })
})

test.each([
  ['at once', 'kept', 'B', 'A', 'B'],
  ['when he orders the same goods later', 'new', 'B', '', 'B'],
  ['but for an address that he has changed since', 'new', 'B', 'A', 'A'],
  ['but for an address that he has changed in another tab', 'new', 'B', 'A', 'A'],
  ['but for an address that he had not picked for them', 'new', '', 'B', 'B'],
])('an ended login takes no choice from an order: the same buyer finds them %s', async (...row) => {
  const [end, checkoutId, picked, chosenSince, addressId] = row
  const query = { checkoutMode: 'repurchase', checkoutId: 'kept' }
  const items = [{ skuId: '11', quantity: 2 }]
  logIn()
  server.preview = () => priced(100, { couponSelectionMode: 3 })
  // Handing over again under another id stands for starting a new checkout with the same goods;
  // the price handed over is for A each time.
  const handOver = (checkoutId: string) =>
    handOverRepurchaseCheckout(items, { checkoutId, address: addressOf('A'), preview: readPreview(priced(100)) })
  handOver('kept')
  const before = await openConfirmation(query)
  if (picked) storage.setItem(ORDER_CONFIRM_ADDRESS_KEY, addressOf(picked, '上海市'))
  before.emit('show')
  await settle()
  remark(before.result, { target: { value: '早上送' } })
  // Submitting looks at the address book first, so the login ends there and no order is sent. The
  // single submitOrder expected at the end is the one after the new login.
  server.list = () => new AuthRequiredError('server-expired')
  await before.result.handleSubmit()
  await settle()
  clearSession('server-expired')
  before.close()
  logIn()
  server.list = () => [addressOf('A'), addressOf('B', '上海市')]
  if (chosenSince) {
    useUserStore().setCurrentAddress(addressOf(chosenSince))
    // In another tab nothing calls this function, and the later choice has to win all the same.
    if (!end.endsWith('another tab')) outdateInterruptedAddresses()
  }
  if (checkoutId !== 'kept') handOver(checkoutId)
  const { result } = await openConfirmation({ ...query, checkoutId })
  await result.handleSubmit()
  expect(named('submitOrder')).toMatchObject([{ items, addressId, remark: '麦田：早上送', couponSelectionMode: 3 }])
})

describe('a coupon', () => {
  const coupons = { couponOptions: [{ id: 'k', couponId: 't', userCouponId: 'k', available: 1 }] }
  // Runs after the outer set-up and replaces its preview, so in this group the amount depends on
  // the coupon and not on the address: 80 with one, 100 without. Mode 3 is echoed, so a choice of
  // no coupon can be followed through the answers.
  beforeEach(() => {
    server.preview = ({ userCouponId, couponSelectionMode }) =>
      userCouponId
        ? priced(80, { ...coupons, couponSelectionMode: 2, userCouponId: 'k', mutexConfirmationRequired: 1 })
        : priced(100, { ...coupons, couponSelectionMode: couponSelectionMode === 3 ? 3 : 1 })
  })

  // Declining the dialog keeps 100 and leaves the sheet open for another choice. Agreeing gives
  // 80, closes the sheet and sends the coupon, its mode and the amount with the order.
  test('counts once the server has priced it and the buyer has agreed to leave the group', async () => {
    const { result } = await openConfirmation()
    const choose = async () => {
      result.handleSelectCoupon()
      result.handleCouponSelect('k')
      await result.handleConfirmCoupon()
    }
    confirms = false
    await choose()
    expect([result.payAmount.value, result.showCouponPopup.value, said.length]).toEqual([100, true, 1])
    confirms = true
    await choose()
    expect([result.payAmount.value, result.showCouponPopup.value]).toEqual([80, false])
    await result.handleSubmit()
    expect(named('submitOrder')).toMatchObject([{ couponSelectionMode: 2, userCouponId: 'k', expectedAmount: 80 }])
  })

  test.each([
    ['', 'unanswered', { couponSelectionMode: 3 }, []],
    ['k', 'unanswered', { couponSelectionMode: 2, userCouponId: 'k' }, []],
    ['k', 'refused', { couponSelectionMode: 3 }, ['优惠券已改为“未使用”，可重新选择']],
  ])('choice "%s" outlives a price that is %s, unless it may be the reason', async (id, outcome, asked, told) => {
    const { result, emit } = await openConfirmation()
    const mended = { ...server }
    result.handleSelectCoupon()
    if (id) result.handleCouponSelect(id)
    await result.handleConfirmCoupon()
    said = []
    server.preview = () => (outcome === 'refused' ? new Error('优惠券已失效') : Promise.reject(new Error('')))
    // Another address makes the page need a new price; that request is the one that fails.
    storage.setItem(ORDER_CONFIRM_ADDRESS_KEY, addressOf('B', '上海市'))
    emit('show')
    await settle()
    server = mended
    await result.loadCheckout()
    const wanted = Object.assign({ source: 1, cartItemIds: ['2', '1'], addressId: 'B' }, asked)
    expect([named('preview').pop(), said]).toEqual([wanted, told])
  })

  // The price for a coupon is only a trial: an unavailable answer is told, but it must not mark
  // the order itself as unavailable or lock its button.
  test('that would make the goods unavailable leaves the order as it is', async () => {
    const { result } = await openConfirmation()
    server.preview = () => priced(80, { available: false, fulfillmentMessage: '该券不可用' })
    result.handleSelectCoupon()
    result.handleCouponSelect('k')
    await result.handleConfirmCoupon()
    expect([said, result.isUnavailable.value, result.canSubmit.value]).toEqual([['无法结算: 该券不可用'], false, true])
  })

  test.each(['priced', 'refused'])('that is %s after the buyer has left asks and says nothing', async (outcome) => {
    const { result, close } = await openConfirmation()
    // This has to come before slow, which wraps the handler it finds.
    if (outcome === 'refused') server.preview = () => Promise.reject(new Error(''))
    const answerPreview = slow('preview')
    result.handleSelectCoupon()
    result.handleCouponSelect('k')
    const choosing = result.handleConfirmCoupon()
    await settle()
    close()
    await answerPreview()
    await choosing
    expect(said).toEqual([])
  })

  // While the trial runs the button is locked. Closing the sheet gives the trial up and frees the
  // button at once, so the 80 that arrives later must be ignored and the price stays at 100.
  test('that hangs while it is tried out neither holds up the order nor changes its price once the sheet is closed', async () => {
    const { result } = await openConfirmation()
    server.preview = () => priced(80)
    const answerPreview = slow('preview')
    result.handleSelectCoupon()
    result.handleCouponSelect('k')
    const choosing = result.handleConfirmCoupon()
    await settle()
    expect(result.canSubmit.value).toBe(false)
    result.handleCloseCouponPopup()
    expect([result.canSubmit.value, result.canSelectCoupon.value]).toEqual([true, true])
    await answerPreview()
    await choosing
    expect([result.payAmount.value, result.canSubmit.value]).toEqual([100, true])
  })

  test('that cannot be priced while the price itself is under way leaves a button that works', async () => {
    const { result, emit } = await openConfirmation()
    const answerPreview = slow('preview')
    storage.setItem(ORDER_CONFIRM_ADDRESS_KEY, addressOf('B', '上海市'))
    emit('show')
    await settle()
    // The request already waiting would still answer 100, from the handler that slow took. The 200
    // expected below can only come from this one, so it proves that the page asked again after the
    // trial had failed.
    server.preview = ({ couponSelectionMode }) =>
      couponSelectionMode === 3 ? Promise.reject(new Error('')) : priced(200)
    result.handleSelectCoupon()
    await result.handleConfirmCoupon()
    await answerPreview()
    expect([said, result.payAmount.value, result.canSubmit.value]).toEqual([['网络连接失败，请检查网络'], 200, true])
  })
})

describe('the order', () => {
  test('is made once, for the amount on the button, and leads to the cashier', async () => {
    const cart = useCartStore()
    const line = (id: string) => ({ id, skuId: id, quantity: 1, checked: true, available: true })
    const groups = [{ supplierId: '5', items: ['1', '2', '3'].map(line) }]
    cart.setCartList({ groups } as never, cart.startRequest())
    const before = getOrderDataGeneration()
    const { result } = await openConfirmation()
    remark(result, { detail: { value: ' 上午送 ' } })
    await Promise.all([result.handleSubmit(), result.handleSubmit()])
    await result.handleSubmit()
    await vi.advanceTimersByTimeAsync(500)
    expect(named('submitOrder')).toEqual([
      {
        source: 1,
        cartItemIds: ['2', '1'],
        addressId: 'A',
        couponSelectionMode: 1,
        expectedAmount: 100,
        promotionQuoteToken: 'for 100',
        remark: '麦田：上午送',
        requestId: expect.stringMatching(/^submit_order_/),
      },
    ])
    expect(opened).toEqual([`/pages/payment/index?orderId=77&paymentTarget=ORDER&checkoutId=c${checkouts}`])
    expect([cart.itemCount, getOrderDataGeneration() - before, said]).toEqual([1, 1, ['下单成功']])
  })

  // Both shops have supplier 5 and differ in shopId, so remarks kept by supplier alone would
  // overwrite each other.
  test('carries a remark for each shop, also for two of one supplier', async () => {
    const shops = ['麦田', '麦田二店'].map((shopName, i) => ({
      supplierId: '5',
      shopId: String(i),
      shopName,
      items: [],
    }))
    server.preview = () => priced(100, { groups: shops })
    const { result } = await openConfirmation()
    for (const group of result.orderGroups.value) {
      result.handleGroupRemarkInput(group, { detail: { value: `给${group.shopName}` } })
    }
    await result.handleSubmit()
    expect(named('submitOrder')).toMatchObject([{ remark: '麦田：给麦田；麦田二店：给麦田二店' }])
  })

  test('made while another page lay over this one goes on when the buyer returns', async () => {
    const { result, emit } = await openConfirmation()
    let restore = () => {}
    // Covers the page just as the order is completed: a page list that ends in something else
    // means that this one is not on top, and the redirect has to wait. Two show events must still
    // open the cashier only once.
    server.getOrderSaga = () => {
      restore = replaceHost({ pages: { pages: () => [{}] as never } })
      return { sagaStatus: 'COMPLETED' }
    }
    await result.handleSubmit()
    await vi.advanceTimersByTimeAsync(500)
    expect(opened).toEqual([])
    restore()
    emit('show')
    emit('show')
    expect([opened.length, result.isDone.value]).toEqual([1, true])
  })

  test('is not made while the buyer is on the way to another address', async () => {
    const { result, emit } = await openConfirmation()
    // Not awaited, so that the first tap on submit falls into the navigation itself. The second
    // comes when the other page is on top, and neither may send an order. After show the same tap
    // works again.
    const choosing = result.handleSelectAddress()
    const restore = replaceHost({ pages: { pages: () => [{}] as never } })
    await Promise.all([choosing, result.handleSubmit()])
    await result.handleSubmit()
    expect(named('submitOrder')).toEqual([])
    restore()
    emit('show')
    await result.handleSubmit()
    expect(named('submitOrder')).toHaveLength(1)
  })

  // A null needPayment counts as nothing to pay. The list is opened with its status left in
  // storage, where it can pick the tab.
  test('that needs no payment leads to the orders', async () => {
    server.submitOrder = () => ({ orderId: '77', needPayment: null })
    const { result } = await openConfirmation()
    await result.handleSubmit()
    await vi.advanceTimersByTimeAsync(500)
    expect([opened, storage.content.get('order_list_status')]).toEqual([['/pages/order/list'], 'PENDING_SHIPMENT'])
  })

  // The first try is lost and the second fails with a reason, and both carry the same requestId,
  // so the server can recognise a repeat. A changed remark makes a different order, which must not
  // go out under the old id.
  test('keeps its request through failures, and gets a new one with a new remark', async () => {
    confirms = false
    const { result } = await openConfirmation()
    server.submitOrder = () => Promise.reject(new Error('timeout'))
    await result.handleSubmit()
    server.submitOrder = () => ({ orderId: '77' })
    server.getOrderSaga = () => ({ sagaStatus: 'FAILED', failureMessage: '库存不足' })
    await result.handleSubmit()
    remark(result, { target: { value: 'x' } })
    await settle()
    await result.handleSubmit()
    const [first, second, third] = named('submitOrder').map((data) => data.requestId)
    expect([first === second, second === third, said[1], opened]).toEqual([true, false, '库存不足', []])
  })

  test('whose answer never comes is told of soon, and sent again as the same one', async () => {
    confirms = false
    const { result } = await openConfirmation()
    for (const name of ['submitOrder', 'getOrderSaga']) {
      const mended = server[name]
      // Only a limit on the caller's side can end this wait. In both rounds 15 seconds must be
      // enough for one message and an unlocked button; splice empties said so that each round
      // counts its own.
      server[name] = () => new Promise(() => {})
      void result.handleSubmit()
      await vi.advanceTimersByTimeAsync(15_000)
      expect([said.splice(0).length, result.isSubmitting.value, opened]).toEqual([1, false, []])
      if (mended) server[name] = mended
    }
    await result.handleSubmit()
    expect([named('submitOrder').length, new Set(named('submitOrder').map(({ requestId }) => requestId)).size]).toEqual(
      [3, 1],
    )
  })

  // An answer without orderId is no proof of failure, so the buyer is sent to look at his orders
  // and not invited to try again.
  test('whose number the server leaves out may exist all the same', async () => {
    const { result } = await openConfirmation()
    server.submitOrder = () => ({})
    await result.handleSubmit()
    expect([said, opened]).toEqual([['订单可能已提交: 订单创建结果异常，请稍后重试'], ['/pages/order/list']])
  })

  // The question put before an order that may be a second one. Confirming leads to the list of
  // orders, declining sends the new order.
  const perhaps = '订单可能已提交: 上次提交没有收到结果。请先查看订单，以免重复下单。'

  test.each<[what: string, spoil: () => void, question: string]>([
    ['its answer was lost', () => (server.submitOrder = () => Promise.reject(new Error('timeout'))), perhaps],
    ['nobody tells whether it is made', () => (server.getOrderSaga = () => new Error('系统繁忙')), perhaps],
    ['the server refused it without a reason of its own', () => (server.submitOrder = () => new Error('')), perhaps],
    ['the reason was told', () => (server.submitOrder = () => ({ failureMessage: '库存不足' })), ''],
    ['it was refused', () => (server.submitOrder = () => new Error('已达限购数量')), ''],
  ])('that is changed after %s may be a second one, so the buyer decides', async (_, spoil, question) => {
    const mended = { ...server }
    confirms = false
    const { result } = await openConfirmation()
    spoil()
    await result.handleSubmit()
    server = mended
    await settle()
    said = []
    confirms = true
    // Changes the order, so the next submit is not just a repeat under the same requestId.
    remark(result, { target: { value: 'x' } })
    await result.handleSubmit()
    expect([said[0], named('submitOrder').length]).toEqual(question ? [question, 1] : ['下单成功', 2])
    if (!question) return
    expect(opened).toEqual(['/pages/order/list'])
    // Declining the question is the buyer's decision to order anyway, and so the second request
    // goes out.
    confirms = false
    await result.handleSubmit()
    expect(named('submitOrder')).toHaveLength(2)
  })

  test.each([
    ['refuses it', () => new Error('已达限购数量')],
    ['refuses to make it', () => ({ failureMessage: '已达限购数量' })],
    ['says that the login has ended', () => new AuthRequiredError('server-expired')],
  ])('without an answer stays unknown when the server %s the next time', async (_, second) => {
    const mended = { ...server }
    const { result, close } = await openConfirmation()
    confirms = false
    server.submitOrder = () => Promise.reject(new Error('timeout'))
    await result.handleSubmit()
    server.submitOrder = second
    await result.handleSubmit()
    await settle()
    close()
    clearSession('logout')
    logIn()
    server = mended
    said = []
    await (await openConfirmation()).result.handleSubmit()
    expect(said[0]).toBe(perhaps)
  })

  test.each([
    ['a minute', 60_000, 0, perhaps],
    ['a minute in which the phone corrected its clock', 60_000, 10_800_000, perhaps],
    ['half an hour', 1_800_000, 0, '下单成功'],
  ])('without an answer is asked about after %s: %d ms, %d ms ahead', async (_, ms, ahead, answer) => {
    const mended = { ...server }
    server.submitOrder = () => Promise.reject(new Error('timeout'))
    const { result, close } = await openConfirmation()
    await result.handleSubmit()
    close()
    await vi.advanceTimersByTimeAsync(ms)
    // Moves the date without running timers. Three hours are far more than the half hour after
    // which the doubt is dropped, so the age must not be taken from the difference of two dates
    // alone.
    vi.setSystemTime(Date.now() + ahead)
    server = mended
    said = []
    await (await openConfirmation()).result.handleSubmit()
    expect(said[0]).toBe(answer)
  })

  // The late answer belongs to the buyer who has gone, so the new one hears nothing and isn't
  // moved to another page. The submission still under way must not lock the page for him either:
  // his own order goes through.
  test('that is answered when another buyer has logged in is told to nobody, and stops no order of his', async () => {
    const answer = slow('submitOrder')
    const { result } = await openConfirmation()
    void result.handleSubmit()
    await settle()
    clearSession('logout')
    buyers++
    logIn()
    await answer()
    await vi.advanceTimersByTimeAsync(1000)
    expect([said, opened]).toEqual([[], []])
    const own = (await openConfirmation()).result.handleSubmit()
    await settle()
    await answer()
    await own
    expect(said).toEqual(['下单成功'])
  })

  // The look at the address book before sending finds another city, so the price is renewed to 300
  // and the tap is used up: the buyer has not agreed to that amount yet. If the look itself is
  // refused, the order goes out with what the page knows.
  test('waits for another tap when its address was edited elsewhere; a failed look holds nothing up', async () => {
    const { result } = await openConfirmation()
    server.list = () => [addressOf('A', '乌鲁木齐市')]
    server.preview = () => priced(300)
    await result.handleSubmit()
    await settle()
    expect([result.currentAddress.value?.city, result.payAmount.value]).toEqual(['乌鲁木齐市', 300])
    expect(named('submitOrder')).toEqual([])
    server.list = () => new Error('操作太频繁')
    await result.handleSubmit()
    expect(named('submitOrder')).toMatchObject([{ expectedAmount: 300 }])
  })

  test.each([
    ['the same', '杭州市', '下单成功'],
    ['edited elsewhere', '乌鲁木齐市', perhaps],
  ])('whose answer was lost meets a reload, and its address is %s', async (_, city, answer) => {
    // Both openings use the same checkout id, as a reload does, and the city in it keeps the two
    // rows apart. With the address unchanged the order is repeated without a question; with an
    // edited one it is a different order and the question comes.
    const query = { cartItemIds: '1', checkoutId: 'reloaded' + city }
    server.submitOrder = () => Promise.reject(new Error('timeout'))
    const { result, close } = await openConfirmation(query)
    await result.handleSubmit()
    close()
    useUserStore().forgetBuyer()
    server.list = () => [addressOf('A', city)]
    server.submitOrder = () => ({ orderId: '77' })
    said = []
    await (await openConfirmation(query)).result.handleSubmit()
    expect(said).toEqual([answer])
  })

  // While the first order is unanswered the second page can only say that it may exist. Once the
  // answer is in, the same tap says that it does. Either way no second request is sent.
  test('left behind on its way is known to the next one with the same goods', async () => {
    const answer = slow('submitOrder')
    const left = await openConfirmation()
    void left.result.handleSubmit()
    await settle()
    left.close()
    const { result } = await openConfirmation()
    await result.handleSubmit()
    await answer()
    await result.handleSubmit()
    expect([said, named('submitOrder').length]).toEqual([
      [perhaps, '下单成功', '订单已提交: 这些商品刚刚已经下单。请先查看订单，以免重复下单。'],
      1,
    ])
  })

  const made = '订单已提交: 这些商品刚刚已经下单。请先查看订单，以免重复下单。'
  test.each([
    [true, 'PENDING_PAY', made],
    [true, 'CANCELLED', '下单成功'],
    [true, 'PENDING_SHIPMENT', '下单成功'],
    [false, '', '下单成功'],
  ])('whose buyer left the app at once (%s) and saw it %s', async (hasLeft, orderStatus, answer) => {
    const { result, close } = await openConfirmation()
    await result.handleSubmit()
    await vi.advanceTimersByTimeAsync(600)
    if (hasLeft) hideApp()
    await vi.advanceTimersByTimeAsync(2000)
    if (hasLeft) showApp()
    close()
    forgetEndedOrders([readOrder({ orderId: '77', orderStatus })])
    said = []
    await (await openConfirmation()).result.handleSubmit()
    expect(said[0]).toBe(answer)
  })

  // Nothing is tapped on the second page. Empty groups would normally mean that there is nothing
  // to order, but after a lost answer the likely reason is that the order was made, so the page
  // leads to the orders.
  test('is where the way leads when its goods have left the cart', async () => {
    server.submitOrder = () => Promise.reject(new Error('timeout'))
    confirms = false
    const left = await openConfirmation()
    await left.result.handleSubmit()
    left.close()
    said = []
    confirms = true
    server.preview = () => priced(0, { groups: [] })
    await openConfirmation()
    expect([said, opened, named('groupList').length]).toEqual([[perhaps], ['/pages/order/list'], 2])
  })

  const newPrice = '价格已变动，请重新确认'
  test.each([
    ['at once', 'submitOrder', { failureMessage: newPrice }],
    ['with an error code', 'submitOrder', new Error(newPrice)],
    ['while it is made', 'getOrderSaga', { failureMessage: newPrice }],
  ])('refused %s for its price shows the new one, which the buyer may confirm', async (_, name, refusal) => {
    const { result } = await openConfirmation()
    const accept = server[name]
    // Refuses until the latest order carries 120. The request is recorded before its handler runs,
    // so submitOrder already sees its own amount here, and getOrderSaga sees that of the order it
    // is asked about.
    server[name] = () => (named('submitOrder').pop()?.expectedAmount === 120 ? accept?.({}) : refusal)
    server.preview = () => priced(120)
    await result.handleSubmit()
    await settle()
    expect([said, result.payAmount.value]).toEqual([[`提交订单失败: ${newPrice}`], 120])
    await result.handleSubmit()
    expect(result.isRedirectingToPayment.value).toBe(true)
  })

  // The first question is asked at once and the others a second apart, so the thirtieth falls at
  // 29 seconds. After that the outcome counts as unknown and the button is free. In the second
  // half the page is closed during the wait: the order data is still marked as changed, but no
  // page opens.
  test('is waited for 30 times, and counts although the buyer has left', async () => {
    server.getOrderSaga = () => ({ sagaStatus: 'PROCESSING' })
    confirms = false
    const { result, close } = await openConfirmation()
    void result.handleSubmit()
    await vi.advanceTimersByTimeAsync(29_000)
    expect([named('getOrderSaga').length, result.isSubmitting.value]).toEqual([30, false])
    expect(said).toEqual(['订单可能已提交: 订单仍在处理中，请稍后在订单列表查看'])

    const before = getOrderDataGeneration()
    void result.handleSubmit()
    await settle()
    close()
    server.getOrderSaga = () => ({ sagaStatus: 'COMPLETED' })
    await vi.advanceTimersByTimeAsync(5000)
    expect([opened, getOrderDataGeneration() - before]).toEqual([[], 1])
  })
})
