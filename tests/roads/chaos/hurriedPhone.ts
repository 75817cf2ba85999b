import type { Frame, Page } from 'playwright'
import { startAt, storedLogin, type Buyer } from '../phone'

/** Time in the page runs this much faster: waits of the app are short, what it compares with them too. */
export const SPEED = 10

export function hurry(speed: number) {
  const began = Date.now()
  const realNow = Date.now.bind(Date)
  let ahead = 0
  Date.now = () => began + (realNow() - began) * speed + ahead
  const steadyNow = performance.now.bind(performance)
  performance.now = () => steadyNow() * speed
  window.addEventListener('chaos:clock', (event) => (ahead += (event as CustomEvent<number>).detail))
  const { setTimeout: after, setInterval: every } = window
  /** After more than that the app gives up on an answer, which comes no sooner because the phone is in a hurry. */
  const PATIENCE = 10_000
  window.setTimeout = ((fn: TimerHandler, ms = 0, ...rest: unknown[]) =>
    after(fn, ms > PATIENCE ? ms : ms / speed, ...rest)) as typeof after
  window.setInterval = ((fn: TimerHandler, ms = 0, ...rest: unknown[]) =>
    every(fn, ms / speed, ...rest)) as typeof every
  const { animate } = Element.prototype
  Element.prototype.animate = function (...motion) {
    const animation = animate.apply(this, motion) // a page that slides in bars double taps for as long as that takes
    animation.playbackRate = speed
    return animation
  }
  let isAway = false
  Object.defineProperty(document, 'hidden', { get: () => isAway })
  window.addEventListener('chaos:away', (event) => {
    isAway = (event as CustomEvent<boolean>).detail
    document.dispatchEvent(new Event('visibilitychange'))
  })
}

/** In the page: tells of each toast and dialog as it comes up. */
export function reportNotices() {
  const told = new WeakMap<Element, string>()
  const tell = (window as unknown as { chaosTold: (text: string) => Promise<void> }).chaosTold
  new MutationObserver(() => {
    for (const notice of document.querySelectorAll('.notice:not(:has(.spinner)), .van-dialog')) {
      const parts = notice.querySelectorAll('span, .van-dialog__header, .van-dialog__message')
      const texts = [...parts].filter((one) => !one.closest('button')).map((one) => one.textContent?.trim())
      const text = texts.filter(Boolean).join(': ')
      if (!text || told.get(notice) === text) continue
      told.set(notice, text)
      void tell(text)
    }
  }).observe(document, { childList: true, characterData: true, subtree: true })
}

/** Says that what was sent has not been done. That something did not load or upload is another matter. */
export const saysFailed = (text: string): boolean =>
  /(?<!连接|打开|加载|获取|查询|刷新|解析|上传|试算|位置|定位|登录)失败/.test(text)

interface Taps {
  wanted?: string | RegExp
  taps: number
  /** what he doesn't take for a button */
  dead?: string
}

/** The texts of all buttons that a finger could reach. One that is wanted is tapped, as often as told. */
function reach({ wanted, taps, dead = ':disabled' }: Taps): string[] {
  const isReached = (element: Element) => {
    const { x, y, width, height } = element.getBoundingClientRect()
    if (width === 0 || element.matches(dead)) return false
    return element.contains(document.elementFromPoint(x + width / 2, y + height / 2))
  }
  const textOf = (button: HTMLElement) => button.innerText.replace(/\s+/g, ' ').trim() || button.ariaLabel || ''
  const buttons = [...document.querySelectorAll<HTMLElement>('button, .coupon-card')].filter(isReached)
  const isWanted = (button: HTMLElement) =>
    typeof wanted === 'string' ? textOf(button) === wanted : wanted?.test(textOf(button))
  const found = buttons.find(isWanted)
  if (found) for (let tap = 0; tap < taps; tap++) found.click()
  return buttons.map(textOf)
}

/** What a finger could tap now. */
export const look = (page: Page): Promise<string[]> => page.evaluate(reach, { taps: 0 }).catch(() => [])

/** A countdown changes a button's text meanwhile: then a pattern finds it. Answers with all that he could tap. */
export const tapOn = (page: Page, wanted: string | RegExp, taps: number, dead?: string): Promise<string[]> =>
  page.evaluate(reach, { wanted, taps, dead }).catch(() => [])

/** Another app or tab lies over the page, or no longer does. */
export const setAway = (page: Page, isAway: boolean): Promise<unknown> =>
  page.evaluate((detail) => window.dispatchEvent(new CustomEvent('chaos:away', { detail })), isAway).catch(() => {})

/** The phone is in Hangzhou, and says so. */
export async function showPlace(page: Page): Promise<void> {
  await page.context().grantPermissions(['geolocation'])
  await page.context().setGeolocation({ longitude: 120.15, latitude: 30.28 })
}

/** The buyer looks at another app for a moment. */
export async function leaveApp(page: Page, ms: number): Promise<void> {
  await setAway(page, true)
  await page.waitForTimeout(ms)
  await setAway(page, false)
}

/** The page that plays the other app, while it is open. */
export const outsideApp = (page: Page): Frame | undefined =>
  page.frames().find((frame) => frame.url().includes('pay.sandbox'))

/**
 * The phone forgets everything and holds this buyer's login; the app finds it at its next start. One that runs would see
 * another buyer there, and start anew by itself.
 */
export async function logInOn(page: Page, buyer: Buyer): Promise<void> {
  await startAt(page, new URL('/static/pages/payment/wechat.svg', page.url()).href)
  await page.evaluate((entries) => {
    localStorage.clear()
    for (const { name, value } of entries) localStorage.setItem(name, value)
  }, storedLogin(buyer))
}

/** From the login page on; every code is 123456. */
export async function logInByHand(page: Page, phone: string): Promise<void> {
  const soon = { timeout: 15_000 }
  const tap = (name: string) => page.getByRole('button', { name, exact: true }).click(soon)
  const [checkbox, field] = [page.getByRole('checkbox'), page.getByPlaceholder('请输入手机号')]
  await checkbox.or(field).first().waitFor(soon)
  if (await checkbox.count()) {
    await checkbox.click(soon)
    await page.getByRole('button', { name: '手机号登录' }).click(soon)
  }
  await field.fill(phone, soon)
  await tap('获取验证码')
  await page.getByPlaceholder('请输入验证码').fill('123456', soon)
  await tap('登录')
}

/**
 * The same amid mishaps: does what the login page on the screen asks for, one page at a call. The sandbox takes the code
 * of every SMS unasked.
 */
export async function logInAgain(page: Page, phone: string): Promise<void> {
  await tapOn(page, '取消', 1) // a question that came up while the login page was on its way
  if (!page.url().includes('/pages/login/phone')) {
    const consent = page.getByRole('checkbox', { name: '我已阅读并同意' }).last()
    const isGiven = (await consent.getAttribute('aria-checked', { timeout: 1000 }).catch(() => null)) === 'true'
    if (!isGiven) await tapOn(page, '我已阅读并同意', 1)
    return void (await tapOn(page, '手机号登录', 1))
  }
  for (const [placeholder, text] of Object.entries({ 请输入手机号: phone, 请输入验证码: '123456' })) {
    // the page that follows may ask for a number too
    const field = page.locator('form', { hasText: '登录' }).getByPlaceholder(placeholder).last()
    await field.fill(text, { timeout: 1000 }).catch(() => {})
  }
  await tapOn(page, '登录', 1)
  await page.waitForTimeout(200)
}
