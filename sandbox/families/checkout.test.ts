/*
 * Runs the checkout, payment and order routes against a sandbox and checks prices, stock, coupons
 * and order states. Most tests go through buy, which previews the goods and submits what the
 * preview said, with room for a test to change the submission. Controls move the clock, the
 * cashier and the merchants, so nothing here waits in real time.
 */
import { expect, it } from 'vitest'
import { useSandbox } from '../testing'
import { sku, spu } from './catalog'
import { usableCount } from './coupon'

const { call, control, logIn, named, newBuyer } = useSandbox()
const order = 'apis/order/buyer'
const skuOf = (name: string) => spu(named(name))?.skus[0]?.id ?? ''
/**
 * Source 2 makes the checkout read these items from the body and leave the cart alone.
 */
const lines = (...bought: [name: string, quantity: number][]) => ({
  source: 2,
  items: bought.map(([name, quantity]) => ({ skuId: skuOf(name), quantity })),
})

/** Prices these goods for the demo buyer's home, and orders them for what the preview said. */
async function buy(token: string, body: object, changed = {}) {
  const wanted = { ...body, addressId: named('address.home') }
  const { data: preview } = await call(`${order}/checkout/preview`, { token, body: wanted })
  // The overrides are spread last and touch the submission alone, so a test can make it differ
  // from what was previewed. The request id is "a" unless a test changes it.
  const submit = {
    ...wanted,
    promotionQuoteToken: preview.promotionQuoteToken,
    expectedAmount: preview.payableAmount,
    requestId: 'a',
    ...changed,
  }
  const { data } = await call(`${order}/submitOrder`, { token, body: submit })
  return { preview, submit, ...data }
}

// Fourteen at 21.9 make 306.6, which passes both thresholds: no freight, 20 off, and a coupon of
// 15 leave 271.6. Five make 109.5, where freight and coupon cancel out.
it.each([
  // a shop below ¥199 pays freight; 20 off from ¥300; the best coupon by itself
  ['spu.single', 1, 1, { item: 21.9, freight: 15, activity: 0, coupon: 0, payable: 36.9 }],
  ['spu.single', 5, 1, { item: 109.5, freight: 15, activity: 0, coupon: 15, payable: 109.5 }],
  ['spu.single', 5, 3, { coupon: 0, payable: 124.5 }],
  ['spu.single', 14, 1, { item: 306.6, freight: 0, activity: 20, coupon: 15, payable: 271.6 }],
  // group-buy goods leave their group only when the buyer says so
  ['spu.group', 5, 1, { item: 199.5, freight: 0, activity: 0, coupon: 0, payable: 199.5 }],
])('prices %s × %i in coupon mode %i', async (name, quantity, couponSelectionMode, amounts) => {
  const body = { ...lines([name, quantity]), couponSelectionMode }
  const { data } = await call(`${order}/checkout/preview`, { token: await logIn(), body })
  // The short keys become field names, item turning into itemAmount. An amount that a row leaves
  // out isn't checked.
  const wanted = Object.fromEntries(Object.entries(amounts).map(([key, amount]) => [`${key}Amount`, amount]))
  expect(data).toMatchObject({ available: true, ...wanted })
})

it('makes one order of one request, for the price that the buyer saw', async () => {
  const token = await logIn()
  const goods = lines(['spu.single', 5], ['spu.multi', 1])
  // Read before anything is bought, because the later checks compare against these numbers.
  const [stock, coupons] = [sku(skuOf('spu.single'))?.stockQty ?? 0, usableCount(named('demo'))]
  expect(await buy(token, goods, { expectedAmount: 1 })).toMatchObject({ failureMessage: '价格已变动，请重新确认' })
  // The address plays no part in the price, so the amount still matches and the quote token alone
  // causes this refusal.
  const elsewhere = { addressId: named('address.shanghai') }
  expect(await buy(token, goods, elsewhere)).toMatchObject({ failureMessage: '价格已变动，请重新确认' })

  // The same request id "a" as in the two refused attempts: a refusal must not use it up.
  const { orderId, submit, preview } = await buy(token, goods)
  expect((await call(`${order}/submitOrder`, { token, body: submit })).data.orderId).toBe(orderId)
  // The order was submitted twice, yet stock falls by 5 once and one coupon is gone.
  expect([sku(skuOf('spu.single'))?.stockQty, usableCount(named('demo'))]).toEqual([stock - 5, coupons - 1])
  const { data } = await call(`${order}/orderDetail?orderId=${orderId}&subOrderId=`, { token })
  expect(data).toMatchObject({ orderStatus: 0, payRemainingSeconds: 1800, actualPayAmount: preview.payableAmount })

  // Exactly the 1800 seconds that were left to pay. The order then closes, and its goods and
  // coupon come back.
  control('clock.advance', { ms: 1_800_000 })
  const late = await call(`${order}/orderDetail?orderId=${orderId}&subOrderId=`, { token })
  expect(late.data).toMatchObject({ orderStatus: 10, payRemainingSeconds: null })
  expect([sku(skuOf('spu.single'))?.stockQty, usableCount(named('demo'))]).toEqual([stock, coupons])
})

it('takes the money for an order once, and gives back what comes too late', async () => {
  const token = await logIn()
  const { orderId } = await buy(token, lines(['spu.single', 1]))
  const pay = (requestId: string) =>
    call(`${order}/createPayment`, { token, body: { orderId, requestId, payMethod: 2, terminal: 'app' } })
  const statusOf = async (paymentNo: string) =>
    (await call(`${order}/cashier/getPaymentResult?paymentNo=${paymentNo}`, { token })).data.payStatus
  // Repeating request "a" must return the first payment, while "b" opens a second one for the same
  // order.
  const [first, again, second] = [await pay('a'), await pay('a'), await pay('b')]
  expect([first.data.payAmount, again.data.paymentNo]).toEqual([36.9, first.data.paymentNo])
  for (const { data } of [first, second]) control('cashier.set', { paymentNo: data.paymentNo, payStatus: 2 })
  // Both payments succeed at the cashier, but the order accepts the first; the second ends at
  // status 4.
  expect([await statusOf(first.data.paymentNo), await statusOf(second.data.paymentNo)]).toEqual([2, 4])
  expect(await pay('c')).toMatchObject({ message: '订单无需支付' })
})

it('seeds 32 orders that hold together, each known to its buyer alone', async () => {
  const page = (token: string) => call(`${order}/pageOrders`, { token, body: { pageNum: 1, pageSize: 50 } })
  const { list, total } = (await page(await logIn())).data
  // There are 33 entries for 32 order ids, since an order can be listed in more than one part.
  expect([new Set(list.map((one: { orderId: string }) => one.orderId)).size, total]).toEqual([32, 33])
  const stranger = newBuyer()
  expect((await page(stranger.token)).data.total).toBe(0)
  const detail = await call(`${order}/orderDetail?orderId=${named('order.8')}`, { token: stranger.token })
  expect(detail).toMatchObject({ code: '500' })
})

it('lets the merchants work by themselves', async () => {
  // The merchants have to be set going before the clock moves, or the seven minutes would pass
  // without them.
  control('merchant.auto', { seconds: 60 })
  control('clock.advance', { ms: 7 * 60_000 })
  const { data } = await call(`${order}/orderDetail?orderId=${named('order.1')}`, { token: await logIn() })
  expect(data).toMatchObject({ orderStatus: 7, packages: [{ packageStatusText: '已签收' }] })
})
