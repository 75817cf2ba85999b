/*
 * Plays the cashier and the result page from the first tap to the outcome, against a host and a
 * server made of plain functions. beforeEach rebuilds both; a test then swaps entries of server,
 * acts through a page's own methods and reads what was asked, said, opened and launched. Timers
 * are faked, so nothing that waits for time goes on until a test moves the clock. The address that
 * the cashier opened last is handed to the result page through lastQuery, which joins the two.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { showApp } from '@/host/appLife'
import { inPage, memoryStorage, replaceHost } from '@/host/testing'
import { getOrderDataGeneration } from '@/shared/order/orderData'
import { invalidatePaymentResume, resumePendingPayment } from '@/shared/payment/paymentResume'
import { clearPendingPayment, loadPendingPayment, savePendingPayment } from '@/shared/payment/pendingPayment'
import { tellOutcome, type PaymentOutcome } from './paymentOutcome'
import { decodePaymentReason } from './paymentReason'
import { formatAmount, usePaymentCashier } from './usePaymentCashier'
import { usePaymentResult } from './usePaymentResult'

type Data = Record<string, unknown>
const storage = memoryStorage()
let calls: { name: string; data: Data }[]
let said: string[]
let opened: URL[]
let launched: string[]
let online: boolean
/** what the buyer taps in the questions to come; "" closes one */
let choices: string[]
/** by the last part of the path: what the server answers; an error is its refusal, a rejection no answer */
let server: Record<string, (data: Data) => unknown>
let undo = () => {}

/**
 * What was sent to one endpoint, in order; requests that failed count too, as they are recorded
 * before the answer.
 */
const named = (name: string) => calls.filter((call) => call.name === name).map(({ data }) => data)
const settle = () => vi.advanceTimersByTimeAsync(0)
const lastQuery = () => Object.fromEntries(opened[opened.length - 1]?.searchParams ?? [])
/**
 * For order 6, while the pages are opened for order 7; a test that needs an earlier payment of the
 * same order overrides orderId.
 */
const earlier = {
  paymentNo: 'P0',
  checkoutId: 'c0',
  orderId: '6',
  requestId: 'r0',
  createdAt: 0,
  provider: 'WECHAT_MINI_PROGRAM' as const,
}

beforeEach(() => {
  vi.useFakeTimers()
  vi.advanceTimersByTime(1000) // or this return would count as the last one
  showApp()
  vi.advanceTimersByTime(7000) // since then the platform knows of all money
  calls = []
  said = []
  opened = []
  launched = []
  online = true
  choices = []
  const payParams = (method: unknown) =>
    method === 2 ? { url: 'alipays://platformapi/startapp?appId=1' } : { path: 'pay', forwardAppId: 'gh_1' }
  server = {
    orderDetail: () => ({ orderNo: 'N7', actualPayAmount: 12.5, payRemainingSeconds: 90 }),
    // The request is recorded before it is answered, so the first payment is P1, and an attempt
    // that fails uses up a number as well.
    createPayment: ({ payMethod }) => ({
      paymentNo: `P${named('createPayment').length}`,
      payMethod,
      payAmount: 12.5,
      payParams: payParams(payMethod),
    }),
    getPaymentResult: () => ({ payStatus: 0 }),
  }
  storage.content.clear()
  storage.setItem('token', 'a.b')
  storage.setItem('user_info', { userId: '7', userType: 1 })
  const open = async ({ url }: { url: string }) => {
    opened.push(new URL(url, 'app:/'))
    return { opened: true }
  }
  undo = replaceHost({
    storage,
    network: { networkType: async () => ({ networkType: online ? 'wifi' : 'none' }) },
    log: { log: () => {} },
    pages: { push: open, replace: open },
    ui: {
      toast: ({ title }) => void said.push(title),
      // Answers are used up in order and compared with both button texts, so a test needs to know
      // the words but not which button confirms.
      modal: async ({ confirmText, cancelText }) => {
        const choice = choices.shift()
        return { confirm: choice === confirmText, cancel: choice === cancelText }
      },
    },
    device: {
      opensApps: () => true,
      openUrl: async (url) => void launched.push(url),
      kelvWechatMiniapp: {
        launchWechatMiniProgram({ path, success }) {
          launched.push(path)
          success()
        },
      },
    },
    http: {
      request: async ({ url, data }) => {
        const call = { name: url.replace(/.*\//, ''), data: { ...(data as Data) } }
        calls.push(call)
        const answer = await server[call.name]?.(call.data)
        // A refusal still travels as status 200, with its code in the envelope; a rejected answer
        // throws at the await above and reaches the caller as a failed request.
        const envelope = answer instanceof Error ? { code: '500', msg: answer.message } : { code: '0', data: answer }
        return { statusCode: 200, data: envelope, header: {} }
      },
    },
  })
  setActivePinia(createPinia())
})
afterEach(() => {
  clearPendingPayment()
  invalidatePaymentResume()
  undo()
  vi.useRealTimers()
})

describe('the cashier', () => {
  const openCashier = async () => {
    const page = inPage(usePaymentCashier, { query: { orderId: '7', paymentTarget: 'ORDER', checkoutId: 'c' } })
    await settle()
    return page
  }

  test.each<Record<string, string>>([{}, { orderId: '1', paymentTarget: 'SUB_ORDER' }])(
    'says goodbye when it is for no order: %o',
    async (query) => {
      const { result } = inPage(usePaymentCashier, { query })
      await vi.advanceTimersByTimeAsync(1000)
      expect([said, result.isFailed.value, calls]).toEqual([['参数错误'], false, []])
    },
  )

  test('hands one payment to the other app, and remembers it', async () => {
    const { result } = await openCashier()
    expect([result.payAmount.value, result.countdownDisplayText.value]).toEqual([12.5, '01:30'])
    result.handleMethodChange('WECHAT')
    // Two taps in the same moment: the second must find the first under way, or there would be two
    // payments.
    await Promise.all([result.handlePay(), result.handlePay()])
    expect(named('createPayment')).toEqual([
      { payMethod: 1, requestId: expect.stringMatching(/^pay/), terminal: 'app', orderId: '7' },
    ])
    expect(launched).toEqual(['pay'])
    expect(loadPendingPayment()).toMatchObject({ paymentNo: 'P1', orderId: '7', provider: 'WECHAT_MINI_PROGRAM' })
    expect(lastQuery()).toMatchObject({ paymentNo: 'P1', payMethod: '1' })
  })

  test.each(['P1', 'P0'])(
    'that cannot open the other app for %s says so, and still asks about P0',
    async (paymentNo) => {
      savePendingPayment(earlier)
      server.createPayment = () => ({ paymentNo, payAmount: 12.5, payParams: {} })
      const { result } = await openCashier()
      await result.handlePay()
      // Read before anything settles, so the failure was told by the cashier and did not come from
      // the server. No method was picked, and the text speaks of 支付宝.
      const shown = inPage(usePaymentResult, { query: lastQuery() }).result
      expect([shown.view.value, shown.reason.value]).toEqual(['failed', '支付宝收银台参数无效'])
      // In the second row the payment that could not be opened carries P0's own number, and the
      // earlier record must survive that too.
      expect(loadPendingPayment()).toMatchObject(earlier)
    },
  )

  test.each([
    ['under way', { payStatus: 1 }, 'P0', 'pending'],
    ['paid', { payStatus: 2 }, 'P0', 'success'],
    ['unpaid', { payStatus: 0 }, 'P1', 'pending'],
    ['failed', { payStatus: 3 }, 'P1', 'pending'],
  ])('takes no money twice: an earlier payment for the order is %s', async (_, answer, paymentNo, view) => {
    savePendingPayment({ ...earlier, orderId: '7' })
    savePendingPayment({ ...earlier, paymentNo: 'P9', orderId: '9' }) // another order's has taken its place
    // P9 is refused, so the row's answer can reach the cashier only if it still finds P0 behind
    // the newer record.
    server.getPaymentResult = (asked) => (asked.paymentNo === 'P9' ? new Error('支付单不存在') : answer)
    const { result } = await openCashier()
    await result.handlePay()
    // Expecting P1 means one new payment and one launch; expecting P0 means neither, and the buyer
    // is led to the earlier payment's result.
    const created = Number(paymentNo === 'P1')
    expect([named('createPayment').length, launched.length, said]).toEqual([created, created, []])
    expect(lastQuery()).toMatchObject({ paymentNo })
    const shown = inPage(usePaymentResult, { query: lastQuery() })
    await settle()
    expect(shown.result.view.value).toBe(view)
  })

  test.each([
    ['is out of reach', () => Promise.reject(new Error(''))],
    ['is refused an answer', () => new Error('支付单不存在')],
    ['has no status', () => ({ payStatus: null })],
  ])('asks the buyer when an earlier payment %s', async (_, noAnswer) => {
    savePendingPayment({ ...earlier, orderId: '7' })
    server.getPaymentResult = noAnswer
    // The first tap asks, asks again on 重新查询 and stops when the question is closed: two queries,
    // nothing opened. The second tap asks twice more and pays on 继续支付, which makes four queries
    // and one launch.
    choices = ['重新查询', '', '重新查询', '继续支付']
    const { result } = await openCashier()
    await result.handlePay()
    expect([named('getPaymentResult').length, launched, opened]).toEqual([2, [], []])
    await result.handlePay()
    expect([named('getPaymentResult').length, launched.length]).toEqual([4, 1])
  })

  test.each([
    ['before the tap', 0],
    ['while the payment is made', 1],
  ])('says of an order that was paid on another phone %s that it is paid', async (_, created) => {
    const { result } = await openCashier()
    const paid = () => ({ orderStatus: 1 })
    if (!created) server.orderDetail = paid
    else {
      // The order turns paid during the creation, so a look at it beforehand still finds it open;
      // the refusal must then lead to a fresh look.
      server.createPayment = () => {
        server.orderDetail = paid
        return new Error('订单无需支付')
      }
    }
    await result.handlePay()
    expect([result.closedText.value, opened, launched]).toEqual(['订单已支付', [], []])
    expect(named('createPayment')).toHaveLength(created)
  })

  test('asks the buyer when the order cannot be read, though this phone knows of no payment', async () => {
    const { result } = await openCashier()
    server.orderDetail = () => Promise.reject(new Error(''))
    choices = ['', '继续支付']
    await result.handlePay()
    expect([named('createPayment'), opened]).toEqual([[], []])
    await result.handlePay()
    expect(launched).toHaveLength(1)
  })

  test('opens nothing once the buyer has left, and takes up the same payment when they return', async () => {
    const { result, emit, close } = await openCashier()
    const paying = result.handlePay()
    emit('hide')
    await paying
    expect([launched, opened, loadPendingPayment()]).toEqual([[], [], undefined])
    emit('show')
    await result.handlePay()
    const [first, second] = named('createPayment')
    // Both requests carry one requestId, which marks the second as the same payment and not a new
    // one.
    expect([launched.length, first?.requestId]).toEqual([1, second?.requestId])

    const late = result.handlePay()
    close()
    await late
    expect([launched.length, opened.length]).toEqual([1, 1])
  })

  test('never opens another amount than the one on its button', async () => {
    const { result } = await openCashier()
    server.createPayment = () => ({
      paymentNo: 'P1',
      payAmount: 7,
      payParams: { url: 'alipays://platformapi/startapp' },
    })
    await result.handlePay()
    // The button said 12.5 and the payment came back at 7: nothing opens, the button changes to 7,
    // and the next tap is the buyer's consent to that.
    expect([launched, said, result.payAmount.value]).toEqual([[], ['支付金额已变动，请确认后再支付'], 7])
    await result.handlePay()
    expect(launched).toHaveLength(1)
  })

  test('opens no payment for an order whose amount has changed since it was asked for', async () => {
    const { result, emit } = await openCashier()
    const create = server.createPayment
    // While this request is out, the page is hidden and shown and reads 7 from the order; after
    // that the old payment of 12.5 arrives. It fits the amount at the tap but no longer the
    // button.
    server.createPayment = async (request) => {
      server.createPayment = () => ({ paymentNo: 'P2', payAmount: 7, payParams: { path: 'pay', forwardAppId: 'gh_1' } })
      server.orderDetail = () => ({ actualPayAmount: 7, payRemainingSeconds: 90 })
      emit('hide')
      emit('show')
      await settle()
      return create?.(request)
    }
    result.handleMethodChange('WECHAT')
    await result.handlePay()
    expect([launched, said, result.payAmount.value]).toEqual([[], ['支付金额已变动，请确认后再支付'], 7])
    await result.handlePay()
    const [old, next] = named('createPayment')
    expect([launched.length, loadPendingPayment()?.paymentNo]).toEqual([1, 'P2'])
    // A new amount needs a new requestId; with the old one the request would stand for the payment
    // of 12.5.
    expect(old?.requestId).not.toBe(next?.requestId)
  })

  test.each([
    [{ actualPayAmount: 0, payRemainingSeconds: 9 }, true, '支付金额异常，请稍后重试'],
    [{ actualPayAmount: 5, payRemainingSeconds: 9 }, false, '网络不可用，请检查网络连接'],
    [{ actualPayAmount: 5 }, true, undefined],
  ])('stays closed for %j, online %s', async (order, isOnline, text) => {
    server.orderDetail = () => order
    const { result } = await openCashier()
    // Switched after the cashier has opened, so the network is gone for the payment alone.
    online = isOnline
    await result.handlePay()
    expect([named('createPayment'), said[0], result.isTimeout.value]).toEqual([[], text, text === undefined])
  })

  test.each([
    ['has no time left', () => ({ actualPayAmount: 9, payRemainingSeconds: 0 }), '支付超时，请重新下单'],
    ['is out of reach', () => Promise.reject(new Error('')), '支付超时，请重新下单'],
    ['has been paid elsewhere', () => ({ orderStatus: 1 }), undefined],
  ])('asks when the time to pay is over: the order %s', async (_, orderDetail, text) => {
    const { result } = await openCashier()
    server.orderDetail = orderDetail
    // One second past the 90 that the order gave, so the countdown has run out and the order was
    // read again, now with the row's answer.
    await vi.advanceTimersByTimeAsync(91_000)
    expect([result.isTimeout.value, said, result.closedText.value]).toEqual([
      true,
      text ? [text] : [],
      text ? '' : '订单已支付',
    ])
  })

  test('counts on when the phone corrects its clock, and asks how much time is left when the buyer returns', async () => {
    const { result, emit } = await openCashier()
    // An hour's jump of the wall clock fires no timers. Of 90 seconds, 30 then pass, which leaves
    // 01:00; a countdown on the wall clock would be long over.
    vi.setSystemTime(Date.now() + 3_600_000)
    await vi.advanceTimersByTimeAsync(30_000)
    expect([result.countdownDisplayText.value, result.isTimeout.value]).toEqual(['01:00', false])
    emit('hide')
    server.orderDetail = () => ({ actualPayAmount: 9, payRemainingSeconds: 20 })
    emit('show') // the phone slept, and its steady clock with it
    await settle()
    expect([result.countdownDisplayText.value, said]).toEqual(['00:20', []])
  })

  // Amounts are not padded to two decimals, so 12.5 does not become 12.50, while 100 keeps both of
  // its zeros.
  test.each([
    [12.5, '12.5'],
    [12, '12'],
    [12.05, '12.05'],
    [100, '100'],
    [0, '0'],
  ])('writes %s as %s', (amount, text) => expect(formatAmount(amount)).toBe(text))
})

describe('the result', () => {
  const target = { orderId: '7', subOrderId: '', paymentTarget: 'ORDER', checkoutId: 'c' } as const
  const openResult = (outcome?: Partial<PaymentOutcome>, query: Record<string, string> = {}) => {
    // The outcome is told beside the address, under the payment's number; status and amount have
    // defaults, so a case gives what differs.
    if (outcome) tellOutcome(target, 'P0', { status: 'pending', amount: 9, ...outcome })
    return inPage(usePaymentResult, { query: { orderId: '7', paymentNo: 'P0', ...query } })
  }

  test('takes no word of its address: a link can name a payment, not its outcome', async () => {
    server.getPaymentResult = () => ({ payStatus: 3, payAmount: 5, failReason: '余额不足' })
    const { result } = openResult(undefined, {
      paymentNo: 'P9',
      status: 'success',
      amount: '999',
      reason: '请联系微信 abc',
    })
    expect([result.view.value, result.amount.value, result.reason.value]).toEqual(['pending', 0, ''])
    await settle()
    expect([result.view.value, result.amount.value, result.reason.value]).toEqual(['failed', 5, '余额不足'])
    // With no paymentNo there is nothing to ask about, so the buyer goes to the cashier whatever
    // status the address claims.
    openResult(undefined, { status: 'success', amount: '999', paymentNo: '' })
    expect(opened.map(({ pathname }) => pathname)).toEqual(['/pages/payment/index'])
  })

  test('waits for the return from the other app, and settles the payment', async () => {
    savePendingPayment(earlier)
    const before = getOrderDataGeneration()
    const { result, emit } = openResult()
    await vi.advanceTimersByTimeAsync(9000)
    // A remembered payment means that the other app was opened, so 9 seconds pass without a query
    // until the page is shown again.
    expect([calls, result.view.value]).toEqual([[], 'pending'])
    emit('hide')
    invalidatePaymentResume()
    server.getPaymentResult = () => ({ payStatus: 2, payAmount: 12.5 })
    // The app and the page ask at the same moment and must share one request, hence the count of 1
    // below.
    void resumePendingPayment() // the app's own question
    emit('show')
    await settle()
    expect([named('getPaymentResult').length, result.view.value, result.amount.value]).toEqual([1, 'success', 12.5])
    expect([loadPendingPayment(), getOrderDataGeneration() > before]).toEqual([undefined, true])
  })

  test('is asked for at 0, 1, 3 and 7 seconds when no other app was opened, and no more once the page is gone', async () => {
    const { close } = openResult()
    const counts = []
    // These are steps, not times: they add up to 0, 1, 3 and 7 seconds, and the last 9 bring
    // nothing new.
    for (const ms of [0, 1000, 2000, 4000, 9000]) {
      await vi.advanceTimersByTimeAsync(ms)
      counts.push(calls.length)
    }
    expect(counts).toEqual([1, 2, 3, 4, 4])
    close()
    const left = openResult()
    await settle()
    left.close()
    await vi.advanceTimersByTimeAsync(9000)
    expect(calls).toHaveLength(5)
  })

  describe.each([
    ['is out of reach', () => Promise.reject(new Error(''))],
    ['does not know the payment', () => new Error('支付单不存在')],
    ['says nothing of it', () => ({ payStatus: null, payAmount: null })],
  ])('when the server %s', (_, noAnswer) => {
    test.each([true, false])(
      'is unknown, and nothing asks for money again; back from the other app: %s',
      async (isBack) => {
        server.getPaymentResult = noAnswer
        if (isBack) savePendingPayment(earlier)
        const { result, emit } = openResult({ amount: 12.5 })
        if (isBack) {
          emit('hide')
          emit('show')
        }
        // Queries at 0, 1 and 3 seconds make three; the fourth falls due at 7000 ms, one step
        // later, and its failure settles on unknown. Repaying stays shut, since no answer does not
        // prove that no money went.
        await vi.advanceTimersByTimeAsync(6999)
        expect([named('getPaymentResult').length, result.view.value]).toEqual([3, 'pending'])
        await vi.advanceTimersByTimeAsync(1)
        expect([named('getPaymentResult').length, result.view.value, result.canRepay.value]).toEqual([
          4,
          'unknown',
          false,
        ])
        server.getPaymentResult = () => ({ payStatus: 2 })
        result.queryAgain()
        await settle()
        expect([result.view.value, loadPendingPayment()]).toEqual(['success', undefined])
      },
    )
  })

  test.each([
    ['is known by then', 2, ['success', 0, 0]],
    ['has not come', 0, ['waiting', 0, 1]],
  ])('takes no money again before 7 seconds have shown whether it %s', async (_, payStatus, end) => {
    savePendingPayment({ ...earlier, orderId: '7' })
    const { result, emit } = openResult({ amount: 12.5 })
    const other = inPage(usePaymentCashier, { query: { orderId: '7' } }).result // in another tab
    emit('hide')
    // Marks a fresh return to the app, from which the 7 seconds count.
    showApp()
    emit('show')
    await vi.advanceTimersByTimeAsync(6000)
    expect([result.isProcessing.value, result.canRepay.value]).toEqual([true, false])
    await other.handlePay()
    const during = named('createPayment').length
    server.getPaymentResult = () => ({ payStatus })
    await vi.advanceTimersByTimeAsync(1000)
    const { value: view } = result.view
    // Comes after the outcome: where the payment is known as paid, this 0 must not bring a second
    // one, so the last count stays 0; where it is unpaid, the cashier may create one.
    server.getPaymentResult = () => ({ payStatus: 0 }) // an older copy
    await other.handlePay()
    expect([view, during, named('createPayment').length]).toEqual(end)
    server.orderDetail = () => ({ orderStatus: 1 })
    await other.handlePay()
    expect(other.closedText.value).toBe('订单已支付')
  })

  test('lets the buyer pay again: one new payment, however often it takes to open the other app', async () => {
    savePendingPayment(earlier)
    const { result, emit } = openResult({ amount: 12.5 })
    emit('hide')
    emit('show')
    // This return follows no new showApp, so an unpaid answer is believed at once; after the
    // showApp below it takes the full 7 seconds again.
    await settle()
    expect([result.view.value, result.canRepay.value]).toEqual(['waiting', true])
    emit('hide')
    showApp() // he may have gone back to the other app by himself, and paid there after all
    emit('show')
    await vi.advanceTimersByTimeAsync(6000)
    expect(result.view.value).toBe('pending')
    await vi.advanceTimersByTimeAsync(1000)
    expect(result.view.value).toBe('waiting')
    const create = server.createPayment
    server.createPayment = () => Promise.reject(new Error(''))
    await result.retryPayment()
    expect(loadPendingPayment()).toMatchObject(earlier)
    server.createPayment = create ?? (() => undefined)
    await result.retryPayment()
    const [lost, again] = named('createPayment')
    // The lost request may have reached the server, so the retry repeats its requestId. As the
    // second request it is answered with P2.
    expect([lost?.requestId, launched.length]).toEqual([again?.requestId, 1])
    expect([loadPendingPayment()?.paymentNo, result.view.value]).toEqual(['P2', 'pending'])
  })

  test.each([
    ['paid since', { payStatus: 2 }, 0, 0, 'success'],
    ['unpaid, and now costs something else', { payStatus: 0 }, 0, 1, 'waiting'],
    ['unpaid, while another phone has paid the order', { payStatus: 0 }, 1, 0, 'waiting'],
  ])('opens no other app for a payment that is %s', async (_, answer, orderStatus, created, view) => {
    savePendingPayment({ ...earlier, orderId: '7' })
    const { result, emit } = openResult()
    emit('hide')
    emit('show')
    await settle()
    server.getPaymentResult = () => answer
    server.orderDetail = () => ({ orderStatus })
    // In the second row a payment is created, but its 12.5 is not an amount this page was told, so
    // no app opens and the buyer goes to the cashier. The paid row opens no page, as the result
    // itself changes to success.
    await result.retryPayment()
    expect([named('createPayment').length, launched, result.view.value]).toEqual([created, [], view])
    expect(opened.map(({ pathname }) => pathname)).toEqual(view === 'waiting' ? ['/pages/payment/index'] : [])
  })

  test('puts no cashier in the place of the page that the buyer has gone to', async () => {
    savePendingPayment({ ...earlier, orderId: '7' })
    const { result, close } = openResult()
    server.orderDetail = () => ({ orderStatus: 1 })
    // Closed while the order is being read: the answer would lead to the cashier, but replacing
    // now would hit whatever page came next.
    const paying = result.retryPayment()
    close()
    await paying
    expect([named('orderDetail').length, opened]).toEqual([1, []])
  })

  test('of a payment that no other app knows leads back to the cashier', async () => {
    // No payment is saved here, so there is none to take up again and paying anew starts at the
    // cashier.
    const { result } = openResult({ status: 'failed' })
    expect(result.reason.value).toBe('支付未完成，请重新支付或稍后再试')
    await result.retryPayment()
    expect([opened[0]?.pathname, lastQuery().orderId]).toEqual(['/pages/payment/index', '7'])
  })

  // Text encoded once, encoded twice or with its UTF-8 bytes read as single characters is
  // restored. café and 100% are no such text and stay as they are, while a cut sequence, a
  // replacement character, a blank or nothing gives the fallback.
  test.each([
    ['%E6%94%AF%E4%BB%98%E5%A4%B1%E8%B4%A5', '支付失败'],
    ['%25E6%2594%25AF%25E4%25BB%2598', '支付'],
    ['æ\u0094¯ä»\u0098', '支付'],
    ['caf\u00e9', 'caf\u00e9'],
    ['100%', '100%'],
    ['%E6%94', 'else'],
    ['\ufffd', 'else'],
    [' ', 'else'],
    [undefined, 'else'],
  ])('reads the reason %j as %s', (value, text) => expect(decodePaymentReason(value, 'else')).toBe(text))
})
