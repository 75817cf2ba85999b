import type { Frame, Page } from 'playwright'
import { buyer } from '../../../../sandbox/families/login'
import { partsOf } from '../../../../sandbox/families/order'
import { db } from '../../../../sandbox/kit'
import { toCents } from '../../../../sandbox/money'
import type { Dice } from '../dice'
import { leaveApp, logInAgain, logInOn, look, outsideApp, saysFailed, setAway, tapOn } from '../hurriedPhone'
import { befall, emptyStorage, letPass, spoil, type Mishap } from '../mishaps'
import { cashierOf, isPaid, judge, newBuying, type Buying } from '../purchase'
import type { Story } from '../runChaos'

/**
 * Buyers who want one thing once, on a phone and a network that do their worst: answers come late or never, taps are
 * doubled, prices change, the login ends, the app is left, ended, started again, opened in a second tab and on another
 * phone at any moment. Then they calm down and finish, through what is left of the mishaps. Whatever happened, `judge` says what must
 * be true.
 */

const CALLS = [
  'POST apis/order/buyer/checkout/preview',
  'POST apis/order/buyer/submitOrder',
  'GET apis/order/buyer/getOrderSaga',
  'GET apis/order/buyer/orderDetail',
  'POST apis/order/buyer/createPayment',
  'GET apis/order/buyer/cashier/getPaymentResult',
  'GET apis/user/buyer/address',
]

async function tap({ page, agreed, story }: Buying, text: string, taps = 1): Promise<void> {
  const [, amount] = /支付 ?¥([\d.]+)$/.exec(text) ?? []
  if (amount) agreed.add(toCents(Number(amount)))
  story.push(`tap ${text}${taps > 1 ? ` × ${taps}` : ''}`)
  await tapOn(page, text, taps)
}

async function restart({ page, url, story }: Buying, path: string): Promise<void> {
  story.push(`start at ${path || 'home'}`)
  // the app may just be on its way to another page itself
  await page.goto(url + path).catch(() => page.goto(url + path))
}

/** The buyer goes on in another tab, at first with a new one, and leaves this one as it stands. */
async function changeTab(buying: Buying, path: string): Promise<void> {
  const other = buying.page
    .context()
    .pages()
    .find((tab) => tab !== buying.page)
  buying.story.push(other ? 'back to the other tab' : 'another tab')
  await setAway(buying.page, true)
  buying.page = other ?? (await buying.page.context().newPage())
  await buying.page.bringToFront()
  await setAway(buying.page, false)
  if (!other) await restart(buying, path)
}

/** The buyer goes on with his other phone, from what he finds there, and leaves this one as it stands. */
async function changePhone(buying: Buying, other?: Page): Promise<Page> {
  const { page: left, buyerId, token, story } = buying
  story.push(other ? 'back to the first phone' : 'another phone')
  await left.waitForTimeout(200) // what is on its way has arrived
  settleWaiting(buying) // the other phone knows of no payment here, and nobody pays there what he has just paid
  letPass(buying)
  await setAway(left, true)
  buying.page = other ?? (await buying.openPhone())
  if (!other) await logInOn(buying.page, { id: buyerId, phone: buyer(buyerId)?.phone ?? '', token })
  await setAway(buying.page, false)
  await restart(buying, cashierOf(buying) || (partsOf(buyerId).length ? 'pages/order/list' : buying.start))
  return left
}

/** What lies over everything else, a login page too. */
const NOTICE = /^(我?知道了|重新登录|去登录)$/

/** True on the way through the login, which takes some steps. */
async function logIn({ page, story, buyerId }: Buying): Promise<boolean> {
  if (!page.url().includes('pages/login/')) return false
  if ((await look(page)).some((text) => NOTICE.test(text))) return false
  story.push('log in')
  await emptyStorage(page) // who has no room can't log in
  await logInAgain(page, buyer(buyerId)?.phone ?? '').catch(() => {})
  await page.waitForTimeout(200)
  return true
}

/** Two tabs may each have the other app open. Whoever has paid in the newer one does not pay in the older one too. */
function isOvertaken({ buyerId }: Buying, frame: Frame): boolean {
  const own = [...db.payment.payments.values()].filter((one) => one.buyerId === buyerId)
  const at = own.findIndex(({ paymentNo }) => decodeURIComponent(frame.url()).includes(paymentNo))
  return at >= 0 && own.slice(at + 1).some(({ payStatus }) => payStatus === 1 || payStatus === 2)
}

/** In the other app. The amount there is what the buyer pays, so it must be one that they agreed to. */
async function atOutsideCashier(buying: Buying, frame: Frame, wish: string): Promise<string | undefined> {
  const choice = isOvertaken(buying, frame) ? '返回商家' : wish
  const amount = await frame.evaluate(() => document.querySelector('h1')?.innerText ?? '').catch(() => '')
  if (!amount) return undefined
  buying.story.push(`other app: ${choice} ${amount}`)
  await frame
    .evaluate((text) => [...document.querySelectorAll('button')].find((one) => one.innerText === text)?.click(), choice)
    .catch(() => {})
  const cents = toCents(Number(amount.replace(/[^\d.]/g, '')))
  return buying.agreed.has(cents) ? undefined : `the other app asks for ${amount}, which was on no button`
}

/** What leads on to a paid order, most urgent first. */
const FORWARD = [
  NOTICE,
  /^确认$/,
  /^确定$/,
  /支付 ?¥/,
  /^(结算\([1-9].*|立即购买)$/,
  /^(立即支付.*|重新支付|重新查询|重试)$/, // among the orders with the time that is left
  /^查看订单$/,
]
const forward = (buttons: string[]) => FORWARD.map((form) => buttons.find((one) => form.test(one))).find(Boolean)

/** For a buyer who has looked among the orders and found none. */
const insist = (buttons: string[]) => buttons.find((one) => one === '继续提交')

/** Another way to pay, another address or coupon, and buttons that are busy. */
const DETOUR = /微信|支付宝|关闭|中\.\.\.$|文三路|收货物地址|优惠券|元 /

const MISHAPS: Mishap[] = ['log out', 'clear the cache', 'the storage is full', 'the phone corrects its clock']

/** A login or a cleared cache has led away from the purchase. The cart is a tap away, without a new start. */
async function wayBack(buying: Buying, path: string): Promise<void> {
  if (buying.start === 'pages/cart/index') return tap(buying, '购物车')
  return restart(buying, path)
}
const isAstray = ({ page }: Buying) => /pages\/(home\/index|user\/)/.test(page.url())

/** A hurried buyer on a bad day: mostly forward, with detours, double taps and looks at other apps. */
async function muddle(buying: Buying, { chance, pick, upTo }: Dice): Promise<string | undefined> {
  const { sandbox, story, isBuyNow, skuIds, buyerId } = buying
  /** Goods bought at once are in no cart that an order could empty: begun anew after this it is another purchase. */
  let isOrdered = false
  let isLoginEnded = false
  /** What the phone had no room for is forgotten with the app: then the buyer keeps it open. */
  let isFull = false
  let otherPhone: Page | undefined
  for (let step = 0; step < 24; step++) {
    const { page } = buying
    const anywhere = () => pick(['', isOrdered ? '' : buying.start, cashierOf(buying)]) ?? ''
    await page.waitForTimeout(20 + upTo(60))
    const frame = outsideApp(page)
    if (await logIn(buying)) continue
    if (frame && chance(0.8)) {
      const choice = pick(['确认支付', '支付失败', '处理中', '处理中', '返回商家']) ?? ''
      const problem = await atOutsideCashier(buying, frame, choice)
      if (problem) return problem
    } else if (isAstray(buying) && !isFull && chance(0.7)) {
      await wayBack(buying, anywhere())
    } else if (chance(0.15)) {
      story.push('leave the app')
      await leaveApp(page, upTo(60))
    } else if (chance(0.04)) {
      const price = 10 + upTo(90)
      story.push(`the merchant asks ¥${price} for one of the goods`)
      sandbox.control('product.set', { skuId: pick(skuIds), price })
    } else if (chance(0.07)) {
      const mishap = pick(MISHAPS) ?? 'log out'
      isFull ||= mishap === 'the storage is full'
      await befall(buying, mishap)
    } else if (!isFull && chance(0.06)) {
      await restart(buying, anywhere())
    } else if (!isFull && chance(0.05)) {
      await changeTab(buying, anywhere())
    } else if (!isFull && chance(0.04)) {
      otherPhone = await changePhone(buying, otherPhone)
    } else if (!isLoginEnded && chance(0.03)) {
      isLoginEnded = true
      story.push('the login ends')
      sandbox.control('login.revoke', { phone: buyer(buyerId)?.phone })
    } else {
      const buttons = await look(page)
      isOrdered ||= isBuyNow && buttons.some((text) => text.startsWith('确认支付'))
      const detours = buttons.filter((text) => DETOUR.test(text))
      const text = chance(0.65) ? forward(buttons) : pick(detours)
      const isImpatient = text === '重新查询' && chance(0.4)
      if (isImpatient) await restart(buying, cashierOf(buying))
      else if (text) await tap(buying, text, 1 + upTo(2))
    }
  }
  return undefined
}

/** Payments that were left waiting end well. */
function settleWaiting({ sandbox, buyerId }: Buying): void {
  for (const { paymentNo, payStatus, ...payment } of db.payment.payments.values()) {
    if (payment.buyerId === buyerId && payStatus === 1) sandbox.control('cashier.set', { paymentNo, payStatus: 2 })
  }
}

async function keepOneTab({ page }: Buying): Promise<Page> {
  const others = page
    .context()
    .pages()
    .filter((tab) => tab !== page)
  await Promise.all(others.map((tab) => tab.close()))
  return page
}

/** A patient buyer gets there, from wherever the mishaps have led them. */
async function finish(buying: Buying): Promise<string | undefined> {
  const { start, story } = buying
  const page = await keepOneTab(buying)
  let idle = 0
  let hasLooked = false
  for (let step = 0; step < 400; step++) {
    settleWaiting(buying)
    if (await logIn(buying)) continue
    const text = await page.evaluate(() => document.body.innerText).catch(() => '')
    const frame = outsideApp(page)
    const isDone = isPaid(buying) && !frame
    if (isDone && (/支付成功|订单已支付/.test(text) || !/收银台|支付结果/.test(text))) return undefined
    const buttons = await look(page)
    const isMissing = hasLooked && !partsOf(buying.buyerId).length
    const next = (isMissing && insist(buttons)) || forward(buttons)
    hasLooked ||= text.includes('我的订单')
    if (frame) {
      const problem = await atOutsideCashier(buying, frame, '确认支付')
      if (problem) return problem
    } else if (next) await tap(buying, next)
    idle = frame || next ? 0 : idle + 1
    if (idle > (isAstray(buying) ? 3 : 25)) {
      if (isDone) return `the order is paid, and the app says: ${text}`
      await restart(buying, cashierOf(buying) || start) // the order waits among the buyer's orders
      idle = 0
    }
    await page.waitForTimeout(30)
  }
  story.push(`last seen: ${(await look(page)).join(' | ')}`)
  return 'the buyer does not get to a paid order'
}

async function findOrder(buying: Buying): Promise<string | undefined> {
  await restart(buying, 'pages/order/list')
  const paid = buying.page.locator('.order-card', { hasText: '待接单' })
  const count = partsOf(buying.buyerId).length
  for (let step = 0; step < 300; step++) {
    if ((await paid.count()) >= count) return undefined
    if (await logIn(buying)) continue
    await tapOn(buying.page, /^(我?知道了|重新登录|去登录|重试)$/, 1)
    await buying.page.waitForTimeout(50)
  }
  return 'the buyer does not find the paid order'
}

/** What the app says of the order is held against the server's. */
function listen(buying: Buying): void {
  buying.onTold((text) => {
    const isThere = partsOf(buying.buyerId).length > 0
    if (text.startsWith('下单成功') && !isThere) return `"${text}", and there is no order`
    return text.includes('订单') && saysFailed(text) && isThere ? `"${text}", and there is an order` : undefined
  })
}

const story: Story = async (day) => {
  const buying = await newBuying(day)
  listen(buying)
  spoil(buying, CALLS)
  await restart(buying, buying.start)
  return (await muddle(buying, day.luck)) ?? (await finish(buying)) ?? judge(buying) ?? (await findOrder(buying))
}
export default story
