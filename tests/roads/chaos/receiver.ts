import type { Locator, Page } from 'playwright'
import { address } from '../../../sandbox/families/address'
import { spus } from '../../../sandbox/families/catalog'
import { parts, pay, place, step, type Part } from '../../../sandbox/families/order'
import { named } from '../../../sandbox/kit'
import { price } from '../../../sandbox/order/price'
import { leaveApp, logInAgain, logInOn, look, tapOn } from './hurriedPhone'
import type { BadDay } from './runChaos'

/** A buyer whose goods have arrived, with a hand that types everything once. */
export interface Receiver extends BadDay {
  buyerId: string
  phone: string
  part: Part
  /** by placeholder: what was typed, and must stand there until it has been sent */
  typed: Map<string, string>
}

/** Goods of one shop, paid and received. */
export async function newReceiver(day: BadDay, kinds: number): Promise<Receiver> {
  const { page, sandbox, luck } = day
  const { buyerId, token, phone } = sandbox.control('buyer.create') as { buyerId: string; phone: string; token: string }
  const all = spus().filter((one) => one.status === 4 && one.minOrderQty === 1 && (one.skus[0]?.stockQty ?? 0) > 50)
  const shops = [...new Set(all.map(({ shopId }) => shopId))].map((id) => all.filter(({ shopId }) => shopId === id))
  const goods = luck.pick(shops.filter(({ length }) => length >= kinds)) ?? []
  const lines = goods
    .slice(0, kinds)
    .flatMap(({ skus: [sku] }) => (sku ? { id: sku.id, skuId: sku.id, quantity: 1 } : []))
  const receiver = address(named('demo'), named('address.home'))
  if (!receiver) throw new Error('no address')
  const priced = price(buyerId, lines, { mode: 3, userCouponId: '' })
  const { id } = place({ buyerId, shops: priced.shops, receiver, remark: '', userCouponId: '' })
  const [part] = parts(id)
  if (!part) throw new Error('no order')
  pay(part.id, 1)
  step(part, 8)
  await logInOn(page, { id: buyerId, phone, token })
  return { ...day, buyerId, phone, part, typed: new Map() }
}

/** Calls that go wrong once or twice, each in its own way. */
export function spoil({ sandbox, story, luck: { chance, pick, upTo } }: BadDay, calls: readonly string[]): void {
  for (const match of calls) {
    for (let i = 0; i < 2; i++) {
      if (chance(0.5)) continue
      // only the backend refuses in words
      const as = pick(['slow', 'late', 'lost', 'lost', 'drop', '502', ...(match.includes('https:') ? [] : ['refuse'])])
      sandbox.control('net.fail', { match, as, times: 1, ms: 10 + upTo(150), text: '系统繁忙' })
      story.push(`answer ${as}: ${match}`)
    }
  }
}

/** The page on top; those below it are still there. */
export const inSight = (page: Page): Locator => page.locator('.host-page:not(.host-page--covered)').last()

/** Types once. What was typed before must still be there. */
export async function type({ page, typed, story }: Receiver, placeholder: string, text: string): Promise<void> {
  const field = inSight(page).getByPlaceholder(placeholder)
  const value = await field.inputValue({ timeout: 1000 }).catch(() => undefined)
  if (value === undefined) return // the page has gone
  if (typed.has(placeholder)) {
    if (value !== text) throw new Error(`"${text}" was typed, and now there stands "${value}"`)
    return
  }
  const isThere = await field.fill(text, { timeout: 1000 }).then(
    () => true,
    () => false, // an ended login has taken the page away
  )
  if (!isThere) return
  typed.set(placeholder, text)
  story.push(`type ${text}`)
}

/** Taps the first of these that is there, once or twice; "" when none is. */
export async function tapFirst({ page, story, luck }: BadDay, wanted: readonly RegExp[]): Promise<string> {
  const buttons = await look(page)
  const text = wanted.map((form) => buttons.find((one) => form.test(one))).find(Boolean)
  if (!text) return ''
  const taps = 1 + luck.upTo(1)
  story.push(`tap ${text}${taps > 1 ? ' × 2' : ''}`)
  await tapOn(page, text, taps)
  return text
}

/** Who taps while pages slide may hit the one that is leaving. */
const slides = () =>
  Promise.allSettled(
    [...document.querySelectorAll('.host-page')].flatMap((one) => one.getAnimations()).map((one) => one.finished),
  )

/**
 * Goes on until the goal is reached: `turn` does what the page in sight offers. On the way the app is left, and the login
 * ends up to two times.
 */
export async function getThere(
  receiver: Receiver,
  isThere: () => boolean,
  turn: (path: string, query: URLSearchParams) => Promise<unknown>,
): Promise<string | undefined> {
  const { page, sandbox, story, phone, luck } = receiver
  let logins = 2
  for (let round = 0; round < 250; round++) {
    await page.waitForTimeout(20 + luck.upTo(40))
    await page.evaluate(slides).catch(() => {})
    if (isThere()) return undefined
    const { pathname, searchParams } = new URL(page.url())
    if (await tapFirst(receiver, [/^重新登录$/, /^知道了$/, /^重试$|^重新加载$/])) continue
    if (pathname.startsWith('/pages/login/')) {
      story.push('log in again')
      for (let i = 0; i < 30 && page.url().includes('/pages/login/'); i++) {
        await tapOn(page, /^(重新登录|去登录|知道了)$/, 1) // another late answer may ask over the login page
        await logInAgain(page, phone)
      }
    } else if (logins && luck.chance(0.04)) {
      logins--
      story.push('the login ends')
      sandbox.control('login.expire')
    } else if (luck.chance(0.05)) {
      story.push('leave the app')
      await leaveApp(page, luck.upTo(60))
    } else await turn(pathname, searchParams)
  }
  const seen = await page.evaluate(() => document.body.innerText.replace(/\s+/g, ' ')).catch(() => '')
  return `the buyer does not get there. On the screen: ${seen.slice(-400)}`
}
