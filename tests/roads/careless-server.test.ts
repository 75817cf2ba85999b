/*
 * Visits a list of pages twice, first with a sound server and then with a careless one, and
 * reports what the second visit lost. `lookAtAll` spreads the addresses over a few tabs, and
 * `look` reads one page until it has settled. The sights of the first round are what the second
 * waits for and is measured by, so the sound round must come first and be complete.
 */
import type { BrowserContext, Page } from 'playwright'
import { expect, it } from 'vitest'
import { openRoad } from './road'

/** Every page that shows records; what stands in brackets is a name of the seed data. */
const addresses = [
  'home/index',
  'category/index',
  'cart/index',
  'user/index',
  'user/profile',
  'user/favorites',
  'user/certification',
  'user/address',
  'user/address-edit?id=[address.home]',
  'user/coupon',
  'user/coupon-center',
  'user/coupon-products?couponId=[coupon.usable]',
  'user/invitation',
  'assistant/index',
  'assistant/budget',
  'assistant/category-settings',
  'assistant/book-list',
  'assistant/book-settings',
  'assistant/invite-team-members',
  'circle/index',
  'market/index',
  'market/detail?id=[post.public]',
  'market/my-publish',
  'market/member-info',
  'recruitment/index',
  'recruitment/detail?id=[job.public]',
  'recruitment/publish?id=[job.20]',
  'recruitment/mine',
  'enablement/index',
  'agreement/detail?agreementCode=user_service_agreement',
  'search/index',
  'search/result?keyword=黄油',
  'product/detail?id=[spu.multi]',
  'product/detail?id=[spu.document]',
  'product/list',
  'content/category',
  'content/list',
  'content/detail?id=[material.full]',
  'order/list',
  'order/detail?orderId=[order.parcels]&subOrderId=[order.parcels.part]',
  'order/logistics?orderId=[order.parcels]&subOrderId=[order.parcels.part]',
  'invoice/index',
  'invoice/apply?orderId=[order.8]&subOrderId=[order.8.part]',
  'invoice/titles',
  'invoice/detail?subOrderId=[order.invoice.3.part]',
  'aftersales/list',
  'aftersales/detail?aftersaleId=[aftersale.2]',
  'review/select-product?orderId=[order.reviews]&subOrderId=[order.reviews.part]',
  'review/reviews',
  'review/list?spuId=[spu.multi]',
  'payment/index?orderId=[order.two]',
  'supplier/home?id=[shop.full]',
  'supplier/products?id=[supplier.full]&shopId=[shop.full]',
  'supplier/category?id=[supplier.full]&shopId=[shop.full]',
  'supplier/search?shopId=[shop.full]',
]

/**
 * Milliseconds that a page gets to settle. After that its last sight counts as it is, so a text
 * that never comes ends as a reported loss and not as a hanging test.
 */
const PATIENCE = 12_000

interface Sight {
  lines: string[]
  /** pictures that did not load */
  torn: string[]
}

/** A list that has more to load says so at its end: then something stands above that. */
const isWaiting = ({ lines }: Sight) => lines.length < 12 && lines.some((line) => line.includes('加载中'))

/** Until nothing moves any more, or until all that is expected is there. Times run, so their digits don't count. */
async function look(context: BrowserContext, url: string, expected?: Sight) {
  const page = await context.newPage()
  const errors: string[] = []
  // Listens before the page is opened, so that errors during its start count too.
  page.on('pageerror', (error) => errors.push(String(error)))
  await page.goto(url)
  const shown = (): Promise<Sight> =>
    page.evaluate(() => {
      // Clock times and counts of days, hours, minutes and seconds become 0: `23:59:58` turns into
      // `0`, and `01 天 23 时` into `0天 0时`. Otherwise a running countdown would never hold still,
      // nor match between the rounds.
      const lines = document.body.innerText.replace(/\d+(:\d{2}){1,2}|\d+ ?(?=[天时分秒])/g, '0').split('\n')
      // A picture still on its way is not `complete`; one that has failed is, with no width.
      // Images without an address are left out.
      const torn = [...document.images].filter((one) => one.complete && !one.naturalWidth && one.src)
      return { lines: lines.map((line) => line.trim()).filter(Boolean), torn: torn.map(({ src }) => src) }
    })
  let sight = await shown()
  const end = Date.now() + PATIENCE
  // Without an expectation, three readings in a row must equal the one before, about a second of
  // stillness. With one, a single reading that holds every expected line is enough, and lines
  // beyond those do no harm.
  for (let still = 0; still < (expected ? 1 : 3) && Date.now() < end;) {
    await page.waitForTimeout(300)
    const next = await shown()
    const isWhole = expected
      ? expected.lines.every((line) => next.lines.includes(line))
      : next.lines.length > 0 && JSON.stringify(next) === JSON.stringify(sight)
    // One reading that differs or still waits for more starts the count again.
    still = isWhole && !isWaiting(next) ? still + 1 : 0
    sight = next
  }
  await page.close()
  return { ...sight, errors }
}

/** Some pages at a time; the answer is in their order. */
async function lookAtAll(page: Page, urls: string[], expected: Sight[] = []) {
  const sights: Awaited<ReturnType<typeof look>>[] = []
  // Only functions are made here; a page opens when a walker calls one. Each result goes to the
  // index of its address, whichever page is done first.
  const waiting = urls.map((url, i) => async () => {
    sights[i] = await look(page.context(), url, expected[i])
  })
  const walk = async () => {
    // `shift` takes an address off the list before anything is awaited, so no two walkers get the
    // same one.
    for (let next = waiting.shift(); next; next = waiting.shift()) await next()
  }
  await waiting.shift()?.() // home, before other tabs tell the phone that they were open last
  await Promise.all(Array.from({ length: 5 }, walk))
  return sights
}

it('loses nothing of any page to empty rows, null texts, ids as numbers and pictures by plain http', async () => {
  const { page, url, control } = await openRoad({ buyer: 'demo' })
  await page.context().grantPermissions(['geolocation'])
  await page.context().setGeolocation({ latitude: 30.27, longitude: 120.15 })
  for (const position of [1, 2]) await control('splash.set', { position, on: false }) // it would lie over the pages
  // every page of its own, not the tab that was open last
  await page.context().addInitScript(() => localStorage.removeItem('last_tab_bar_path'))
  const names = (await control('names')) as Record<string, string>
  // Puts the seed's ids in place of the brackets: `[address.home]` becomes
  // `names['address.home']`. A name that the seed lacks leaves the id empty.
  const urls = addresses.map(
    (address) => `${url}pages/${address.replace(/\[(.+?)\]/g, (_, name) => names[name] ?? '')}`,
  )
  const sound = await lookAtAll(page, urls)
  // Switched only after the whole first round, since the tabs of both rounds talk to the same
  // sandbox.
  await control('net.careless', { on: true })
  const careless = await lookAtAll(page, urls, sound)
  // Lines are compared by their text, wherever they stand. A torn picture counts only if it was
  // not torn before, but an error in the careless round always counts. Each page with losses gives
  // one entry with at most eight of them, and a page without any gives none.
  const losses = sound.flatMap((before, i) => {
    const { lines = [], torn = [], errors = [] } = careless[i] ?? {}
    const missing = before.lines.filter((line) => !lines.includes(line))
    const problems = [...missing, ...torn.filter((src) => !before.torn.includes(src)), ...errors]
    return problems.length ? [`${addresses[i]}: ${problems.slice(0, 8).join(' | ')}`] : []
  })
  expect(losses).toEqual([])
}, 240_000)
