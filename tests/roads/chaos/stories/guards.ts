import { sku } from '../../../../sandbox/families/catalog'
import { buyer } from '../../../../sandbox/families/login'
import { partsOf } from '../../../../sandbox/families/order'
import { db } from '../../../../sandbox/kit'
import { logInByHand, logInOn, outsideApp, tapOn } from '../hurriedPhone'
import { letPass } from '../mishaps'
import { patientHand, type PatientHand } from '../patientHand'
import { cashierOf, newBuying, plainGoods, type Buying } from '../purchase'
import type { BadDay, Story } from '../runChaos'

/**
 * One fixed story for each thing that keeps a buyer's money, order or choice safe: without it, its story fails. The
 * seed chooses the story (`npm run chaos -- guards 3` plays the third).
 */

const O = 'apis/order/buyer'

const ordersOf = ({ buyerId }: Buying) => new Set(partsOf(buyerId).map(({ orderId }) => orderId)).size
const paymentsOf = ({ buyerId }: Buying) => [...db.payment.payments.values()].filter((one) => one.buyerId === buyerId)

function expectThat(isTrue: boolean, problem: string): void {
  if (!isTrue) throw new Error(problem)
}

/** A payment that its own app still works on. */
async function leaveProcessing(hand: PatientHand): Promise<void> {
  await hand.tap(/^确认支付¥/)
  await hand.outside('处理中')
  await hand.see(/支付处理中/)
}

type Guard = (day: BadDay, hand: PatientHand) => Promise<void>

/** An error is no answer about the money: the buyer decides, and a payment under way bars another one. */
const asksAboutMoney =
  (as: string): Guard =>
  async (day, hand) => {
    const buying = await newBuying(day, 'cashier')
    await hand.open(buying.start)
    await leaveProcessing(hand)
    await hand.open(cashierOf(buying))
    hand.fail(`GET ${O}/cashier/getPaymentResult`, as, 99)
    await hand.tap(/^确认支付¥/)
    await hand.tap(/^重新查询$/)
    await hand.see(/继续支付/)
    hand.heal()
    await hand.until('the answer', async () => {
      await tapOn(day.page, /^重新查询$/, 1) // the dialog of the question before may just be closing
      return (await day.page.getByText('支付处理中').count()) > 0
    })
    expectThat(paymentsOf(buying).length === 1, 'a second payment was made')
  }

/** The order exists, and only the question about it went wrong: a changed one asks before it goes out. */
const asksBeforeChangedOrder =
  (call: string, as: string): Guard =>
  async (day, hand) => {
    const buying = await newBuying(day, 'confirmation')
    await hand.open(buying.start)
    hand.fail(call, as)
    await hand.tap(/^支付 ¥/)
    await hand.tap(/^留在本页$/)
    await day.page.getByPlaceholder('填写备注信息').first().fill('上午送')
    await hand.tap(/^支付 ¥/)
    await hand.tap(/^查看订单$/)
    await hand.see(/我的订单/)
    expectThat(ordersOf(buying) === 1, `${ordersOf(buying)} orders`)
  }

const knowsOrderLeftBehind: Guard = async (day, hand) => {
  const buying = await newBuying(day, 'product')
  await hand.open(buying.start)
  await hand.tap(/^立即购买$/)
  hand.fail(`POST ${O}/submitOrder`, 'late', 1, 2000)
  await hand.tap(/^支付 ¥/)
  await hand.until('the order', async () => ordersOf(buying) === 1)
  await hand.back()
  await hand.tap(/^立即购买$/)
  await hand.tap(/^支付 ¥/)
  await hand.tap(/^查看订单$/)
  await hand.see(/我的订单/)
  expectThat(ordersOf(buying) === 1, `${ordersOf(buying)} orders`)
}

const knowsOrderAfterRestart: Guard = async (day, hand) => {
  const buying = await newBuying(day, 'product')
  await hand.open(buying.start)
  await hand.tap(/^立即购买$/)
  hand.fail(`POST ${O}/submitOrder`, 'lost')
  await hand.tap(/^支付 ¥/)
  await hand.see(/留在本页/)
  await hand.open(buying.start)
  await hand.tap(/^立即购买$/)
  await hand.tap(/^支付 ¥/)
  await hand.tap(/^查看订单$/)
  expectThat(ordersOf(buying) === 1, `${ordersOf(buying)} orders`)
}

/** Ordered goods are not offered again: the cart shows them gone, and an old way to them leads to the order. */
const leadsFromCartToOrder: Guard = async (day, hand) => {
  const buying = await newBuying(day, 'cart')
  await hand.open(buying.start)
  await hand.tap(/^结算\([1-9]/)
  hand.fail(`POST ${O}/submitOrder`, 'lost')
  await hand.tap(/^支付 ¥/)
  await hand.tap(/^留在本页$/)
  await hand.back()
  await hand.see(/辛苦忙碌一天/)
  await hand.open(`pages/order/confirm?cartItemIds=${buying.cartItemIds.join()}`)
  await hand.tap(/^查看订单$/)
  await hand.see(/待支付/)
}

/** Orders more from elsewhere: one of the goods from each of so many shops. */
async function orderMore({ call, order, buyerId }: Buying, shops = 1): Promise<string> {
  const ofShops = new Map(plainGoods().map((one) => [one.shopId, one.skus[0]?.id]))
  for (const skuId of [...ofShops.values()].slice(0, shops)) await call(`${O}/cart/add`, { skuId, quantity: 1 })
  return order((db.cart.get(buyerId) ?? []).map(({ id }) => id))
}

/** One payment under way does not make the app forget that of another order. */
const knowsTwoPayments: Guard = async (day, hand) => {
  const first = await newBuying(day, 'cashier')
  const second = await orderMore(first)
  await hand.open(first.start)
  await leaveProcessing(hand)
  await hand.open(second)
  await leaveProcessing(hand)
  await hand.open(cashierOf(first))
  await hand.tap(/^确认支付¥/)
  await hand.see(/支付处理中/)
  expectThat(paymentsOf(first).length === 2, 'an order was paid again')
}

const saysPaidElsewhere: Guard = async (day, hand) => {
  const buying = await newBuying(day, 'cashier')
  await hand.open(buying.start)
  await hand.see(/确认支付¥/)
  const tab = await day.page.context().newPage()
  const other = patientHand({ ...day, page: tab })
  await other.open(buying.start)
  await other.tap(/^确认支付¥/)
  await other.outside('确认支付')
  await other.see(/支付成功/)
  await tab.close()
  await hand.tap(/^确认支付¥/)
  await hand.see(/订单已支付/)
  await hand.tap(/^查看订单$/)
  await hand.see(/待接单/)
}

/** The pieces are in the cart although nobody said so: the second tap on the same button must not buy them twice. */
const addsOnce: Guard = async (day, hand) => {
  const buying = await newBuying(day, 'product')
  await hand.open(buying.start)
  hand.fail(`POST ${O}/cart/add`, 'lost')
  await hand.tap(/^加入购物车$/)
  hand.fail(`GET ${O}/cart/groupList`, 'drop')
  await hand.tap(/^确认加购$/)
  await hand.until('word of it', async () => day.story.some((one) => one.includes('没有收到结果')))
  await hand.tap(/^加入购物车$/)
  await hand.tap(/^确认加购$/)
  await hand.see(/已加入购物车/)
  const pieces = db.cart.get(buying.buyerId)?.map(({ quantity }) => quantity)
  expectThat(String(pieces) === '1', `${pieces} pieces in the cart`)
}

/** What a visitor has chosen is still chosen after the login that buying it needs. */
const keepsChoiceThroughLogin: Guard = async (day, hand) => {
  const { buyerId } = await newBuying(day, 'product')
  await day.page.evaluate(() => localStorage.clear())
  await hand.open(`pages/product/detail?id=${db.names['spu.document']}`)
  await hand.tap(/^立即购买$/)
  await hand.see(/确认购买/) // the page names the kinds too
  await hand.tap(/25kg/)
  await hand.tap(/^确认购买$/)
  await hand.tap(/^去登录$/)
  await logInByHand(day.page, buyer(buyerId)?.phone ?? '')
  await hand.until('the way back', async () => day.page.url().includes('pages/product/detail'))
  await day.page.waitForTimeout(500) // whatever else the app does on that way
  await hand.tap(/^立即购买$/)
  await hand.see(/已选[:：]25kg/)
}

/** Who logs in on another buyer's phone never sees that buyer's order, not even its address. */
const keepsBuyersApart: Guard = async (day, hand) => {
  const buying = await newBuying(day, 'cashier')
  await hand.open(buying.start)
  await hand.see(/确认支付¥/)
  day.sandbox.control('login.expire')
  await hand.tap(/^确认支付¥/)
  await hand.tap(/^重新登录$/)
  const { phone } = day.sandbox.control('buyer.create') as { phone: string }
  await logInByHand(day.page, phone)
  await hand.until('the home page', async () => day.page.url().includes('pages/home/index'))
}

/**
 * Another buyer logs in in another tab, and this one has not heard of it: nothing of its buyer is stored under the new
 * login, and the end of the old login doesn't end the new one.
 */
const keepsTabsApart: Guard = async (day, hand) => {
  const { page, sandbox } = day
  const { buyerId } = await newBuying(day, 'cart')
  await page.addInitScript(() => addEventListener('storage', (event) => event.stopImmediatePropagation(), true))
  await hand.open('pages/user/address?select=1&from=home')
  await hand.see(/林可/)
  const next = sandbox.control('buyer.create') as { buyerId: string; phone: string; token: string }
  const tab = await page.context().newPage()
  await tab.goto(day.url)
  await logInOn(tab, { ...next, id: next.buyerId })
  await tab.close()
  await page.getByText('林可').click()
  await hand.until('the home page', async () => page.url().includes('pages/home/index'))
  const kept = (key: string) => page.evaluate((name) => localStorage.getItem(name), key)
  expectThat((await kept('current_address')) === null, "one buyer's address under another's login")
  sandbox.control('login.revoke', { phone: buyer(buyerId)?.phone })
  await hand.until('the other buyer', async () => {
    await tapOn(page, /^(我知道了|我的)$/, 1) // the phone keeps its place to itself, which the new buyer is told first
    return page.getByText(`烘焙主理人${next.phone.slice(-4)}`).isVisible()
  })
  expectThat((await kept('token'))?.includes(next.token) === true, "one buyer's ended login ends another's")
}

/** Buttons that are tapped three times, and an order that is sent again, make one order and one payment. */
const sendsOnce: Guard = async (day, hand) => {
  const buying = await newBuying(day, 'product')
  await hand.open(buying.start)
  await hand.tap(/^立即购买$/, 3)
  hand.fail(`POST ${O}/submitOrder`, 'lost')
  await hand.tap(/^支付 ¥/, 3)
  await hand.tap(/^留在本页$/)
  await hand.tap(/^支付 ¥/, 3)
  await hand.tap(/^确认支付¥/, 3)
  await hand.outside('确认支付')
  await hand.see(/支付成功/)
  expectThat(ordersOf(buying) === 1 && paymentsOf(buying).length === 1, 'sent twice')
}

/** The merchant asks more meanwhile: the order waits until the buyer has seen it. */
const ordersForSeenPrice: Guard = async (day, hand) => {
  const buying = await newBuying(day, 'confirmation')
  await hand.open(buying.start)
  await hand.see(/支付 ¥/)
  const [skuId = ''] = buying.skuIds
  day.sandbox.control('product.set', { skuId, price: (sku(skuId)?.retailPrice ?? 0) + 100 })
  await hand.tap(/^支付 ¥/)
  await hand.tap(/^知道了$/)
  expectThat(ordersOf(buying) === 0, 'ordered for a price that the buyer has not seen')
  await hand.tap(/^支付 ¥\d{3,}/)
  await hand.see(/确认支付¥/)
}

/** Cancels the first part that is still to be paid, from elsewhere. */
async function cancelPart(buying: Buying): Promise<void> {
  const part = partsOf(buying.buyerId).find(({ status }) => status === 0)
  await buying.call(`${O}/cancelOrder`, { orderId: part?.orderId, subOrderId: part?.id })
  letPass(buying)
}

/** Parts of the order are cancelled elsewhere, one by one: the other app opens only for the amount on the button. */
const paysSeenAmount: Guard = async (day, hand) => {
  const buying = await newBuying(day, 'cart')
  const start = await orderMore(buying, 3)
  await hand.open(start)
  for (const changes of [1, 2]) {
    await hand.see(/确认支付¥/)
    await cancelPart(buying)
    await hand.tap(/^确认支付¥/)
    const told = () => day.story.filter((one) => one.includes('支付金额已变动')).length
    await hand.until(`word ${changes} of the new amount`, async () => told() === changes)
    expectThat(!outsideApp(day.page), 'the other app asks for another amount')
    await day.page.getByText('支付金额已变动').waitFor({ state: 'hidden' }) // the same word again is read as one
  }
  const due = partsOf(buying.buyerId).filter(({ status }) => status === 0)
  await hand.tap(/^确认支付¥/)
  await hand.outside('确认支付')
  await hand.see(/支付成功/)
  const paid = paymentsOf(buying).filter(({ payStatus }) => payStatus === 2)
  const total = due.reduce((sum, { payable }) => sum + payable, 0)
  expectThat(paid.length === 1 && paid[0]?.amount === total, `paid ${paid[0]?.amount} for ${total}`)
}

/** A payment that was left open goes on elsewhere: the result page, too, asks about it before it makes another one. */
const asksBeforeRepaying: Guard = async (day, hand) => {
  const buying = await newBuying(day, 'cashier')
  await hand.open(buying.start)
  await hand.tap(/^确认支付¥/)
  await hand.outside('返回商家')
  await hand.see(/尚未完成支付/)
  const [payment] = paymentsOf(buying)
  day.sandbox.control('cashier.set', { paymentNo: payment?.paymentNo, payStatus: 1 })
  letPass(day)
  await hand.tap(/^立即支付$/)
  await hand.see(/支付处理中/)
  expectThat(paymentsOf(buying).length === 1, 'a second payment was made')
}

/** There, too, a changed amount is seen before it is paid, even after a payment for the old one whose answer was lost. */
const repaysSeenAmount: Guard = async (day, hand) => {
  const buying = await newBuying(day, 'cart')
  const start = await orderMore(buying, 3)
  await hand.open(start)
  await hand.tap(/^确认支付¥/)
  await hand.outside('返回商家')
  await hand.see(/尚未完成支付/)
  hand.fail(`POST ${O}/createPayment`, 'lost')
  await hand.tap(/^立即支付$/)
  await hand.until('the lost payment', async () => paymentsOf(buying).length === 2)
  await cancelPart(buying)
  await hand.tap(/^立即支付$/)
  await hand.see(/确认支付¥/)
  expectThat(!outsideApp(day.page), 'the other app asks for another amount')
}

/** Whoever leaves the cashier while the payment is made is not taken to the other app. */
const opensNothingBehind: Guard = async (day, hand) => {
  const buying = await newBuying(day, 'cashier')
  await hand.open('pages/order/list')
  await hand.tap(/^立即支付/)
  hand.fail(`POST ${O}/createPayment`, 'late', 1, 300)
  await hand.tap(/^确认支付¥/)
  await hand.until('the payment', async () => paymentsOf(buying).length === 1)
  await hand.back()
  await day.page.waitForTimeout(600)
  expectThat(!outsideApp(day.page), 'the other app opens for a buyer who has left')
}

/** Whoever has seen his order paid or cancelled may buy the same again at once, however soon he left the app before. */
const forgetsSeenOrders: Guard = async (day, hand) => {
  const buying = await newBuying(day, 'product')
  const made = () => day.story.filter((one) => one.includes('下单成功')).length
  const order = async () => {
    const before = made()
    await hand.open(buying.start)
    await hand.tap(/^立即购买$/)
    await hand.tap(/^支付 ¥/)
    await hand.until('word of the order', async () => made() > before)
    await hand.open(cashierOf(buying))
  }
  await order()
  await hand.tap(/^确认支付¥/)
  await hand.outside('确认支付')
  await hand.see(/支付成功/)
  await order()
  await hand.open('pages/order/list')
  await hand.tap(/^取消订单$/)
  await hand.tap(/^确定取消$/)
  await hand.see(/已取消\s+韩式麻薯/)
  await order()
}

/** The checkout prices the quantity that the buyer sees, however slow the cart's server is. */
const pricesSeenQuantity: Guard = async (day, hand) => {
  const buying = await newBuying(day, 'cart')
  await hand.open(buying.start)
  await hand.see(/结算\([1-9]/)
  const before = db.cart.get(buying.buyerId)?.[0]?.quantity ?? 0
  hand.fail(`POST ${O}/cart/updateQuantity`, 'slow', 1, 400)
  await day.page.getByLabel('增加').first().click()
  await hand.tap(/^结算\([1-9]/)
  await hand.tap(/^支付 ¥/)
  await hand.see(/确认支付¥/)
  const ordered = partsOf(buying.buyerId).flatMap(({ items }) => items)
  const first = ordered.find(({ skuId }) => skuId === buying.skuIds[0])
  expectThat(first?.quantity === before + 1, `ordered ${first?.quantity} where the buyer saw ${before + 1}`)
}

const stories: Guard[] = [
  asksAboutMoney('refuse'),
  asksAboutMoney('502'),
  asksBeforeChangedOrder(`GET ${O}/getOrderSaga`, 'refuse'),
  asksBeforeChangedOrder(`POST ${O}/submitOrder`, 'lost'),
  knowsOrderLeftBehind,
  knowsOrderAfterRestart,
  leadsFromCartToOrder,
  knowsTwoPayments,
  saysPaidElsewhere,
  addsOnce,
  keepsChoiceThroughLogin,
  keepsBuyersApart,
  keepsTabsApart,
  sendsOnce,
  ordersForSeenPrice,
  paysSeenAmount,
  asksBeforeRepaying,
  repaysSeenAmount,
  opensNothingBehind,
  pricesSeenQuantity,
  forgetsSeenOrders,
]
/** Each once. */
export const GUARDS = stories.map((_, i) => i + 1)

const story: Story = async (day) => {
  const play = stories[(day.seed - 1) % stories.length]
  await play?.(day, patientHand(day))
  return undefined
}
export default story
