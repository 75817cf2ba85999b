import { chromium, type BrowserContext, type Frame, type Page } from 'playwright'
import { findChromium } from '../../scripts/chromium.mjs'
import { lines as cartLines } from '../../sandbox/families/cart'
import { order, partsOf } from '../../sandbox/families/order'
import { spus } from '../../sandbox/families/catalog'
import { db } from '../../sandbox/kit'
import { toCents } from '../../sandbox/money'
import { serveApp, startSandbox } from '../../sandbox/serve'
import { phoneScreen, storedLogin } from './phone'

/**
 * Buyers who want one thing, to buy what is in their cart, on a phone and a network that do their worst: answers come
 * late or never, taps are doubled, the app is left, ended and started again at any moment. Then the network calms down
 * and they finish. Whatever happened, there is one order, paid once, for an amount that stood on the button.
 */

/** Time in the page runs this much faster: waits of the app are short, what it compares with them too. */
const SPEED = 10

function hurry(speed: number) {
  const began = Date.now()
  const realNow = Date.now.bind(Date)
  Date.now = () => began + (realNow() - began) * speed
  const { setTimeout: after, setInterval: every } = window
  window.setTimeout = ((fn: TimerHandler, ms = 0, ...rest: unknown[]) => after(fn, ms / speed, ...rest)) as typeof after
  window.setInterval = ((fn: TimerHandler, ms = 0, ...rest: unknown[]) =>
    every(fn, ms / speed, ...rest)) as typeof every
  let isAway = false
  Object.defineProperty(document, 'hidden', { get: () => isAway })
  window.addEventListener('chaos:away', (event) => {
    isAway = (event as CustomEvent<boolean>).detail
    document.dispatchEvent(new Event('visibilitychange'))
  })
}

/** The texts of all buttons that a finger could reach. A text given is tapped, as often as told. */
function reach({ text, taps }: { text?: string; taps: number }): string[] {
  const isReached = (element: Element) => {
    const { x, y, width, height } = element.getBoundingClientRect()
    return width > 0 && element.contains(document.elementFromPoint(x + width / 2, y + height / 2))
  }
  const textOf = (button: HTMLElement) => button.innerText.replace(/\s+/g, ' ').trim() || button.ariaLabel || ''
  const buttons = [...document.querySelectorAll('button')].filter(isReached)
  const wanted = text !== undefined && buttons.find((button) => textOf(button) === text)
  if (wanted) for (let tap = 0; tap < taps; tap++) wanted.click()
  return buttons.map(textOf)
}

/** Repeatable chance. */
function dice(seed: number) {
  let state = seed * 0x9e3779b9
  const next = () => {
    state = (state + 0x6d2b79f5) | 0
    let t = Math.imul(state ^ (state >>> 15), 1 | state)
    t = (t + Math.imul(t ^ (t >>> 7), 61 | t)) ^ t
    return ((t ^ (t >>> 14)) >>> 0) / 2 ** 32
  }
  return {
    chance: (share: number) => next() < share,
    upTo: (most: number) => Math.floor(next() * (most + 1)),
    pick<T>(list: readonly T[]): T | undefined {
      return list[Math.floor(next() * list.length)]
    },
  }
}
type Dice = ReturnType<typeof dice>

const O = 'apis/order/buyer'
const CALLS = [
  `POST ${O}/checkout/preview`,
  `POST ${O}/submitOrder`,
  `GET ${O}/getOrderSaga`,
  `GET ${O}/orderDetail`,
  `POST ${O}/createPayment`,
  `GET ${O}/cashier/getPaymentResult`,
  'GET apis/user/buyer/address',
]

type Sandbox = Awaited<ReturnType<typeof startSandbox>>

/** Half of the calls go wrong once or twice, each in its own way. */
function spoilNetwork({ control }: Sandbox, { chance, pick, upTo }: Dice): void {
  for (const match of CALLS) {
    for (let i = 0; i < 2; i++) {
      if (chance(0.5)) continue
      const as = pick(['slow', 'late', 'lost', 'drop'])
      control('net.fail', { match, as, times: 1, ms: 10 + upTo(150) })
    }
  }
}

interface Buying {
  page: Page
  url: string
  sandbox: Sandbox
  buyerId: string
  token: string
  confirmation: string
  /** amounts that stood on a pressed pay button, in cents */
  agreed: Set<number>
  story: string[]
}

const callApi = async ({ port }: Sandbox, token: string, path: string, body: object) => {
  const answer = await fetch(`http://127.0.0.1:${port}/api.sandbox.test/${path}`, {
    method: 'POST',
    headers: { 'content-type': 'application/json', authorization: `Bearer ${token}` },
    body: JSON.stringify(body),
  })
  return (await answer.json()).data
}

async function newBuying(page: Page, url: string, sandbox: Sandbox, { upTo, pick }: Dice): Promise<Buying> {
  const buyer = sandbox.control('buyer.create') as { buyerId: string; phone: string; token: string }
  const { buyerId, token } = buyer
  const place = { province: '浙江省', city: '杭州市', district: '西湖区', detailAddress: '文三路1号' }
  for (const receiverName of ['王麦', '林可']) {
    await callApi(sandbox, token, 'apis/user/buyer/address/add', { ...place, receiverName, receiverPhone: buyer.phone })
  }
  for (const coupon of ['free', 'amount']) {
    sandbox.control('coupon.give', { buyerId, coupon: db.names[`coupon.${coupon}`] })
  }
  const goods = spus().filter((one) => one.status === 4 && one.minOrderQty === 1 && (one.skus[0]?.stockQty ?? 0) > 50)
  for (let line = 0; line <= upTo(2); line++) {
    await callApi(sandbox, token, `${O}/cart/add`, { skuId: pick(goods)?.skus[0]?.id, quantity: 1 + upTo(3) })
  }
  const ids = (db.cart.get(buyerId) ?? []).map(({ id }) => id)
  const login = storedLogin({ id: buyerId, phone: buyer.phone, token })
  await page.evaluate((entries) => {
    localStorage.clear()
    for (const { name, value } of entries) localStorage.setItem(name, value)
  }, login)
  const confirmation = `pages/order/confirm?cartItemIds=${ids.join()}`
  return { page, url, sandbox, buyerId, token, confirmation, agreed: new Set(), story: [] }
}

/** Half of the buyers begin at the cashier, so that its mishaps get their share. */
async function orderByApi({ sandbox, buyerId, token, confirmation, agreed }: Buying): Promise<string> {
  const addressId = db.address.get(buyerId)?.[0]?.addressId
  const body = { source: 1, cartItemIds: confirmation.replace(/.*=/, '').split(','), addressId }
  const preview = await callApi(sandbox, token, `${O}/checkout/preview`, body)
  const { promotionQuoteToken, payableAmount: expectedAmount } = preview
  const order = { ...body, promotionQuoteToken, expectedAmount, requestId: 'a' }
  const { orderId } = await callApi(sandbox, token, `${O}/submitOrder`, order)
  agreed.add(toCents(expectedAmount))
  return `pages/payment/index?orderId=${orderId}`
}

/** Where "pay" leads among the buyer's orders: to one shop's part. "" when there is nothing to pay. */
function cashierOf({ buyerId }: Buying): string {
  const due = partsOf(buyerId).find(({ status }) => status === 0)
  return due ? `pages/payment/index?orderId=${due.orderId}&subOrderId=${due.id}&paymentTarget=SUB_ORDER` : ''
}

const outsideApp = (page: Page): Frame | undefined => page.frames().find((frame) => frame.url().includes('pay.sandbox'))

const look = (page: Page): Promise<string[]> => page.evaluate(reach, { taps: 0 }).catch(() => [])

async function tap({ page, agreed, story }: Buying, text: string, taps = 1): Promise<void> {
  const [, amount] = /支付 ?¥([\d.]+)$/.exec(text) ?? []
  if (amount) agreed.add(toCents(Number(amount)))
  story.push(`tap ${text}${taps > 1 ? ` × ${taps}` : ''}`)
  await page.evaluate(reach, { text, taps }).catch(() => {})
}

async function restart({ page, url, story }: Buying, path: string): Promise<void> {
  story.push(`start at ${path || 'home'}`)
  // the app may just be on its way to another page itself
  await page.goto(url + path).catch(() => page.goto(url + path))
}

const away = (page: Page, isAway: boolean) =>
  page.evaluate((detail) => window.dispatchEvent(new CustomEvent('chaos:away', { detail })), isAway).catch(() => {})

/** In the other app. The amount there is what the buyer pays, so it must be one that they agreed to. */
async function atOutsideCashier(buying: Buying, frame: Frame, choice: string): Promise<string | undefined> {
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
const FORWARD = [/^知道了$/, /^确认$/, /^确定$/, /支付 ?¥/, /^(立即支付|重新支付|重新查询|重试)$/]
const forward = (buttons: string[]) => FORWARD.map((form) => buttons.find((one) => form.test(one))).find(Boolean)

/** Ways out of the purchase, and those that lead deep into the address book. */
const isDetour = (text: string) => !/返回|查看订单|首页|删除|新建|编辑|复制|默认地址/.test(text)

/** A hurried buyer on a bad day: mostly forward, with detours, double taps and looks at other apps. */
async function muddle(buying: Buying, { chance, pick, upTo }: Dice): Promise<string | undefined> {
  const { page, sandbox, buyerId, story } = buying
  for (let step = 0; step < 24; step++) {
    await page.waitForTimeout(20 + upTo(60))
    const frame = outsideApp(page)
    if (frame && chance(0.8)) {
      const choice = pick(['确认支付', '支付失败', '处理中', '处理中', '返回商家']) ?? ''
      const problem = await atOutsideCashier(buying, frame, choice)
      if (problem) return problem
    } else if (chance(0.15)) {
      story.push('leave the app')
      await away(page, true)
      await page.waitForTimeout(upTo(60))
      await away(page, false)
    } else if (chance(0.04)) {
      const skuId = pick(db.cart.get(buyerId) ?? [])?.skuId
      const price = 10 + upTo(90)
      if (skuId) sandbox.control('product.set', { skuId, price })
      if (skuId) story.push(`the merchant asks ¥${price} for one of the goods`)
    } else if (chance(0.06)) {
      await restart(buying, pick(['', buying.confirmation, cashierOf(buying)]) ?? '')
    } else {
      const buttons = await look(page)
      const text = chance(0.65) ? forward(buttons) : pick(buttons.filter(isDetour))
      if (text === '重新查询' && chance(0.4))
        await restart(buying, cashierOf(buying)) // why not pay again?
      else if (text) await tap(buying, text, 1 + upTo(2))
    }
  }
  return undefined
}

/** With a good network the buyer gets there, from wherever the mishaps have led them. */
async function finish(buying: Buying): Promise<string | undefined> {
  const { page, sandbox, buyerId, confirmation, story } = buying
  let idle = 0
  for (let step = 0; step < 150; step++) {
    for (const { paymentNo, ...payment } of db.payment.payments.values()) {
      const isWaiting = payment.buyerId === buyerId && payment.payStatus === 1
      if (isWaiting) sandbox.control('cashier.set', { paymentNo, payStatus: 2 }) // the bank has made up its mind
    }
    const bought = partsOf(buyerId)
    const isPaid = bought.length > 0 && bought.every(({ status }) => status === 1)
    const text = await page.evaluate(() => document.body.innerText).catch(() => '')
    const frame = outsideApp(page)
    const buttons = await look(page)
    const next = forward(buttons)
    if (isPaid && !frame && (text.includes('支付成功') || !/收银台|支付结果/.test(text))) return undefined
    if (frame) {
      const problem = await atOutsideCashier(buying, frame, '确认支付')
      if (problem) return problem
    } else if (next) await tap(buying, next)
    if (frame || next) idle = 0
    else if (++idle > 25) {
      // nothing here leads on: the order waits among the buyer's orders, or the goods in the cart
      if (isPaid && !text.includes('订单待接单')) return `the order is paid, and the app says: ${text}`
      if (isPaid) return undefined
      await restart(buying, cashierOf(buying) || confirmation)
      idle = 0
    }
    await page.waitForTimeout(30)
  }
  story.push(`last seen: ${(await look(page)).join(' | ')}`)
  return 'the buyer does not get to a paid order'
}

/** What must be true whatever has happened. */
function judge({ buyerId, agreed, confirmation }: Buying): string | undefined {
  const all = partsOf(buyerId)
  const orderIds = [...new Set(all.map(({ orderId }) => orderId))]
  if (orderIds.length !== 1) return `${orderIds.length} orders for one purchase`
  const total = all.reduce((sum, { payable }) => sum + payable, 0)
  if (!agreed.has(total)) return `the order costs ${total / 100}, which was on no button`
  const payments = [...db.payment.payments.values()].filter((one) => one.buyerId === buyerId)
  if (payments.some(({ payStatus }) => payStatus === 4)) return 'money was taken twice'
  const charged = payments.filter(({ payStatus }) => payStatus === 2)
  if (charged.reduce((sum, { amount }) => sum + amount, 0) !== total) return 'the payments are not what the order costs'
  if (cartLines(buyerId, confirmation.split(/[=,]/)).length) return 'the ordered goods are still in the cart'
  return order(orderIds[0] ?? '') ? undefined : 'the order is gone'
}

async function run(
  context: BrowserContext,
  url: string,
  sandbox: Sandbox,
  seed: number,
): Promise<ChaosFailure | undefined> {
  const page = await context.newPage()
  let story: string[] = []
  try {
    await page.goto(url)
    const luck = dice(seed)
    const buying = await newBuying(page, url, sandbox, luck)
    story = buying.story
    const start = luck.chance(0.5) ? buying.confirmation : await orderByApi(buying)
    spoilNetwork(sandbox, luck)
    await restart(buying, start)
    let problem = await muddle(buying, luck)
    sandbox.control('net.clear')
    problem ??= (await finish(buying)) ?? judge(buying)
    return problem ? { seed, problem, story } : undefined
  } catch (failure) {
    return { seed, problem: String(failure), story }
  } finally {
    sandbox.control('net.clear')
    await page.close()
  }
}

export interface ChaosFailure {
  seed: number
  problem: string
  story: string[]
}

/** Runs the seeds one after the other in the built app; `onRun` hears of each. */
export async function runChaos(
  seeds: readonly number[],
  onRun: (failure?: ChaosFailure) => void = () => {},
): Promise<ChaosFailure[]> {
  const sandbox = await startSandbox()
  const app = await serveApp({ sandbox })
  const browser = await chromium.launch({ executablePath: findChromium() })
  const context = await browser.newContext(phoneScreen)
  await context.addInitScript(hurry, SPEED)
  const failures: ChaosFailure[] = []
  try {
    for (const seed of seeds) {
      const failure = await run(context, app.url, sandbox, seed)
      if (failure) failures.push(failure)
      onRun(failure)
    }
  } finally {
    await browser.close()
    await app.close()
    await sandbox.close()
  }
  return failures
}
