/*
 * Measures the order list with some 500 orders: the work of a scrolled frame among the first pages
 * and among all of them, then the work of the running countdowns while nobody touches the page.
 * Orders are placed straight into the sandbox's data before the app opens. One page serves all
 * measurements, and their order matters: the short list has to be measured before everything is
 * loaded, and requests are counted only after that.
 */
import { chromium, type Page } from 'playwright'
import { parts, pay, place } from '../sandbox/families/order'
import { MINUTE, named } from '../sandbox/kit'
import { seedOrders } from '../sandbox/seed/orders'
import { serveApp, startSandbox } from '../sandbox/serve'
import { buildApp } from '../scripts/build.mjs'
import { findChromium } from '../scripts/chromium.mjs'
import { meter } from './shared/meter'

const ORDERS = 500

/** Every tenth one stays unpaid, with its time running. */
function placeOrders() {
  const buyerId = named('demo')
  const wanted = seedOrders().map(({ shops, receiver }) => ({ buyerId, shops, receiver, remark: '', userCouponId: '' }))
  // Counts the parts that an order splits into, not the orders. The limit is checked after each
  // pass through the seeded orders, so the total can end a little above 500.
  for (let placed = 0; placed < ORDERS;) {
    for (const order of wanted) {
      // The count goes up first, so numbers 10, 20, 30 and so on stay unpaid, which makes 50 among
      // 500.
      for (const { id } of parts(place(order).id)) if (++placed % 10) pay(id, 2)
    }
  }
}

async function logIn(sandboxPort: number) {
  const answer = await fetch(`http://127.0.0.1:${sandboxPort}/api.sandbox.test/apis/buyer/auth/login`, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify({ phone: '13800138000', verifyCode: '123456' }),
  })
  const { data } = await answer.json()
  return { token: data.token, user_info: JSON.stringify({ userId: data.userId, userType: 1, username: '' }) }
}

/** Moves a quarter of a screen in each frame, down and up again. */
const scroll = (page: Page, frames: number) =>
  page.locator('.orders').evaluate(async (area, frames) => {
    // The farthest that the area can scroll. The list must be longer than the screen: with 0 here
    // the remainder below would be NaN.
    const end = area.scrollHeight - area.clientHeight
    for (let way = 0, i = 0; i < frames; i++) {
      await new Promise(requestAnimationFrame)
      way = (way + area.clientHeight / 4) % (2 * end)
      // Folds a steadily growing way into a movement down and back up. With an end of 1000, a way
      // of 800 stands at 800 going down, and 1200 stands at 800 again going up.
      area.scrollTop = way < end ? way : 2 * end - way
    }
  }, frames)

async function loadAll(page: Page) {
  const end = page.getByText('没有更多订单了')
  // The closing line appears when no further page is to come; until then each jump to the bottom
  // calls for the next one.
  while (!(await end.count())) {
    await page.locator('.orders').evaluate((area) => (area.scrollTop = area.scrollHeight))
    await page.waitForTimeout(20)
  }
}

export async function run(): Promise<{ name: string; value: string }[]> {
  await buildApp()
  const sandbox = await startSandbox()
  sandbox.control('clock.advance', { ms: 30 * MINUTE }) // no seeded order runs out of time meanwhile
  placeOrders()
  const served = await serveApp({ sandbox })
  // Each value is encoded as JSON once more for the storage, so user_info, already a JSON text, is
  // encoded twice.
  const login = Object.entries(await logIn(sandbox.port)).map(([name, value]) => ({
    name,
    value: JSON.stringify(value),
  }))
  const browser = await chromium.launch({ executablePath: findChromium() })
  const page = await browser.newPage({
    viewport: { width: 375, height: 812 },
    storageState: { cookies: [], origins: [{ origin: new URL(served.url).origin, localStorage: login }] },
  })
  await page.goto(`${served.url}pages/order/list`)
  await page.locator('.order-card').nth(9).waitFor()

  const FRAMES = 200
  const workOf = await meter(page)
  // A short ride beforehand, then a pause, so that first-time work does not count towards the
  // measured frames.
  await scroll(page, 20)
  await page.waitForTimeout(1000)
  const amongFew = await workOf(() => scroll(page, FRAMES))
  await loadAll(page)
  const amongAll = await workOf(() => scroll(page, FRAMES))

  // Returns to the top and lets the scrolling settle, so that the next measurement holds only what
  // goes on by itself.
  await page.locator('.orders').evaluate((area) => (area.scrollTop = 0))
  await page.waitForTimeout(1000)
  let requests = 0
  // Listens from here on, after all pages are loaded, and adds 1 for each address with "/order/"
  // in it. Countdowns that ask the server show up in this number.
  page.on('request', (request) => void (requests += Number(request.url().includes('/order/'))))
  // Covers five seconds of plain waiting, which is why the result is divided by 5 below.
  const counting = await workOf(() => page.waitForTimeout(5000))

  await browser.close()
  await served.close()
  await sandbox.close()
  const perFrame = (work: number) => `${(work / FRAMES).toFixed(1)} ms`
  return [
    {
      name: `scroll ${ORDERS} orders`,
      value: `${perFrame(amongAll)} of work a frame (the first pages ${perFrame(amongFew)})`,
    },
    {
      name: `count down ${ORDERS / 10} of them`,
      value: `${(counting / 5).toFixed(1)} ms of work a second, ${requests} requests`,
    },
  ]
}
