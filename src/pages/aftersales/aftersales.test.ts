/*
 * Runs the detail, list and return-shipment logic of refunds against a fake host, with a small
 * server in memory. A request is noted in `calls`, may change `record`, and then either answers
 * from `answers` or throws because its answer is to be lost. Toasts, questions and loading signs
 * gather in `said`, so a test can check what the buyer was told and in which order. Time is faked:
 * nothing that waits for a timer goes on until `pass` moves the clock.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { clearSession } from '@/base/login/clearSession'
import { inPage, memoryStorage, replaceHost } from '@/host/testing'
import { readAftersaleListItem } from '@/shared/aftersale/aftersales'
import { notifyOrderDataChanged } from '@/shared/order/orderData'
import { useAftersaleDetail } from './useAftersaleDetail'
import { toAftersaleCard, useAftersaleList } from './useAftersaleList'
import { useReturnShipment } from './useReturnShipment'

const query = { aftersaleId: '1' }
/** as the server sends it */
let record: Record<string, unknown>
/** What happens to the next calls of this name: the server acts, and its answer is lost. */
let losesAnswerOf: string[]
let calls: string[]
let said: string[]
/**
 * How many pages the host reports. Tests raise it from 2 to 3 to cover the page under test, and
 * lower it to uncover it.
 */
let stack: number
let undo = () => {}

const acts: Record<string, (body: Record<string, unknown>) => void> = {
  // 5 and 2 are what the `isDone` checks of the detail page look for after a cancellation and an
  // escalation.
  handle: ({ action }) => (record = { ...record, status: action === 'CANCEL' ? 5 : 2 }),
  'return-shipment'({ returnMethod, trackingNo }) {
    const returnInfo = { returnMethod, trackingNo, carrierName: '顺丰速运', shippedTime: '2027-01-01 10:00:00' }
    record = { ...record, status: 7, returnInfo }
  },
}
/**
 * `orderDetail` never settles, which keeps the search for the merchant going for as long as a test
 * likes. The company without a name in `list` must be filtered out: `pickOne` takes the last
 * entry, and that has to be company 8.
 */
const answers: Record<string, () => unknown> = {
  getDetail: () => record,
  page: () => ({ list: [record], total: 1 }),
  orderDetail: () => new Promise(() => {}),
  list: () => [{ id: '8', companyName: '顺丰速运' }, { id: '9' }],
}

/**
 * A fresh store and storage, but the same buyer 7 each time, so a second call stands for the same
 * person logging in again.
 */
const logIn = () => {
  setActivePinia(createPinia())
  return memoryStorage({ token: 'mine', user_info: { userId: '7' }, last_buyer_id: '7' })
}
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms)

beforeEach(() => {
  vi.useFakeTimers({ now: new Date('2027-01-01T10:00:00') })
  record = { id: '1', status: 9 }
  ;[losesAnswerOf, calls, said, stack] = [[], [], [], 2]
  undo = replaceHost({
    storage: logIn(),
    network: { networkType: async () => ({ networkType: 'wifi' }) },
    log: { log: () => {} },
    pages: {
      pages: () => Array.from({ length: stack }, () => ({ route: 'a', fullPath: 'a', query: {}, title: '' })),
      back: async () => void calls.push('back'),
    },
    ui: {
      toast: ({ title }) => void said.push(title),
      loading: (title) => {
        said.push(title)
        return () => void said.push('...')
      },
      modal: async ({ content = '' }) => {
        said.push(content)
        return { confirm: true, cancel: false }
      },
      pickOne: async ({ items }) => items.length - 1,
    },
    http: {
      async request({ url, data }) {
        const call = url.replace(/.*\//, '')
        calls.push(call)
        // The record changes before the answer can be lost: a failed call has still acted on the
        // server.
        acts[call]?.(data as Record<string, unknown>)
        // Only the head of the queue is compared, so answers are lost in the order listed, and
        // each entry works once.
        if (losesAnswerOf[0] === call) throw new Error(losesAnswerOf.shift())
        return { statusCode: 200, data: { code: 0, data: answers[call]?.() }, header: {} }
      },
    },
  })
})
afterEach(() => {
  undo()
  vi.useRealTimers()
})
function openCase() {
  const page = inPage(useAftersaleDetail, { query })
  onTestFinished(page.close)
  return page
}
const countOf = (name: string) => calls.filter((call) => call === name).length

it('asks once, and takes a lost answer for what the record says', async () => {
  const { result } = openCase()
  await pass(10)
  losesAnswerOf = ['handle']
  // The first tap makes the page busy before anything is awaited, so the two taps after it are
  // dropped without a question.
  result.handleAction('escalate')
  result.handleAction('escalate')
  result.handleAction('cancel')
  await pass(10)
  expect(said).toEqual(['确定申请平台介入本次售后吗？', '已申请平台介入'])
  expect([countOf('handle'), result.statusView.value.title, result.isBusy.value]).toEqual([1, '平台审核中', false])
})

it('waits with another page for what the buyer has asked for on one that he has left', async () => {
  let end = () => {}
  answers.handle = () => new Promise<void>((resolve) => (end = resolve))
  const left = openCase()
  await pass(10)
  left.result.handleAction('escalate')
  await pass(10)
  // `handle` has already set the status to 2. Putting 9 back lets the next page load a record that
  // still seems open to an escalation.
  record = { id: '1', status: 9 } // an old copy
  left.close()
  const { result } = openCase()
  await pass(10)
  result.handleAction('escalate')
  expect([result.isBusy.value, said.length]).toEqual([true, 1])
  // Has to be in place before `end()`, because the end of the sending makes the second page load
  // the record again.
  record = { id: '1', status: 2 }
  end()
  await pass(10)
  expect([countOf('handle'), result.statusView.value.title, result.isBusy.value]).toEqual([1, '平台审核中', false])
  delete answers.handle
})

it('offers only another look when nobody could see what became of a cancellation', async () => {
  record = { id: '1', status: 0 }
  const { result } = openCase()
  await pass(10)
  // The cancellation reaches the server, yet its answer and those of two looks at the record are
  // lost. The next look finds status 5.
  losesAnswerOf = ['handle', 'getDetail', 'getDetail']
  result.handleAction('cancel')
  await pass(10)
  expect([said.slice(1), result.isStuck.value]).toEqual([['没有收到结果，请检查网络后查看'], true])
  await result.fetchDetail()
  expect([result.isStuck.value, result.statusView.value.title]).toEqual([false, '售后已关闭'])
})

it('asks the server once for each deadline that has passed', async () => {
  record = { id: '1', status: 0, reviewDeadline: '2027-01-01 09:00:00' }
  const { result } = openCase()
  await pass(10)
  for (let i = 0; i < 3; i++) result.handleDeadlineFinish()
  await pass(10)
  // One for the first load and one for the three calls together, though the reloaded record still
  // carries the same deadline.
  expect(countOf('getDetail')).toBe(2)
})

it('offers nothing that another page has just done', async () => {
  record = { id: '1', status: 1 }
  const { result, emit } = openCase()
  await pass(10)
  notifyOrderDataChanged()
  // The notice has made the shown record outdated, so the tap that follows is dropped while the
  // new one is on its way.
  emit('show')
  result.handleAction('cancel')
  await pass(10)
  expect(said).toEqual([])
  emit('show') // nothing has changed this time
  result.handleAction('cancel')
  await pass(10)
  expect(said).toEqual(['确定取消本次售后申请吗？', '已取消申请'])
})

it('gives a sign while the merchant is long looked for', async () => {
  record = { id: '1', status: 0, orderId: '2', subOrderId: '3' }
  const { result, close } = openCase()
  await pass(10)
  result.handleAction('contact')
  await pass(1000)
  expect(said).toEqual(['加载中...'])
  close() // and takes it along
  expect(said).toEqual(['加载中...', '...'])
})

it('shows evidence by links that are still good', async () => {
  const shown: string[][] = []
  const undoPreview = replaceHost({ media: { previewImage: async ({ urls }) => void shown.push(urls) } })
  record = { id: '1', evidenceImages: ['http://b.test/old?sign=%2F'] }
  const { result } = openCase()
  await pass(10)
  record = { id: '1', evidenceImages: ['https://b.test/new'] }
  await result.previewEvidence(0)
  // 280 s is past the 270 s after which links are renewed, so the second preview loads the record
  // first. The first came right after loading and used the links at hand.
  await pass(280_000)
  await result.previewEvidence(0)
  expect(shown).toEqual([['https://b.test/old?sign=%2F'], ['https://b.test/new']])
  undoPreview()
})

it('sends a parcel once, and leaves when the buyer is there again', async () => {
  record = { id: '1', status: 1 }
  const { result, emit } = inPage(useReturnShipment, { query })
  await pass(10)
  await result.submit()
  await result.chooseCompany()
  await result.submit()
  result.form.value.trackingNo = ' SF1 '
  losesAnswerOf = ['return-shipment']
  void result.submit()
  void result.submit()
  await pass(10)
  stack = 3 // another page lies on top
  await pass(1000)
  // The parcel is already sent: this call must neither send it again nor go back while another
  // page lies on top.
  await result.submit()
  expect(said).toEqual(['请选择物流公司', '请输入物流单号', '退货信息已提交'])
  expect([countOf('return-shipment'), countOf('back')]).toEqual([1, 0])
  stack = 2
  emit('show')
  expect(countOf('back')).toBe(1)
})

it('keeps what was typed about a parcel through a new login', async () => {
  const { result, close } = inPage(useReturnShipment, { query })
  await pass(10)
  await result.chooseCompany()
  Object.assign(result.form.value, { trackingNo: 'SF1', remark: '易碎' })
  clearSession('server-expired')
  close()
  const undoLogin = replaceHost({ storage: logIn() })
  const { result: again } = inPage(useReturnShipment, { query })
  expect(again.form.value).toMatchObject({ trackingNo: 'SF1', remark: '易碎', selectedCompany: { id: '8' } })
  undoLogin()
})

it('tells who pulls the list down in vain that its cases are old', async () => {
  const { result } = inPage(useAftersaleList)
  await pass(10)
  losesAnswerOf = ['page']
  await result.pullDown()
  // The row loaded before stays in the list when the refresh fails.
  expect([said, result.list.value.length]).toEqual([['加载失败，请重试'], 1])
})

it('counts the pieces of a case, whatever the server leaves out', () => {
  const items = [
    { id: '1', orderItemId: '1', quantity: 2 },
    { id: '2', orderItemId: '2' },
  ]
  const cardOf = (row: object) => toAftersaleCard(readAftersaleListItem(row))
  const card = cardOf({ id: '1', items, refundAmount: 10, actualRefundAmount: 8, createdTime: '昨天' })
  // The piece without a quantity adds nothing, so 2 + 0 = 2. The 8 actually refunded goes before
  // the 10 asked for, and a time that can't be formatted is shown as it came.
  expect(card).toMatchObject({ quantity: 2, amountText: '¥8.00', timeText: '昨天', statusText: '处理中' })
  expect(card.images).toHaveLength(2)
  expect(cardOf({ id: '1' })).toMatchObject({ name: '售后商品', quantity: 0, numberText: '暂无' })
})
