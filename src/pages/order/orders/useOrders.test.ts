/*
 * Runs the order list and the order's own page against a replaced host, with a fake clock and no
 * real server. Each test puts functions into `answers`, may slow requests through `delays`, moves
 * time on with `pass`, and then reads what was asked from `calls` and what the buyer was told from
 * `said`. These variables are shared and set anew before each test, so a test may change them
 * halfway to play a server whose data has moved on. Page state outlives a page by design, so it is
 * reset as well.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { resetPageStatePrefix } from '@/base/navigation/pageState'
import { inPage, memoryStorage, replaceHost } from '@/host/testing'
import { notifyOrderDataChanged } from '@/shared/order/orderData'
import { useOrderDetail } from './useOrderDetail'
import { useOrderList } from './useOrderList'

let storage: ReturnType<typeof memoryStorage>
/**
 * By the last part of the request's path. A returned Error is a refusal by the server, a rejected
 * promise is a request without an answer, and a call that has no entry here succeeds with null.
 */
let answers: Record<string, (body: Record<string, unknown>) => unknown>
/**
 * Holds the questions about orders alone, as "all 1" or "7 1" for tab and page and "detail 1" for
 * one order. Requests for the tabs or for actions leave no trace here.
 */
let calls: string[]
/**
 * In ms, one for each request in turn, whatever it asks for; once the queue is empty the answers
 * come after 0 ms. A test that slows a certain request must therefore know which one comes next.
 */
let delays: number[]
/**
 * Toasts and loading titles in the order they appear; modals are not noted.
 */
let said: string[]
let undo = () => {}

/**
 * All parts share the order 'o', so the cards can be told apart by `subOrderId` alone. Without
 * `more` it is a completed order, which has no time to pay.
 */
const part = (subOrderId: string, more: object = {}) => ({
  id: subOrderId,
  orderId: 'o',
  subOrderId,
  orderStatus: 8,
  orderStatusText: '已完成',
  items: [],
  ...more,
})
const unpaid = { orderStatus: 0, orderStatusText: '待支付', payRemainingSeconds: 90 }
/**
 * The async variant lets promises settle between the timers, so a chain of requests can run to its
 * end within one call.
 */
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms)

beforeEach(() => {
  vi.useFakeTimers()
  storage = memoryStorage({ token: 'mine', user_info: { userId: '7', userType: 1 } })
  calls = []
  delays = []
  said = []
  answers = {
    getQiniuDomains: () => 'cdn.test',
    orderStatusList: () => ['', 0, 7].map((orderStatus) => ({ orderStatus, orderStatusText: `状态${orderStatus}` })),
    pageOrders: () => ({ list: [part('1')], total: 1 }),
  }
  undo = replaceHost({
    storage,
    network: { networkType: async () => ({ networkType: 'wifi' }) },
    log: { log: () => {} },
    ui: {
      toast: ({ title }) => void said.push(title),
      loading: (title) => {
        said.push(title)
        return () => {}
      },
      // Confirms at once, so an action that asks the buyer first goes straight on to its request.
      modal: async () => ({ confirm: true, cancel: false }),
    },
    http: {
      async request({ url, data }) {
        const call = url.replace(/.*\//, '')
        const body = (data ?? {}) as Record<string, unknown>
        if (call === 'pageOrders') calls.push(`${body.orderStatus ?? 'all'} ${body.pageNum}`)
        if (call === 'orderDetail') calls.push(`detail ${body.subOrderId}`)
        // The answer is made before the delay begins, so a slow answer tells the state at the time
        // of the question. The tests about overtaken loads rest on this order. A rejection leaves
        // here and takes no delay from the queue.
        const answer = (await answers[call]?.(body)) ?? null
        await new Promise((resolve) => setTimeout(resolve, delays.shift() ?? 0))
        // A refusal still comes with HTTP status 200; it is the code in the envelope that tells it
        // from a success.
        const envelope = answer instanceof Error ? { code: 1, message: answer.message } : { code: 0, data: answer }
        return { statusCode: 200, data: envelope, header: {} }
      },
    },
  })
  setActivePinia(createPinia())
  resetPageStatePrefix('order:')
})
afterEach(() => {
  undo()
  vi.useRealTimers()
})

describe('the list', () => {
  it("leads to the buyer's own page when nothing lies below, and is no tab to start on", async () => {
    const relaunch = vi.fn(async () => ({ opened: true }))
    const page = { route: 'pages/order/list', fullPath: 'pages/order/list', query: {}, title: '' }
    const undoPages = replaceHost({ pages: { relaunch, pages: () => [page] } })
    await inPage(useOrderList).result.leave()
    undoPages()
    expect(relaunch).toHaveBeenCalledWith({ url: '/pages/user/index' })
    expect(storage.content.has('last_tab_bar_path')).toBe(false)
  })

  // The change raises the generation that `loadPages` noted before it asked. Its first answer is
  // then dropped, and `load` asks for the same page again without a new show. The skeleton must
  // stay until the second answer, since nothing is listed before.
  it('loads anew at once when orders change while their page is on its way', async () => {
    delays = [100, 100]
    const { result } = inPage(useOrderList)
    notifyOrderDataChanged()
    await pass(50)
    expect(result.showOrderSkeleton.value).toBe(true)
    await pass(100)
    expect(calls).toEqual(['all 1', 'all 1'])
    expect(result.displayOrderList.value).toHaveLength(1)
  })

  // Both wishes meet the load of the opening and set the same flag, so one further load serves
  // them both. `ended` covers that follow-up too, which is why `isRefreshing` falls only after it.
  it('keeps the wish for a reload while another load runs', async () => {
    delays = [100, 100]
    const { result } = inPage(useOrderList)
    void result.onRefresh()
    void result.onRefresh()
    expect(result.isRefreshing.value).toBe(true)
    await pass(500)
    expect([calls, result.isRefreshing.value]).toEqual([['all 1', 'all 1'], false])
  })

  it('shows a failed first page as failed, and asks for that page again', async () => {
    answers.pageOrders = () => new Error('太忙了')
    const { result } = inPage(useOrderList)
    await pass(10)
    expect([!!result.loadFailure.value, result.showOrderSkeleton.value]).toEqual([true, false])
    // No page is held, so this is no renewal: "more" asks for page 0 + 1 = 1, the one that failed.
    void result.onLoadMore()
    await pass(10)
    expect(calls).toEqual(['all 1', 'all 1'])
  })

  it('asks for the states again when they got lost, by itself and with the orders', async () => {
    const { orderStatusList, pageOrders } = answers
    const seen: number[] = []
    answers.orderStatusList = answers.pageOrders = () => new Error('太忙了')
    const { result } = inPage(useOrderList)
    const show = async () => {
      await pass(1100)
      seen.push(result.tabs.value.length, result.displayOrderList.value.length)
    }
    await show()
    Object.assign(answers, { orderStatusList, pageOrders })
    result.handleRetry()
    await show()
    // Fails once and puts the good answer back while doing so. The three tabs can then only come
    // from the second question that the list asks by itself, as nobody retries here.
    answers.orderStatusList = () => {
      Object.assign(answers, { orderStatusList })
      return new Error('太忙了')
    }
    const again = inPage(useOrderList).result
    await pass(1100)
    expect([seen, again.tabs.value.length]).toEqual([[1, 0, 3, 1], 3])
  })

  // The single order was the whole list, so `hasMore` is false. `loadMoreStatus` looks at that
  // before it looks at the failure; the other way round an error would stand below a list that is
  // complete.
  it('offers no further page after a failed refresh of a whole list', async () => {
    const { result } = inPage(useOrderList)
    await pass(10)
    answers.pageOrders = () => new Error('太忙了')
    void result.onRefresh()
    await pass(10)
    expect([result.displayOrderList.value.length, result.loadMoreStatus.value]).toEqual([1, 'nomore'])
  })

  // The stored name is matched to the tab with code 7. No "all 1" may appear in the calls: with a
  // wanted status the orders wait for the tabs, or a list nobody asked for would be loaded first.
  it('opens on the tab that another page asked for, once', async () => {
    storage.setItem('order_list_status', 'PENDING_RECEIPT')
    const { result } = inPage(useOrderList)
    await pass(10)
    expect([result.currentTab.value, calls, storage.keys()]).toEqual([
      '7',
      ['7 1'],
      expect.not.arrayContaining(['order_list_status']),
    ])
  })

  it('shows all orders when the names of the tabs are slow, and opens the wanted tab once they are there', async () => {
    storage.setItem('order_list_status', 'PENDING_RECEIPT')
    // Goes to the question for the tabs, which is the first one when a status is wanted. By 3.1 s
    // the list has stopped waiting and falls back to the first tab; at 20 s the names arrive and
    // `open` runs a second time, now finding tab 7.
    delays = [20_000]
    const { result } = inPage(useOrderList)
    await pass(3100)
    expect([result.currentTab.value, result.displayOrderList.value.length, calls]).toEqual(['', 1, ['all 1']])
    await pass(17_000)
    expect([result.currentTab.value, calls]).toEqual(['7', ['all 1', '7 1']])
  })

  // Of 90 seconds 60 are left after 30, and 40 after another 20 on a hidden page: the rest is
  // reckoned from the deadline, not from ticks that were counted. The completed order gives
  // undefined throughout.
  it('counts down without asking the server, until the time is over', async () => {
    answers.pageOrders = () => ({ list: [part('1', unpaid), part('2')], total: 2 })
    const { result, emit } = inPage(useOrderList)
    await pass(10)
    const seconds = () => result.displayOrderList.value.map(result.secondsToPay)
    await pass(30_000)
    expect([seconds(), calls.length]).toEqual([[60, undefined], 1])

    emit('hide')
    await pass(20_000)
    emit('show')
    expect([seconds(), calls.length]).toEqual([[40, undefined], 1])

    // The deadline passes about 90 s after loading, which brings one question. The order stays
    // unpaid with 0 seconds left, so it is due again once 30 s have gone by, and the further 31 s
    // below hold exactly one more question.
    answers.orderDetail = () => part('1', { ...unpaid, payRemainingSeconds: 0 })
    await pass(41_000)
    expect([seconds(), calls]).toEqual([
      [0, undefined],
      ['all 1', 'detail 1'],
    ])
    await pass(31_000) // the server still calls it unpaid
    expect(calls).toHaveLength(3)
  })

  // Page 1 has the ids 10 to 19, page 2 has 20 to 29. With `from` at -1 they begin at 9 and 19, as
  // if one new order had come in at the top and pushed the others down.
  const page = (pageNum: unknown, from = 0) =>
    Array.from({ length: 10 }, (_, i) => part(String(from + Number(pageNum) * 10 + i), unpaid))

  it('stands still while one of its orders changes, and on a return renews all of its pages at once', async () => {
    answers.pageOrders = ({ pageNum }) => ({ list: page(pageNum), total: 40 })
    const { result, emit } = inPage(useOrderList)
    await pass(10)
    void result.onLoadMore()
    await pass(10)
    const ids = () => result.displayOrderList.value.map(({ id }) => id)
    const before = ids()
    calls = []
    answers.orderDetail = () => part('23', { orderStatus: 10, orderStatusText: '已取消' })
    // Row 13 of the ids 10 to 29 is order 23. The tab without a status keeps every order, so the
    // cancelled card stays in its row and just its content changes.
    const order = result.displayOrderList.value[13]?.order
    if (order) result.handleOrderAction(order, { key: 'cancel', text: '', type: 'default' })
    await pass(10)
    expect([calls, ids(), result.displayOrderList.value[13]?.order.orderStatusText]).toEqual([
      ['detail 23'],
      before,
      '已取消',
    ])

    answers.pageOrders = ({ pageNum }) => ({ list: page(pageNum, -1), total: 41 })
    // The first page is there at once, the second after 100 ms. At 50 ms the list must still be
    // the old one, because both pages are replaced in one step; then it runs from 9 to 28.
    delays = [0, 100]
    emit('hide')
    emit('show')
    await pass(50)
    expect(ids()).toEqual(before)
    await pass(60)
    expect([calls, ids()]).toEqual([
      ['detail 23', 'all 1', 'all 2'],
      ['9', ...before.slice(0, 19)],
    ])
  })

  it('renews what comes when a page gets lost, and acts on no old order of that one', async () => {
    answers.pageOrders = ({ pageNum }) => ({ list: page(pageNum), total: 40 })
    const { result, emit } = inPage(useOrderList)
    await pass(10)
    for (let i = 0; i < 2; i++) {
      void result.onLoadMore()
      await pass(10)
    }
    notifyOrderDataChanged()
    // Pages 1 and 3 come back as 9 to 18 and 29 to 38 with status 7. The gap of 19 to 28 is filled
    // from the orders held before, which still have status 0 and are marked as unrenewed.
    answers.pageOrders = ({ pageNum }) =>
      pageNum === 2
        ? new Error('太忙了')
        : { list: page(pageNum, -1).map((one) => ({ ...one, orderStatus: 7 })), total: 41 }
    emit('show')
    await pass(10)
    const shown = result.displayOrderList.value
    expect(shown.map(({ id }) => Number(id))).toEqual(Array.from({ length: 30 }, (_, i) => i + 9))
    expect(said).toEqual(['加载失败，请重试'])
    expect(shown.map(({ order }) => order.orderStatus)).toEqual([7, 0, 7].flatMap((one) => Array(10).fill(`${one}`)))

    // Row 0 is order 9, which has been renewed, so its action runs and asks for that order alone.
    // Row 12 is order 21 from the lost page: the tap does not act on it but loads the three held
    // pages again.
    for (const [at, asked] of [
      [0, ['detail 9']],
      [12, ['all 1', 'all 2', 'all 3']],
    ] as const) {
      calls = []
      const order = shown[at]?.order
      if (order) result.handleOrderAction(order, { key: 'cancel', text: '', type: 'default' })
      await pass(10)
      expect(calls).toEqual(asked)
    }
  })

  it('begins with the first page when it is opened anew, and in a tab that the buyer comes back to', async () => {
    answers.pageOrders = ({ pageNum }) => ({ list: page(pageNum), total: 40 })
    const { result, close } = inPage(useOrderList)
    await pass(10)
    for (const leave of [() => result.handleTabChange('0'), close]) {
      void result.onLoadMore()
      await pass(10)
      leave()
      // Long enough for the orders to count as outdated; otherwise coming back would ask for
      // nothing. Two pages were held, so a missing "all 2" shows that the tab was cut to its first
      // page, on a change of tab as well as on a new opening.
      await pass(61_000)
      calls = []
      if (leave === close) inPage(useOrderList)
      else result.handleTabChange('')
      await pass(10)
      expect(calls).toEqual(['all 1'])
    }
  })

  // After a cancellation without an answer the order itself decides: status 10 means it was done,
  // status 0 that it never arrived. A refusal is told in the server's words. In each case the card
  // takes the status that `orderDetail` gives.
  it.each([
    ['was done although no answer came', () => Promise.reject(new Error('')), 10, ['订单已取消']],
    ['got lost on its way', () => Promise.reject(new Error('')), 0, ['网络连接失败，请检查网络']],
    ['was refused', () => new Error('订单状态已变化'), 1, ['订单状态已变化']],
  ])('shows the order as it is after a cancellation that %s', async (_, cancelOrder, orderStatus, texts) => {
    answers.pageOrders = () => ({ list: [part('1', unpaid)], total: 1 })
    const { result } = inPage(useOrderList)
    await pass(10)
    Object.assign(answers, { cancelOrder, orderDetail: () => part('1', { orderStatus }) })
    const order = result.displayOrderList.value[0]?.order
    if (order) result.handleOrderAction(order, { key: 'cancel', text: '', type: 'default' })
    await pass(10)
    expect([said, result.displayOrderList.value[0]?.order.orderStatus]).toEqual([texts, String(orderStatus)])
  })
})

it('lets the buyer go on when the order of his new case is long in coming', async () => {
  const items = [{ id: '5', canAftersale: 1, availableQuantity: 2 }]
  answers.pageOrders = () => ({ list: [part('1', { items }), part('2', { items })], total: 2 })
  const { result } = inPage(useOrderList)
  await pass(10)
  const [first, second] = result.displayOrderList.value.map(({ order }) => order)
  const ask = (order = first) =>
    order && result.handleOrderAction(order, { key: 'afterSale', text: '', type: 'default' })
  ask()
  // Never settles, so the 7 seconds must outlast any wait for this order. After them the second
  // order has to open its sheet, or one lost answer would block the after-sales of the whole list.
  answers.orderDetail = () => new Promise(() => {})
  void result.handleAfterSalesSuccess({ aftersaleId: '', aftersaleNo: 'A1' })
  await pass(7000)
  ask(second)
  expect([said, result.afterSalesPopupVisible.value]).toEqual([['加载中...', '申请成功，可在退款/售后中查看'], true])
})

it('opens a new case when its order comes after some seconds, but over no other page', async () => {
  const push = vi.fn(async () => ({ opened: true }))
  const undoPages = replaceHost({ pages: { push } })
  const items = [{ id: '5', canAftersale: 1, availableQuantity: 2 }]
  answers.pageOrders = () => ({ list: [part('1', { items })], total: 1 })
  answers.orderDetail = () => part('1', { items, aftersales: [{ id: '9', aftersaleNo: 'A1' }] })
  // Both runs share `push`, so the single call expected at the end belongs to the buyer who
  // stayed. The success brings no id, just the number A1, and the id 9 is found in the order that
  // comes 4 s later.
  for (const leaves of [false, true]) {
    delays = []
    const { result, close } = inPage(useOrderList)
    await pass(10)
    const order = result.displayOrderList.value[0]?.order
    if (order) result.handleOrderAction(order, { key: 'afterSale', text: '', type: 'default' })
    delays = [4000, 4000]
    void result.handleAfterSalesSuccess({ aftersaleId: '', aftersaleNo: 'A1' })
    if (leaves) close()
    await pass(7000)
  }
  undoPages()
  expect(push.mock.calls).toEqual([[{ url: '/pages/aftersales/detail?aftersaleId=9' }]])
})

it('offers no refund of an order that has changed before it was asked for again', async () => {
  const items = [{ id: '5', canAftersale: 1, availableQuantity: 2 }]
  answers.pageOrders = () => ({ list: [part('1', { items })], total: 1 })
  const { result } = inPage(useOrderList)
  const tap = async () => {
    const order = result.displayOrderList.value[0]?.order
    if (order) result.handleOrderAction(order, { key: 'afterSale', text: '', type: 'default' })
    await pass(10)
    return result.afterSalesPopupVisible.value
  }
  await pass(10)
  expect(await tap()).toBe(true)
  // Makes the renewal after the refused sheet fail, which marks the order as unrenewed. The next
  // tap therefore reloads the list and opens nothing; that load clears the mark, and the tap after
  // it opens the sheet.
  answers.orderDetail = () => new Error('太忙了')
  notifyOrderDataChanged() // the sheet was refused
  result.afterSalesPopupVisible.value = false
  await pass(10)
  expect([await tap(), await tap(), calls]).toEqual([false, true, ['all 1', 'detail 1', 'all 1']])
})

it('says what failed when the server refuses a receipt without a reason', async () => {
  // One answer serves both endpoints: the detail reads the order's own fields, the list reads
  // `list`.
  answers.pageOrders = answers.orderDetail = () => ({
    ...part('1', { orderStatus: 7 }),
    list: [part('1', { orderStatus: 7 })],
  })
  const { result } = inPage(useOrderList)
  await pass(10)
  answers.confirmReceipt = () => new Error('')
  const order = result.displayOrderList.value[0]?.order
  if (order) result.handleOrderAction(order, { key: 'confirm', text: '', type: 'default' })
  await pass(10)
  expect(said).toEqual(['确认收货失败'])
})

// With neither the cancellation nor the order answered, nobody knows the outcome, so the last text
// must claim neither success nor failure.
it('calls no cancellation failed when the order could not be looked at either', async () => {
  answers.pageOrders = () => ({ list: [part('1', unpaid)], total: 1 })
  const { result } = inPage(useOrderList)
  await pass(10)
  answers.cancelOrder = answers.orderDetail = () => Promise.reject(new Error(''))
  const order = result.displayOrderList.value[0]?.order
  if (order) result.handleOrderAction(order, { key: 'cancel', text: '', type: 'default' })
  await pass(10)
  expect(said.at(-1)).toBe('没有收到结果，请检查网络后查看')
})

// The refusal is also news about the order: besides showing the server's reason, the list asks for
// the order again, and its card goes from 5 to 7.
it('shows an order as it is when the merchant has shipped it before he is reminded', async () => {
  answers.pageOrders = () => ({ list: [part('1', { orderStatus: 5 })], total: 1 })
  const { result } = inPage(useOrderList)
  await pass(10)
  answers.remindShipment = () => new Error('当前订单无需催发货')
  answers.orderDetail = () => part('1', { orderStatus: 7 })
  const order = result.displayOrderList.value[0]?.order
  if (order) result.handleOrderAction(order, { key: 'remind', text: '', type: 'default' })
  await pass(10)
  expect([said, result.displayOrderList.value[0]?.order.orderStatus]).toEqual([['当前订单无需催发货'], '7'])
})

it('shows no older status in the list than the buyer has just seen on the page of the order', async () => {
  const list = inPage(useOrderList)
  await pass(10)
  list.emit('hide')
  calls = []
  answers.orderDetail = () => part('1', { orderStatus: 7 })
  for (const orderStatus of ['SHIPPED', 'PENDING_SHIPMENT']) {
    const { result, close } = inPage(useOrderDetail, { query: { orderId: 'o', subOrderId: '1', orderStatus } })
    await pass(10)
    expect(result.bottomActions.value.some(({ disabled }) => disabled)).toBe(false)
    close()
    list.emit('show')
    await pass(10)
  }
  // The order of the calls matters. The first visit was opened with the status the server
  // confirms, so the return to the list asks for nothing. The second was opened with an older one,
  // and the list is loaded once the buyer is back.
  expect(calls).toEqual(['detail 1', 'detail 1', 'all 1'])
})

it('receives an order once when the buyer confirms it in the list before the answer to its own page is there', async () => {
  const shipped = { orderStatus: 7, orderStatusText: '已发货' }
  const confirm = { key: 'confirm', text: '', type: 'primary' } as const
  answers.pageOrders = () => ({ list: [part('1', shipped)], total: 1 })
  answers.orderDetail = () => part('1', shipped)
  let sent = 0
  // The first receipt takes 300 ms and the list's tap falls within that time. A second request
  // would be refused, so a repeat would show both in `sent` and as another text in `said`.
  answers.confirmReceipt = () => (sent++ ? new Error('订单状态已变化') : new Promise((end) => setTimeout(end, 300)))
  const list = inPage(useOrderList)
  const detail = inPage(useOrderDetail, { query: { orderId: 'o', subOrderId: '1' } })
  await pass(10)
  detail.result.handleBottomAction(confirm)
  await pass(10)
  detail.close()
  const order = list.result.displayOrderList.value[0]?.order
  if (order) list.result.handleOrderAction(order, confirm)
  await pass(500)
  expect([sent, new Set(said)]).toEqual([1, new Set(['已确认收货'])])
})

it('gives a sign while a cancellation is long in coming', async () => {
  answers.pageOrders = () => ({ list: [part('1', unpaid)], total: 1 })
  const { result } = inPage(useOrderList)
  await pass(10)
  answers.cancelOrder = () => new Promise(() => {})
  const order = result.displayOrderList.value[0]?.order
  if (order) result.handleOrderAction(order, { key: 'cancel', text: '', type: 'default' })
  await pass(1000)
  expect(said).toEqual(['加载中...'])
})

// Order 0 leaves the tab of unpaid orders, so 9 of 10 cards remain while 12 in all meant that more
// follow. `renew` then loads the held page again, which brings up order 10; going on with page 2
// instead would skip it.
it('takes an order out of the tab that it has left, and brings the next one up', async () => {
  let unpaidOnes = Array.from({ length: 12 }, (_, i) => part(String(i), unpaid))
  answers.pageOrders = () => ({ list: unpaidOnes.slice(0, 10), total: unpaidOnes.length })
  const { result } = inPage(useOrderList)
  await pass(10)
  result.handleTabChange('0')
  await pass(10)
  answers.cancelOrder = () => void (unpaidOnes = unpaidOnes.slice(1))
  answers.orderDetail = () => part('0', { orderStatus: 10 })
  const order = result.displayOrderList.value[0]?.order
  if (order) result.handleOrderAction(order, { key: 'cancel', text: '', type: 'default' })
  await pass(10)
  expect(result.displayOrderList.value.map(({ id }) => Number(id))).toEqual([1, 2, 3, 4, 5, 6, 7, 8, 9, 10])
})

describe('the detail page', () => {
  // Without a part in the query, the status given there is what the title shows until the first
  // answer.
  const open = () => inPage(useOrderDetail, { query: { orderId: 'o', subOrderId: '', orderStatus: 'SHIPPED' } })

  it('takes the answer of the newest load only, and shows the cancelled part', async () => {
    let status: object = unpaid
    answers.orderDetail = () => part('2', status)
    answers.cancelOrder = () => void (status = { orderStatus: 10, orderStatusText: '已取消' })
    const { result, emit } = open()
    expect(result.orderStatusTitle.value).toBe('已发货')
    await pass(10)
    // Slows the load caused by the next show. Its answer is made while the order is still unpaid
    // but arrives after the cancelled one, so it must be dropped when the 6 s are over.
    delays = [5000]
    emit('show') // a slow load of the order as it is now
    await pass(10)
    const [cancel] = result.bottomActions.value
    if (cancel) result.handleBottomAction(cancel)
    await pass(10)
    // The query named no part; the 2 was learnt from the first answer and is used for later
    // questions.
    expect([result.orderStatusTitle.value, calls.slice(-1)]).toEqual(['已取消', ['detail 2']])
    await pass(6000)
    expect(result.orderStatusTitle.value).toBe('已取消')
  })

  it('gives a cancelled order no former status when it cannot be loaded again', async () => {
    answers.orderDetail = () => part('2', unpaid)
    const { result } = open()
    await pass(10)
    answers.orderDetail = () => new Error('太忙了')
    const [cancel] = result.bottomActions.value
    if (cancel) result.handleBottomAction(cancel)
    await pass(10)
    // The unpaid status is known to be over and the new one could not be had, so the title falls
    // back to a neutral one.
    expect([said, result.orderStatusTitle.value]).toEqual([['订单已取消'], '订单详情'])
  })

  // The server keeps answering with status 7 after the receipt. The page must not go back to it,
  // or the buyer would be offered the same confirmation again.
  it('shows a received order as completed, even while the server does not', async () => {
    answers.orderDetail = () => part('2', { orderStatus: 7, orderStatusText: '已发货' })
    const { result } = open()
    await pass(10)
    const confirm = result.bottomActions.value.find(({ key }) => key === 'confirm')
    if (confirm) result.handleBottomAction(confirm)
    await pass(10)
    expect([result.orderStatusTitle.value, result.bottomActions.value.map(({ text }) => text)]).toEqual([
      '已完成',
      ['再来一单'],
    ])
    expect(said).toEqual(['已确认收货'])
  })

  it('goes on with what is left to refund after a refusal, and reads the order once for a new case', async () => {
    const push = vi.fn(async () => ({ opened: true }))
    const undoPages = replaceHost({ pages: { push } })
    let left = 2
    answers.orderDetail = () => ({
      ...part('2', { items: [{ id: '5', canAftersale: 1, availableQuantity: left }] }),
      aftersales: [{ id: '9', aftersaleNo: 'A1' }],
    })
    const { result } = open()
    await pass(10)
    result.handleBottomAction({ key: 'refund', text: '', type: 'default' })
    // The answer reads `left` when it is asked, so the refusal makes the open sheet take over the
    // lower quantity.
    left = 1
    void result.handleAfterSalesRefusal()
    await pass(10)
    expect(result.afterSalesOrder.value?.items).toMatchObject([{ id: '5', availableQuantity: 1 }])

    calls = []
    void result.handleAfterSalesSuccess({ aftersaleId: '', aftersaleNo: 'A1' })
    await pass(10)
    undoPages()
    expect(calls).toHaveLength(1)
    expect(push.mock.calls).toEqual([[{ url: '/pages/aftersales/detail?aftersaleId=9' }]])
  })

  it('asks once when the time to pay is over', async () => {
    answers.orderDetail = () =>
      part('2', { ...unpaid, orderStatusText: '', payRemainingSeconds: calls.length > 1 ? 0 : 5 })
    const { result } = open()
    await pass(1010)
    expect([result.orderStatusTitle.value, result.payRemainingText.value]).toEqual(['待支付', '00:04'])
    await pass(60_000)
    expect([calls.length, result.bottomActions.value.map(({ text }) => text)]).toEqual([2, ['取消订单']])
  })
})
