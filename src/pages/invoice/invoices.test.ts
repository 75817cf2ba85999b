/*
 * Exercises the composables of the invoice pages against a simulated server. Before each test the
 * host is replaced: a request is answered by the entry of `answers` that bears the last part of
 * its path, while toasts and page moves are collected in `texts` and `ways`. Naming a call in
 * `lost` lets the server carry it out, drops its answer and cuts the network until the test
 * restores it. Timers are faked, so a test has to let time pass with `wait` before it looks at
 * what a load or a departure has done.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { inPage, memoryStorage, replaceHost } from '@/host/testing'
import type { InvoiceTitle } from '@/shared/invoice/invoices'
import { getOrderDataGeneration } from '@/shared/order/orderData'
import { useInvoiceApply } from './useInvoiceApply'
import { useInvoiceCenter } from './useInvoiceCenter'
import { useInvoiceDetail } from './useInvoiceDetail'
import { useInvoiceTitles } from './useInvoiceTitles'
import { useInvoiceTitleEdit } from './useInvoiceTitleEdit'

/** The server's answer when it doesn't want to. */
class Refusal extends Error {}

/** by the last part of the path */
let answers: Record<string, (data: Record<string, unknown>) => unknown>
/** The answer to this call is lost, and with it the network. */
let lost: string
let isOffline: boolean
/** as the server holds them */
let titles: Record<string, unknown>[]
let texts: string[]
/**
 * 'back' for a step back, otherwise the address that took the page's place.
 */
let ways: string[]
let undo = () => {}

// Everything is built anew, so a test may overwrite or add answers without touching the next one.
beforeEach(() => {
  vi.useFakeTimers()
  lost = ''
  isOffline = false
  titles = []
  texts = []
  ways = []
  answers = {
    list: () => titles,
    add: (body) => void titles.push({ ...body, invoiceId: titles.length + 1 }),
    // The body replaces the whole record, so a text that it leaves out is gone from the server.
    // Ids are compared as text because `add` hands out numbers.
    update: (body) => void (titles = titles.map((one) => (String(one.invoiceId) === body.invoiceId ? body : one))),
    setting: () => ({ invoiceAmount: 12.5, invoiceContents: [{ code: 'A', name: '商品明细' }] }),
  }
  undo = replaceHost({
    storage: memoryStorage({ token: 'a.b', user_info: { userId: '7', userType: 2 } }),
    network: { networkType: async () => ({ networkType: 'wifi' }) },
    log: { log: () => {} },
    http: {
      request: async ({ url, data: body }) => {
        const call = url.replace(/.*\//, '')
        if (isOffline) throw new Error('offline')
        // A call without an entry gives undefined and so counts as a success without data.
        const answer = await answers[call]?.((body ?? {}) as Record<string, unknown>)
        // This comes after the answer has run: the server has made the change, and only the news
        // of it is lost.
        isOffline = call === lost
        if (isOffline) throw new Error('lost')
        // A refusal arrives as a regular reply with another code, unlike the errors thrown above,
        // which stand for a broken network.
        const data = answer instanceof Refusal ? { code: '1', message: answer.message } : { code: '0', data: answer }
        return { statusCode: 200, data, header: {} }
      },
    },
    pages: {
      back: async () => void ways.push('back'),
      replace: async ({ url }) => {
        ways.push(url)
        return { opened: true }
      },
    },
    ui: { toast: ({ title }) => void texts.push(title), actionSheet: async () => ({ index: 0 }) },
  })
  setActivePinia(createPinia())
})
afterEach(() => {
  undo()
  vi.useRealTimers()
})

/**
 * The async variant also lets promises settle between the timers, so chains of requests and delays
 * get through.
 */
const wait = () => vi.advanceTimersByTimeAsync(1000)
/**
 * An ordinary invoice for a company: of the texts that depend on the kind, only the tax number is
 * required.
 */
const bakery = { titleType: 2, invoiceType: 1, title: '早安面包', taxNo: '9133' } as const

// The first submit does reach the server, which then holds two titles. The second has to change
// the added one from 9133 to 9144 instead of adding a third, and the submit after it must neither
// add a title nor step back twice.
test('a title whose answer was lost is not added again, and takes what was changed meanwhile', async () => {
  titles = [{ invoiceId: '9', ...bakery, taxNo: '1' }]
  const { form, submit, submitting } = inPage(useInvoiceTitleEdit).result
  await wait()
  Object.assign(form.value, bakery)
  lost = 'add'
  await submit()
  expect([texts, submitting.value, titles.length]).toEqual([['没有收到结果，请检查网络后查看'], false, 2])

  lost = ''
  isOffline = false
  form.value.taxNo = '9144'
  await submit()
  await submit() // the page has not gone yet
  await wait()
  expect(titles.map(({ taxNo }) => taxNo)).toEqual(['1', '9144'])
  expect([texts[1], ways]).toEqual(['保存成功', ['back']])
})

// The other phone changes the tax number to 7 and the bank account to 3, while this form changes
// the title and the bank name. The account stays 3 because the form left it alone; the number
// returns to the form's 9133, since it belongs with the name.
test("a title keeps what another phone has changed since, but for its payer's name and number", async () => {
  const special = {
    ...bakery,
    invoiceType: 2,
    address: 'a',
    phone: '1',
    bankName: 'b',
    bankAccount: '2',
  }
  titles = [{ invoiceId: '9', ...special }]
  answers.getById = () => titles[0]
  const { form, submit } = inPage(useInvoiceTitleEdit, { query: { invoiceId: '9' } }).result
  await wait()
  titles = [{ invoiceId: '9', ...special, taxNo: '7', bankAccount: '3' }]
  Object.assign(form.value, { title: '新名', bankName: 'c' })
  await submit()
  expect(titles).toMatchObject([{ title: '新名', taxNo: bakery.taxNo, bankName: 'c', bankAccount: '3' }])
})

// Saving as ordinary sends no address, phone or bank texts, so the server's record loses them
// although the page never hears of it. The second save has to bring all four back from the form,
// even though the buyer edited none of them.
test('a title that was saved as ordinary, unheard, becomes special again with all its texts', async () => {
  const special = { ...bakery, invoiceType: 2, address: 'a', phone: '1', bankName: 'b', bankAccount: '2' }
  titles = [{ invoiceId: '9', ...special }]
  answers.getById = () => titles[0]
  const { form, submit } = inPage(useInvoiceTitleEdit, { query: { invoiceId: '9' } }).result
  await wait()
  form.value.invoiceType = 1
  lost = 'update'
  await submit()
  lost = ''
  isOffline = false
  form.value.invoiceType = 2
  await submit()
  expect(texts).toEqual(['没有收到结果，请检查网络后查看', '保存成功'])
  expect(titles).toMatchObject([special])
})

test('a mail whose answer was lost is not called failed', async () => {
  answers.detail = () => ({ application: { id: '5', invoiceStatus: 3, userEmail: 'a@b.test' } })
  const { handleOpenEmail, handleSendEmail } = inPage(useInvoiceDetail, { query: { subOrderId: '6' } }).result
  await wait()
  handleOpenEmail()
  lost = 'sendEmail'
  await handleSendEmail()
  expect(texts).toEqual(['没有收到结果，请检查网络后查看'])
})

// The refusal's reason is told once, and the row goes because the server's list no longer has it.
test('a title that another phone has deleted goes from the list when it is refused', async () => {
  const undoModal = replaceHost({ ui: { modal: async () => ({ confirm: true, cancel: false }) } })
  titles = [{ invoiceId: '9', ...bakery }]
  const saved = inPage(useInvoiceTitles).result
  await wait()
  const [title] = saved.titles.value
  // The server loses the title only after the page has loaded it, so the row is still there to be
  // deleted.
  titles = []
  answers.delete = () => new Refusal('发票抬头不存在')
  if (title) await saved.handleDelete(title)
  expect([texts, saved.titles.value]).toEqual([['发票抬头不存在'], []])
  undoModal()
})

test('a saved title brings its kind, and only what that kind has is sent', async () => {
  let sent = {}
  answers.apply = (body) => {
    sent = body
    return { id: '5' }
  }
  let choose = (_: InvoiceTitle) => {}
  const undoPush = replaceHost({
    pages: {
      push: async ({ events }) => {
        choose = events?.selectInvoiceTitle ?? choose
        return { opened: true }
      },
    },
  })
  const { form, handleSelectTitle, handleTitleTypeChange, submit } = inPage(useInvoiceApply, {
    query: { subOrderId: '3' },
  }).result
  await wait()
  await handleSelectTitle()
  undoPush()
  choose({
    invoiceId: '1',
    ...bakery,
    invoiceType: 2,
    address: '文三路1号',
    phone: '0571',
    bankName: '',
    bankAccount: '',
  })
  expect(form.value).toMatchObject({ titleType: 2, invoiceType: 2, registeredAddress: '文三路1号' })
  // The content comes from the setting and the title fills everything up to the phone, so the bank
  // name is the first text missing.
  await submit()
  expect(texts).toEqual(['请填写开户银行'])

  // The company's texts stay in the form after this, and the body below shows that none of them is
  // sent.
  handleTitleTypeChange(1)
  form.value.userEmail = ' a@b.test '
  await submit()
  await wait()
  const content = { invoiceContentCode: 'A', invoiceContent: '商品明细' }
  // toEqual passes over keys that hold undefined, so this also accepts a request with an undefined
  // invoiceType.
  expect(sent).toEqual({ subOrderId: '3', titleType: 1, title: '个人', ...content, userEmail: 'a@b.test' })
  expect(ways).toEqual(['/pages/invoice/result?subOrderId=3&applicationId=5'])
})

test('an application that arrived with other data is shown, not sent again', async () => {
  const held: object[] = []
  // The first application is kept and any later one refused, as an order has room for one.
  answers.apply = (body) =>
    held.length ? new Refusal('该订单已申请开票') : void held.push({ id: 5, invoiceStatus: 1, ...body })
  answers.detail = () => ({ application: held[0] ?? null, order: null })
  const invoiceApplied = vi.fn()
  const { form, submit } = inPage(useInvoiceApply, { query: { subOrderId: '4' }, events: { invoiceApplied } }).result
  await wait()
  form.value.userEmail = 'typo@b.test'
  lost = 'apply'
  await submit()
  lost = ''
  isOffline = false
  form.value.userEmail = 'right@b.test'
  await submit()
  await wait()
  expect([held.length, ways]).toEqual([1, ['/pages/invoice/detail?subOrderId=4']])
  expect(invoiceApplied).toHaveBeenCalledOnce() // his orders show it, even if he is back there
})

test('a buyer whose application is there already is led to it, even when nobody could say so before', async () => {
  const held = { id: '5', subOrderId: '6', invoiceStatus: 1, userEmail: 'a@b.test' }
  let looks = 0
  answers.apply = () => new Refusal('该订单已申请开票')
  // Only the first look fails. The first submit can therefore tell no more than the refusal, while
  // the second finds the application and leads to it.
  answers.detail = () => (looks++ ? { application: held, order: null } : new Refusal('系统繁忙'))
  const { form, submit } = inPage(useInvoiceApply, { query: { subOrderId: '6' } }).result
  await wait()
  form.value.userEmail = 'a@b.test'
  const known = getOrderDataGeneration()
  await submit()
  expect(getOrderDataGeneration()).toBeGreaterThan(known) // his orders are asked again, too
  await submit()
  await wait()
  expect([texts, ways]).toEqual([
    ['该订单已申请开票', '该订单已提交过开票申请，请核对'],
    ['/pages/invoice/detail?subOrderId=6'],
  ])
})

// The cancellation is either accepted or refused, and in both cases the look that follows fails.
// The page then no longer knows how the application stands, so the second handleCancel must do
// nothing: one text is told, not two.
test.each([
  [() => null, '申请已取消'],
  [() => new Refusal('已开票'), '已开票'],
])('an application that stands elsewhere than the page shows offers only another try (%#)', async (answer, told) => {
  answers.detail = () => ({ application: { id: '1', invoiceStatus: 1 } })
  answers.cancel = () => {
    answers.detail = () => new Refusal('系统繁忙')
    return answer()
  }
  const { result, emit } = inPage(useInvoiceDetail, { query: { subOrderId: '5' } })
  emit('show')
  await wait()
  await result.handleCancel()
  await result.handleCancel()
  expect([texts, result.isStuck.value]).toEqual([[told], true])
  answers.detail = () => ({ application: { id: '1', invoiceStatus: 4 } })
  // A load that succeeds frees the page again, and status 4 shows the application as closed.
  await result.fetchDetail()
  expect([result.isStuck.value, result.isClosed.value]).toEqual([false, true])
})

// The page shows application 1 while the server already has 2. The first attempt sends nothing and
// shows the new one; the second may cancel, because the buyer has now seen what he cancels.
test('a cancellation spares the application that another phone has made since', async () => {
  const shown = { id: '1', invoiceStatus: 1 }
  const cancel = vi.fn()
  Object.assign(answers, { cancel, detail: () => ({ application: shown }) })
  const { result, emit } = inPage(useInvoiceDetail, { query: { subOrderId: '5' } })
  emit('show')
  await wait()
  answers.detail = () => ({ application: { ...shown, id: '2' } })
  await result.handleCancel()
  expect([texts, result.application.value?.id]).toEqual([['该订单已有新的开票申请，请核对'], '2'])
  expect(cancel).not.toHaveBeenCalled()
  await result.handleCancel()
  expect(cancel).toHaveBeenCalledOnce()
})

test('a search replaces the running load, and neither its rows nor its total mix with others', async () => {
  // Loads of rows stay open until the test answers them, which lets it choose their order.
  // Requests with a page size of 1 are answered at once, with the total of 25.
  const waiting: { keyword: unknown; answer: (page: object) => void }[] = []
  answers.findByPage = ({ pageSize, keyword }) =>
    pageSize === 1 ? { list: [], total: 25 } : new Promise((answer) => waiting.push({ keyword, answer }))
  const { displayInvoiceList, handleSearch, tabs, loadFailure, loading } = inPage(useInvoiceCenter).result
  await wait()
  void handleSearch(' 黄油 ')
  await wait()
  // The search is answered before the load it replaced, so the late flour row would overwrite the
  // butter row if old answers were still taken.
  waiting[1]?.answer({ list: [{ id: '2', productName: '黄油' }], total: 1 })
  waiting[0]?.answer({ list: [{ id: '1', productName: '面粉' }], total: 25 })
  await wait()
  expect(waiting.map(({ keyword }) => keyword)).toEqual([undefined, '黄油'])
  expect(displayInvoiceList.value.map(({ productName }) => productName)).toEqual(['黄油'])
  // The tab keeps the 25 of the whole list, not the 1 that the search found.
  expect(tabs.value[0]?.label).toBe('已开票(25)')

  isOffline = true
  // A search that fails must not leave the rows of the previous one under the new keyword.
  await handleSearch('面粉')
  expect([displayInvoiceList.value, loadFailure.value !== undefined, loading.value]).toEqual([[], true, false])
})

test('a failed load is told once: by an empty page itself, over shown rows by a toast', async () => {
  const refuse = () => new Refusal('系统繁忙')
  answers.findByPage = refuse
  const { result, emit } = inPage(useInvoiceCenter)
  await wait()
  expect([result.loadFailure.value, texts]).toEqual([new Error('系统繁忙'), []])
  // The first round fills the page with one row, the second fails over it; only that second
  // failure makes a toast, and the row stays.
  for (const answer of [() => ({ list: [{ id: '1' }], total: 1 }), refuse]) {
    answers.findByPage = answer
    emit('show')
    await wait()
  }
  expect([result.displayInvoiceList.value.length, texts]).toEqual([1, ['系统繁忙']])
})

test('a tab is asked again after the buyer was on another page', async () => {
  const asked: unknown[] = []
  answers.findByPage = ({ pageSize, invoiceStatus }) => {
    // Requests with a page size of 1 are left out, so `asked` tells only which tabs had their rows
    // loaded.
    if (pageSize !== 1) asked.push(invoiceStatus)
    return { list: [], total: 0 }
  }
  const { result, emit } = inPage(useInvoiceCenter)
  await wait()
  for (const key of ['closed', 'issued', 'closed', 'issued'] as const) {
    result.handleTabChange(key)
    await wait()
  }
  // Up to here each tab was asked once, 3 and then 4, and switching back asked nothing. Coming
  // back to the page makes both stale: the tab in view is asked at once, the other when it is
  // opened.
  emit('show')
  await wait()
  result.handleTabChange('closed')
  await wait()
  expect(asked).toEqual([3, 4, 3, 4])
})

test('a title is chosen for the form that waits for it, and edited when none does', async () => {
  const title = { invoiceId: '4', ...bakery, address: '', phone: '', bankName: '', bankAccount: '' }
  const opened: string[] = []
  // push gives the new length of the list, so the page always counts as opened.
  const undoPush = replaceHost({ pages: { push: async ({ url }) => ({ opened: opened.push(url) > 0 }) } })
  const selectInvoiceTitle = vi.fn()
  const query = { mode: 'select' }
  await inPage(useInvoiceTitles, { query, events: { selectInvoiceTitle } }).result.handleTitleClick(title)
  expect([selectInvoiceTitle.mock.calls, opened]).toEqual([[[title]], []])
  // Select mode alone isn't enough: with no listener and no application page below, nobody waits
  // for the title, so a click edits it.
  await inPage(useInvoiceTitles, { query }).result.handleTitleClick(title) // as after a reload
  expect(opened).toEqual(['/pages/invoice/title-edit?invoiceId=4'])
  undoPush()
})
