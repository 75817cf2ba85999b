import { buyer } from '../../../../sandbox/families/login'
import { partsOf } from '../../../../sandbox/families/order'
import { db } from '../../../../sandbox/kit'
import { logInByHand, look, outsideApp, tapOn } from '../hurriedPhone'
import { cashierOf, newBuying, type Buying } from '../purchase'
import type { BadDay, Story } from '../runChaos'

/**
 * One fixed story for each thing that keeps a buyer's money, order or choice safe: without it, its story fails. The
 * seed chooses the story (`npm run chaos -- guards 3` plays the third).
 */

const O = 'apis/order/buyer'

/** A buyer who waits until he sees what he is looking for. */
function handOf(day: BadDay) {
  const { page, url, sandbox, story } = day
  const until = async <T>(what: string, find: () => Promise<T | undefined | false>): Promise<T> => {
    for (let look = 0; look < 200; look++) {
      const found = await find()
      if (found) return found
      await page.waitForTimeout(30)
    }
    const text = await page.evaluate(() => document.body.innerText.replace(/\s+/g, ' ')).catch(() => '')
    throw new Error(`${what} does not come. On the screen: ${text.slice(-300)}`)
  }
  return {
    until,
    async tap(wanted: RegExp, taps = 1): Promise<void> {
      const text = await until(`a button ${wanted}`, async () => (await look(page)).find((one) => wanted.test(one)))
      story.push(`tap ${text}`)
      await tapOn(page, text, taps)
    },
    see: (wanted: RegExp) =>
      until(`the text ${wanted}`, () => page.evaluate(() => document.body.innerText).then((text) => wanted.test(text))),
    async open(path: string): Promise<void> {
      story.push(`start at ${path}`)
      await page.goto(url + path)
    },
    back: () => page.evaluate(() => history.back()),
    /** in the other app, once it has opened */
    async outside(choice: string): Promise<void> {
      const frame = await until('the other app', async () => outsideApp(page))
      await frame.getByText(choice, { exact: true }).click()
      story.push(`other app: ${choice}`)
      await until('the way back', async () => !outsideApp(page))
    },
    fail: (call: string, as: string, times = 1, ms = 0) =>
      void sandbox.control('net.fail', { match: call, as, times, ms, text: '系统繁忙' }),
    heal: () => void sandbox.control('net.clear'),
  }
}
type Hand = ReturnType<typeof handOf>

const ordersOf = ({ buyerId }: Buying) => new Set(partsOf(buyerId).map(({ orderId }) => orderId)).size
const paymentsOf = ({ buyerId }: Buying) => [...db.payment.payments.values()].filter((one) => one.buyerId === buyerId)

function expectThat(isTrue: boolean, problem: string): void {
  if (!isTrue) throw new Error(problem)
}

/** A payment that its own app still works on. */
async function leaveProcessing(hand: Hand): Promise<void> {
  await hand.tap(/^确认支付¥/)
  await hand.outside('处理中')
  await hand.see(/支付处理中/)
}

type Guard = (day: BadDay, hand: Hand) => Promise<void>

/** An error is no answer about the money: the buyer decides, and a payment under way bars another one. */
const asksAboutMoney =
  (as: string): Guard =>
  async (day, hand) => {
    const buying = await newBuying(day, 'cashier')
    await hand.open(buying.start)
    await leaveProcessing(hand)
    await hand.open(cashierOf(buying))
    hand.fail(`GET ${O}/cashier/getPaymentResult`, as, 2)
    await hand.tap(/^确认支付¥/)
    await hand.see(/继续支付/)
    await hand.tap(/^重新查询$/)
    await hand.see(/继续支付/)
    hand.heal()
    await hand.tap(/^重新查询$/)
    await hand.see(/支付处理中/)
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
  hand.fail(`POST ${O}/submitOrder`, 'late', 1, 600)
  await hand.tap(/^支付 ¥/)
  await hand.see(/提交中/)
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

/** One payment under way does not make the app forget that of another order. */
const knowsTwoPayments: Guard = async (day, hand) => {
  const first = await newBuying(day, 'cashier')
  const second = await first.orderMore()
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
  const other = handOf({ ...day, page: tab })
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
  await hand.tap(/^知道了$/)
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
  await hand.tap(/25kg/)
  await hand.tap(/^(立即购买|确认购买)$/)
  await hand.tap(/^去登录$/)
  await logInByHand(day.page, buyer(buyerId)?.phone ?? '')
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
]

const story: Story = async (day) => {
  const play = stories[(day.seed - 1) % stories.length]
  await play?.(day, handOf(day))
  return undefined
}
export default story
