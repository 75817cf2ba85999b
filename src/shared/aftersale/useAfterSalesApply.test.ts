/*
 * Drives the application sheet from opening to submitting against a small server in memory, and
 * checks what the buyer is told and how many cases come of it. The replaced host sends each HTTP
 * request to `serve`, while `fates` decides whether an application or a look at the list arrives
 * and whether its answer comes back. Most tests open an order, name goods and a reason with
 * `fill`, set the fates and then submit. The variables are shared by the module, so `beforeEach`
 * has to reset them.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { clearSession } from '@/base/login/clearSession'
import { useSessionStore } from '@/base/login/session'
import { inPage, memoryStorage, replaceHost } from '@/host/testing'
import { readOrder, readOrderItem, type OrderItem } from '@/shared/order/orders'
import { buildAftersalesOrderSnapshot, type AftersaleReason } from './aftersales'
import { useAfterSalesApply } from './useAfterSalesApply'

const reason: AftersaleReason = { val: '1', label: '商品破损' }
/**
 * Three pieces that allow both types, unless `more` says otherwise.
 */
const item = (id: string, more: Partial<OrderItem> = {}) =>
  readOrderItem({ id, skuId: id, canAftersale: 1, availableQuantity: 3, supportedAftersaleTypes: 3, ...more })
/**
 * `id` serves as the suborder's id too, so two orders with different ids are different suborders.
 */
const orderOf = (items: OrderItem[], id = 's') =>
  buildAftersalesOrderSnapshot(readOrder({ id, orderId: 'o', subOrderId: id, items }))

/** What the server has, and what becomes of its answers: the next ones first. An application's are "lost". */
let cases: { id: string; reason?: string; status?: number; items: { orderItemId: string; quantity: number }[] }[]
/**
 * "lost" runs the call and then fails, so an application has made its case. "dropped" fails before
 * the server sees anything.
 */
let fates: ('lost' | 'dropped')[]
/**
 * `trial` is the answer to the refund calculation. A call's own name set to "none" makes that call
 * time out.
 */
let answers: Record<string, unknown>
let said: string[]
let confirms: boolean
/** ms until the app gave up a call that has no answer */
let waits: (number | undefined)[]
let undo = () => {}

/**
 * Calls without a branch here answer null.
 */
function serve(call: string, body: Record<string, unknown>): unknown {
  if (call === 'reasons') return [reason, { val: '', label: '?' }]
  if (call === 'calculateRefundAmount') return answers.trial
  // Newest first, in a copy: reversing `cases` itself would change which one is `cases[0]`.
  if (call === 'page') return { list: [...cases].reverse(), total: cases.length }
  if (call === 'getDetail') return cases.find(({ id }) => id === body.aftersaleId)
  if (call !== 'applyRefund') return null
  const id = `case ${cases.length + 1}`
  // The request carries the reason's code, but a case tells its label: "1" is kept as "商品破损". The
  // description is not kept, so a wish with one differs from the case that was made.
  cases.push({ id, items: body.items as [], reason: body.reason === reason.val ? reason.label : '' })
  return { aftersaleId: id, aftersaleNo: id }
}

/**
 * A new pinia each time, so no store state passes from one login to the next.
 */
const logIn = () => {
  setActivePinia(createPinia())
  return memoryStorage({ token: 'mine', user_info: { userId: '7' }, last_buyer_id: '7' })
}
beforeEach(() => {
  ;[cases, fates, said, waits] = [[], [], [], []]
  answers = { trial: { refundAmount: 12.346 } }
  confirms = true
  undo = replaceHost({
    storage: logIn(),
    network: { networkType: async () => ({ networkType: 'wifi' }) },
    log: { log: () => {} },
    ui: {
      toast: ({ title }) => void said.push(title),
      modal: async ({ title, content }) => {
        said.push(`${title}: ${content}`)
        return { confirm: confirms, cancel: !confirms }
      },
    },
    http: {
      async request({ url, data, timeout }) {
        // Keeps what follows the last slash, the name that `serve` goes by.
        const call = url.replace(/.*\//, '')
        if (answers[call] === 'none') {
          waits.push(timeout)
          throw new Error('timeout')
        }
        // Only applications and list requests use up a fate, and a list request leaves a leading
        // "lost" alone. With ["lost", "dropped"], looks before the application go through, the
        // application loses its answer, and the next look is dropped.
        const isHit = call === 'applyRefund' || (call === 'page' && fates[0] !== 'lost')
        const isAnswerLost = isHit ? fates.shift() : undefined
        if (isAnswerLost === 'dropped') throw new Error('offline')
        const answer = serve(call, data as Record<string, unknown>)
        if (isAnswerLost === 'lost') throw new Error('offline')
        // An Error as the answer stands for a refusal by the server: it arrives with status 200
        // but code 1, unlike the thrown errors above, which leave no answer at all.
        const envelope = answer instanceof Error ? { code: 1, message: answer.message } : { code: 0, data: answer }
        return { statusCode: 200, data: envelope, header: {} }
      },
    },
  })
})
afterEach(() => undo())

/**
 * `isOpen` keeps what `initialize` returned, as an order without goods to claim is turned away
 * there.
 */
const open = (order: ReturnType<typeof orderOf>, type: 'REFUND_ONLY' | 'RETURN_REFUND' = 'REFUND_ONLY') => {
  const page = inPage(useAfterSalesApply)
  return { ...page, apply: page.result, isOpen: page.result.initialize(order, type) }
}

// 1.5 pieces count as none, since `availableAftersaleQuantity` takes whole numbers only. Types 4
// are unknown and types 0 allow nothing, which are told apart. The last row mixes 3 with 1.
it.each<[what: string, items: OrderItem[], says: string]>([
  ['half a piece', [item('a', { availableQuantity: 1.5 })], '当前订单暂无可售后商品'],
  ["another shop's goods", [item('a', { subOrderId: 'other' })], '当前订单暂无可售后商品'],
  ['goods of an unknown kind', [item('a', { supportedAftersaleTypes: 4 })], '商品售后信息异常，暂时无法选择'],
  ['goods without a way', [item('a', { supportedAftersaleTypes: 0 })], '该商品不支持售后'],
  [
    'goods that allow different things',
    [item('a'), item('b', { supportedAftersaleTypes: 1 })],
    '所选商品支持的售后类型不一致，请分开申请',
  ],
])('does not take %s', (_, items, says) => {
  const { apply, isOpen } = open(orderOf(items))
  // Some rows are turned away on opening, others on choosing. Choosing only in an open sheet keeps
  // it to one message per row.
  if (isOpen) apply.toggleAll()
  expect([said, apply.selectedItems.value]).toEqual([[says], []])
})

it('asks for the way that the goods allow, and shows a price only for what is asked', async () => {
  // The sheet is opened for a return, but the item has only bit 1, so the form must change to a
  // refund alone.
  const { apply } = open(orderOf([item('a', { supportedAftersaleTypes: 1 })]), 'RETURN_REFUND')
  apply.toggleAll()
  apply.goToReasonStep()
  expect([apply.form.value.aftersaleType, apply.canApplyReturnRefund.value]).toEqual(['REFUND_ONLY', false])
  apply.selectReason(reason)
  // A negative amount counts as a failed calculation and keeps the buyer from the last step.
  answers.trial = { refundAmount: -1 }
  expect(await apply.goToConfirmStep()).toBe(false)
  expect(said).toEqual(['退款金额试算失败: 退款金额试算结果无效'])
  answers.trial = { refundAmount: 12.346 }
  // 12.346 is rounded to cents.
  expect([await apply.goToConfirmStep(), apply.refundAmount.value]).toEqual([true, 12.35])
  apply.goBack()
  apply.goBack()
  // One piece fewer, 2 of 3, makes the calculated amount stale, so it goes back to 0.
  apply.decreaseSelectedItemQuantity(item('a'))
  expect([apply.refundAmount.value, apply.getSelectedItemQuantity(item('a'))]).toEqual([0, 2])
})

it('lets the buyer go after 15 seconds without an amount', async () => {
  const { apply } = open(orderOf([item('a')]))
  // The request fails as a timeout and notes the limit it was given, in milliseconds.
  answers.calculateRefundAmount = 'none'
  await fill(apply)
  expect([apply.step.value, apply.isBusy.value, waits]).toEqual([2, false, [15_000]])
})

/** Up to the button, with one piece of the goods named. */
async function fill(apply: ReturnType<typeof useAfterSalesApply>, id = 'a') {
  const chosen = apply.eligibleItems.value.find((one) => one.id === id)
  // Goods may be chosen already, and toggling them again would take them out.
  if (chosen && !apply.isSelected(chosen)) apply.toggleItem(chosen)
  // From 3 pieces, two steps down leave 1. Goods that are not eligible skip the loop.
  for (let i = 0; chosen && i < 2; i++) apply.decreaseSelectedItemQuantity(chosen)
  apply.goToReasonStep()
  apply.selectReason(reason)
  await apply.goToConfirmStep()
}

it('makes one case of one wish, whatever becomes of the answers', async () => {
  const { apply } = open(orderOf([item('a'), item('b')]))
  // Two pieces, where `fill` asks for one: an older case of the same goods that is not the one
  // wished for. It also makes the next id "case 2".
  cases.push({ id: 'older', items: [{ orderItemId: 'a', quantity: 2 }] })
  await fill(apply)
  // Case 2 exists after this, but neither answer tells the page so.
  fates = ['lost', 'dropped'] // the application's answer, and the look after it
  expect(await apply.submit()).toBeUndefined()
  expect(said).toEqual(['没有收到结果，请检查网络后查看'])
  // Two taps at once: the case is found again and the count stays at 2.
  const [first] = await Promise.all([apply.submit(), apply.submit()])
  expect([first?.aftersaleId, cases.length]).toEqual(['case 2', 2])
  expect(await apply.submit()).toBeUndefined() // nothing more after a success

  // another wish for other goods, and a second one for the same
  const order = orderOf([item('a'), item('b')])
  // Each start after a success is a new wish. "b" makes case 3, and "a" makes case 4 although case
  // 2 holds the same goods.
  for (const id of ['b', 'a']) {
    apply.initialize(order, 'REFUND_ONLY')
    await fill(apply, id)
    await apply.submit()
  }
  expect(cases).toHaveLength(4)
})

it('tells what stands there when the buyer has corrected it', async () => {
  const { apply } = open(orderOf([item('a')]))
  await fill(apply)
  fates = ['lost', 'dropped']
  await apply.submit()
  // Going through another order must not make the page forget what it sent for the first.
  apply.initialize(orderOf([item('b')], 'other'), 'REFUND_ONLY') // he looks at another order in between
  apply.initialize(orderOf([item('a')]), 'REFUND_ONLY')
  await fill(apply)
  // Case 1 was made without this text. The buyer is led to it and told to check, and no second
  // case is made.
  apply.form.value.reasonDesc = '少了一袋'
  expect([(await apply.submit())?.aftersaleId, cases.length]).toEqual(['case 1', 1])
  expect(said.slice(1)).toEqual(['该商品已提交过售后申请，请核对'])
})

it('asks for other goods too when the sheet was closed after a lost answer', async () => {
  const order = orderOf([item('a'), item('b')])
  const { apply } = open(order)
  await fill(apply)
  fates = ['lost', 'dropped']
  await apply.submit()
  // Reopening turns the choice of "b" into a wish of its own. Without that it would pass for a
  // correction of the case for "a".
  apply.initialize(order, 'REFUND_ONLY')
  await fill(apply, 'b')
  expect([(await apply.submit())?.aftersaleId, said.at(-1)]).toEqual(['case 2', '申请成功'])
})

it('asks for no goods twice when the answer for others was lost after theirs', async () => {
  const order = orderOf([item('a'), item('b')])
  const { apply } = open(order)
  for (const id of ['a', 'b']) {
    apply.initialize(order, 'REFUND_ONLY')
    await fill(apply, id)
    // Set anew for each round, so both applications arrive and both stay unanswered: case 1 for
    // "a", case 2 for "b".
    fates = ['lost', 'dropped']
    await apply.submit()
  }
  // The latest unanswered application is for "b", yet the earlier one for "a" has to be found as
  // well.
  apply.initialize(order, 'REFUND_ONLY')
  await fill(apply)
  expect([(await apply.submit())?.aftersaleId, cases.length]).toEqual(['case 1', 2])
})

it('lets the buyer choose again when less is left than he asked for', async () => {
  // `apply` is declared only on the next line; the function reads it when a refusal comes, and by
  // then it is set.
  const renew = () => apply.renewItems(orderOf([item('a', { availableQuantity: 1 })]))
  const { result: apply } = inPage(() => useAfterSalesApply({ onRefused: () => renew() }))
  apply.initialize(orderOf([item('a')]), 'REFUND_ONLY')
  apply.toggleAll()
  apply.goToReasonStep()
  apply.selectReason(reason)
  answers.trial = new Error('可售后数量不足')
  expect(await apply.goToConfirmStep()).toBe(false)
  // All 3 pieces were chosen and 1 is left, so the buyer is back at the first step with the choice
  // cut to 1.
  expect([apply.step.value, apply.selectedItems.value.map(apply.getSelectedItemQuantity)]).toEqual([1, [1]])
  expect([apply.isBusy.value, said]).toEqual([false, ['可售后数量不足']])
})

it('leads to the case of a lost answer when its goods can no longer be asked for', async () => {
  const found: (string | undefined)[] = []
  const { result: apply } = inPage(() => useAfterSalesApply({ onFound: (made) => found.push(made.aftersaleId) }))
  apply.initialize(orderOf([item('a')]), 'REFUND_ONLY')
  await fill(apply)
  fates = ['lost', 'dropped']
  await apply.submit()
  apply.goBack()
  // The goods are refused now because case 1 holds them, which the buyer has not been told.
  answers.trial = new Error('商品不支持售后')
  // Two rounds, one per letter. The first finds case 1 and reports it; by the second the buyer has
  // been told, so the plain refusal is shown.
  for (const _ of 'ab') await apply.goToConfirmStep()
  expect([found, said.slice(1)]).toEqual([['case 1'], ['该商品已提交过售后申请，请核对', '商品不支持售后']])
})

it('asks anew when the case of a lost answer was cancelled meanwhile', async () => {
  const { apply } = open(orderOf([item('a')]))
  await fill(apply)
  fates = ['lost', 'dropped']
  await apply.submit()
  // 5 is the closed status, which `holds` in the case wish never accepts, so the second submit
  // makes a new case.
  Object.assign(cases[0] ?? {}, { status: 5 })
  expect([(await apply.submit())?.aftersaleId, said.at(-1)]).toEqual(['case 2', '申请成功'])
})

it("does not take another phone's case for this one's", async () => {
  const { apply } = open(orderOf([item('a')]))
  await fill(apply)
  // Same goods and quantity, put there after the form was filled. Only the reason tells it from
  // this buyer's wish.
  cases.push({ id: 'other', reason: '不想要了', items: [{ orderItemId: 'a', quantity: 1 }] })
  fates = ['dropped']
  expect(await apply.submit()).toBeUndefined()
  expect((await apply.submit())?.aftersaleId).toBe('case 2')
})

it('does not take an older case for the new one', async () => {
  // This one is there before the page opens, so it can't come from the application that was
  // dropped.
  cases.push({ id: 'older', items: [{ orderItemId: 'a', quantity: 1 }] })
  const { apply } = open(orderOf([item('a')]))
  await fill(apply)
  fates = ['dropped']
  expect(await apply.submit()).toBeUndefined()
  expect((await apply.submit())?.aftersaleId).toBe('case 2')
})

it('gives back what was typed when the login has ended meanwhile', async () => {
  const { apply, close } = open(orderOf([item('a'), item('b')]))
  await fill(apply, 'b')
  apply.form.value.reasonDesc = '少了一袋'
  // The session ends before the page closes, the order in which an expired login meets an open
  // sheet.
  clearSession('server-expired')
  close()
  // The same user "7" logs in again with a new pinia, so what was typed can't come back from the
  // old stores.
  const undoLogin = replaceHost({ storage: logIn() })
  const { apply: again } = open(orderOf([item('a'), item('b')]))
  expect(again.selectedItems.value.map((one) => [one.id, again.getSelectedItemQuantity(one)])).toEqual([['b', 1]])
  expect([again.form.value.selectedReason, again.form.value.reasonDesc]).toEqual([reason, '少了一袋'])
  undoLogin()
})

/**
 * The fake modal joins title and content with a colon, so the first two are dialogs; the third is
 * a toast.
 */
const THERE = '该商品已提交过售后申请: 请先查看售后进度，以免重复申请。'
const PERHAPS = '上次提交没有收到结果: 它可能已经成功。继续提交，可能会重复。'
const CHECK = '该商品已提交过售后申请，请核对'

// `fate` befalls the first application, `then` happens between the two pages, `id` names the goods
// of the second, and `look` befalls its list request. The rest is what was said, the resulting
// case and the number of cases. `then` wraps its helpers in functions because they are declared
// further down and don't exist yet when the table is built.
it.each<
  [what: string, o: { fate?: 'lost' | 'dropped'; then?: () => void; id?: string; look?: 'dropped' }, ...end: unknown[]]
>([
  ['leads to the case that is there', {}, [THERE, CHECK], 'case 1', 1],
  ['makes another one where that is meant', { then: () => (confirms = false) }, [THERE, '申请成功'], 'case 2', 2],
  ['asks where nobody can tell', { look: 'dropped' }, [PERHAPS, '申请成功'], 'case 2', 2],
  ['hinders nobody whose request never arrived', { fate: 'dropped' }, ['申请成功'], 'case 1', 1],
  ['hinders nobody whom the merchant has refused', { then: () => refuseCase() }, ['申请成功'], 'case 2', 2],
  ['tells another buyer nothing', { then: () => becomeAnother() }, ['申请成功'], 'case 2', 2],
  ['hinders nobody who asks for other goods', { id: 'b' }, ['申请成功'], 'case 2', 2],
])('after a lost answer and a new start %s', async (_, { fate = 'lost', then, id, look }, ...end) => {
  const order = orderOf([item('a'), item('b')])
  const { apply: first, close } = open(order)
  await fill(first)
  // The "dropped" look leaves the first page without a result, so the next page starts with an
  // application nobody was told about.
  fates = [fate, 'dropped']
  await first.submit()
  close()
  said = []
  then?.()
  const { apply } = open(order)
  await fill(apply, id)
  // With the list out of reach, the page can't tell whether the first application made a case, so
  // it asks before sending again.
  if (look) fates = [look]
  const result = await apply.submit()
  expect([said, result?.aftersaleId, cases.length]).toEqual(end)

  // he knows now
  const { apply: next } = open(order)
  // A third page on the same goods: once an outcome has been told, the next application goes
  // through without a question.
  await fill(next, id)
  said = []
  await next.submit()
  expect(said).toEqual(['申请成功'])
})
/**
 * The server still lists case 1, so only the change of user keeps the second buyer from being
 * asked about it.
 */
const becomeAnother = () => {
  clearSession('logout')
  useSessionStore().keepToken('of another')
  useSessionStore().keepUser({ userId: '8', userType: 2, username: '' })
}
/**
 * 9 is one of the refused statuses, after which a wish sent by an earlier page no longer matches
 * the case.
 */
const refuseCase = () => Object.assign(cases[0] ?? {}, { status: 9 })

it('makes another case on the page of a lost answer once the buyer has heard of the first one elsewhere', async () => {
  const order = orderOf([item('a')])
  const { apply } = open(order)
  await fill(apply)
  fates = ['lost', 'dropped']
  await apply.submit()
  // The first page stays open while this one finds case 1 and tells the buyer.
  const { apply: elsewhere } = open(order)
  await fill(elsewhere)
  expect((await elsewhere.submit())?.aftersaleId).toBe('case 1')
  // The first page still holds its own unanswered try, but it was settled elsewhere, so the same
  // goods now mean another case.
  apply.initialize(order, 'REFUND_ONLY')
  await fill(apply)
  expect([(await apply.submit())?.aftersaleId, said.at(-1)]).toEqual(['case 2', '申请成功'])
})
