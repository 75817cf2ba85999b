/*
 * Follows refund and return cases through the buyer's calls, with controls playing the merchant,
 * the platform and the clock. The helpers find seeded orders by name and apply for a refund as a
 * buyer would: order, reason, trial amount, application. The tests then check amounts, statuses,
 * time limits and who may see a case.
 */
import { expect, it } from 'vitest'
import { DAY } from '../kit'
import { useSandbox } from '../testing'

const { call, control, logIn, named, newBuyer } = useSandbox()
const base = 'apis/order/buyer/aftersales'

const orderOf = async (token: string, name: string) =>
  (await call(`apis/order/buyer/orderDetail?orderId=${named(name)}`, { token })).data
const detailOf = async (token: string, id: string) =>
  (await call(`${base}/getDetail?aftersaleId=${id}`, { token })).data

/** Asks for a refund, or a return, of so many pieces of one of the order's goods. */
async function apply(token: string, order: string, index: number, quantity: number, aftersaleType = 'REFUND_ONLY') {
  // An application names the sub-order and its item ids, so the order is read anew for each one.
  const { subOrderId, items } = await orderOf(token, order)
  const [reason] = (await call(`${base}/reasons?aftersaleType=${aftersaleType}`, { token })).data
  const body = { subOrderId, items: [{ orderItemId: items[index].id, quantity }] }
  const { data: trial } = await call(`${base}/calculateRefundAmount`, { token, body })
  const application = { ...body, aftersaleType, reason: reason.val, reasonDesc: '', evidenceUrls: [] }
  // Puts the trial's amounts beside the whole answer to the application, so a test can read
  // `refundAmount` next to `code` and `data`. A refused application comes back as an answer too
  // and doesn't throw.
  return { ...trial, ...(await call(`${base}/applyRefund`, { token, body: application })) }
}

it('gives back what was paid, to the cent and once, and then closes the order', async () => {
  const token = await logIn()
  const order = await orderOf(token, 'order.3')
  expect(order.activityAmount).toBe(20) // so that shares don't come out even
  let sum = 0
  const ids: string[] = []
  // One case for each single piece, the hardest split for rounding: the shares still have to add
  // up to the total.
  for (const [index, { quantity }] of order.items.entries()) {
    for (let piece = 0; piece < quantity; piece++) {
      const { refundAmount, data } = await apply(token, 'order.3', index, 1)
      // Sums in whole cents, since 0.29 * 100 is 28.999999999999996 in floating point.
      sum += Math.round(refundAmount * 100)
      ids.push(data.aftersaleId)
    }
  }
  // Freight is not part of what these refunds give back.
  expect(sum).toBe(Math.round((order.actualPayAmount - order.freightAmount) * 100))
  // Every piece is now in a case, so one more has to be refused, although no money has moved yet.
  expect(await apply(token, 'order.3', 0, 1)).toMatchObject({ code: '500' })
  for (const id of ids) {
    // Read before each case is settled: the order keeps status 3 until the last refund and has 11
    // only after the loop.
    expect((await orderOf(token, 'order.3')).orderStatus).toBe(3)
    control('aftersale.step', { id, step: 'agree' })
    control('aftersale.step', { id, step: 'refund' })
    // A second refund of the same case must fail, or the buyer would be paid twice.
    expect(() => control('aftersale.step', { id, step: 'refund' })).toThrow()
  }
  expect(await orderOf(token, 'order.3')).toMatchObject({ orderStatus: 11, aftersales: { length: ids.length } })
  const { data: noted } = await call('apis/ledger/buyer/message/list?type=2', { token })
  const names = order.items.map(({ spuName }: { spuName: string }) => spuName)
  // `arrayContaining` allows other messages in the list, which the seed data may have put there.
  expect(noted.map(({ itemTitle }: { itemTitle: string }) => itemTitle)).toEqual(expect.arrayContaining(names))
})

it('takes a return through refusal, platform and parcel to the money', async () => {
  const token = await logIn()
  const { data, refundAmount } = await apply(token, 'order.7', 0, 1, 'RETURN_REFUND')
  const id = data.aftersaleId
  const handle = (action: string) => call(`${base}/handle`, { token, body: { aftersaleId: id, action } })
  control('aftersale.step', { id, step: 'refuse', text: '已使用' })
  // Status 10 is the merchant's refusal, with its reason and no return details yet.
  expect(await detailOf(token, id)).toMatchObject({ status: 10, supplierRejectReason: '已使用', returnInfo: null })
  expect(await handle('ESCALATE')).toMatchObject({ code: '0' })
  // The first escalation has moved the case on, so the same step is no longer open.
  expect(await handle('ESCALATE')).toMatchObject({ code: '500' })
  control('aftersale.step', { id, step: 'platformYes' })
  const parcel = { aftersaleId: id, returnMethod: 1, trackingNo: 'SF1', remark: '', evidenceUrls: [] }
  // The parcel has a tracking number but no carrier, which is not enough.
  expect(await call(`${base}/return-shipment`, { token, body: parcel })).toMatchObject({ message: '请填写物流信息' })
  const [company] = (await call('apis/logistics/buyer/logistics-companies/list', { token })).data
  await call(`${base}/return-shipment`, { token, body: { ...parcel, logisticsCompanyId: company.id } })
  expect(await detailOf(token, id)).toMatchObject({
    status: 7,
    returnInfo: { carrierName: '顺丰速运', returnMethod: 1 },
  })
  // Passes the merchant's time limit without a further step; the refund then has to equal the
  // trial amount from the application.
  control('clock.advance', { ms: 15 * DAY }) // a merchant's silence is agreement
  expect(await detailOf(await logIn(), id)).toMatchObject({ status: 4, actualRefundAmount: refundAmount })
})

// Each row holds a seeded case, the days to let pass and the status expected then: `aftersale.0`
// has status 3 after 2 days.
it.each([
  ['0', 2, 3],
  ['1', 7, 5],
  ['2', 3, 1],
  ['3', 1, 4],
  ['9', 7, 5],
  ['failed', 30, 3],
])('lets the time of case %s run out within %i days', async (name, days, status) => {
  control('clock.advance', { ms: days * DAY })
  expect(await detailOf(await logIn(), named(`aftersale.${name}`))).toMatchObject({ status })
})

it('gives the pieces of a cancelled case back, and shows cases to their buyer alone', async () => {
  const token = await logIn()
  // The seeded case holds one piece: 2 are available while it is open and 3 once it is cancelled.
  const available = async () => (await orderOf(token, 'order.aftersale.0')).items[0].availableQuantity
  expect(await available()).toBe(2)
  const body = { aftersaleId: named('aftersale.0'), action: 'CANCEL' }
  // The stranger tries while the case is still open, so the refusal comes from ownership and not
  // from its state. The message is that of a case that doesn't exist.
  expect(await call(`${base}/handle`, { token: newBuyer().token, body })).toMatchObject({ message: '售后单不存在' })
  await call(`${base}/handle`, { token, body })
  expect(await available()).toBe(3)
  const { data } = await call(`${base}/page`, { token, body: { pageNum: 1, pageSize: 10 } })
  // `total` counts all 14 cases, while the page holds just the 10 asked for.
  expect(data).toMatchObject({ total: 14, list: { length: 10 } })
})
