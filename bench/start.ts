import { gzipSync } from 'node:zlib'
import { chromium, type Browser, type BrowserContext, type Page } from 'playwright'
import { serveApp, startSandbox } from '../sandbox/serve'
import { buildApp } from '../scripts/build.mjs'
import { findChromium } from '../scripts/chromium.mjs'
import { measureFirstScreens } from './shared/firstScreens'
import { servePage } from './shared/servePage'

/** Where a browser's processes come to lie in memory makes it faster or slower for its whole life. */
const BROWSERS = 6
const ROUNDS = 8
const CARD = '.buyer-product-card'
const median = (numbers: number[]) => [...numbers].sort((a, b) => a - b)[Math.floor(numbers.length / 2)] ?? NaN
const kB = (bytes: number) => `${(bytes / 1024).toFixed(1)} KB`

/** ms by the page's own clock */
interface Times {
  /** the first card has been painted */
  card: number
  /** and its picture too */
  picture: number
}

/** Looks at the page from inside: a question from outside would keep it from its work. */
function watchCards(selector: string) {
  const times: Partial<Times> = {}
  const look = () => {
    const card = document.querySelector(selector)
    const picture = card?.querySelector('img')
    if (card && !times.card) requestAnimationFrame(() => (times.card ??= performance.now()))
    if (!picture?.complete || !picture.naturalWidth) return requestAnimationFrame(look)
    requestAnimationFrame(() => Object.assign(window, { times: { ...times, picture: performance.now() } }))
  }
  requestAnimationFrame(look)
}

/** A cheap phone that has been here before only in so far as the sandbox's worker stands. */
async function phone(browser: Browser, url: string): Promise<BrowserContext> {
  const context = await browser.newContext({ viewport: { width: 375, height: 812 }, deviceScaleFactor: 2 })
  await context.addInitScript(watchCards, CARD)
  const page = await context.newPage()
  await page.goto(url)
  await leave(page)
  return context
}

async function seen(page: Page): Promise<Times> {
  const times = await page.waitForFunction(() => (window as { times?: Times }).times)
  return (await times.jsonValue()) as Times
}

async function leave(page: Page): Promise<void> {
  await seen(page)
  await page.evaluate(() => localStorage.clear())
  await page.close()
}

/**
 * ms from the navigation to the first card, as when a buyer opens the app: in a process of its own, which has not
 * compiled the page before, with an empty cache and the processor slowed four times. Meanwhile nothing else runs in
 * the page: it would cost the two pages alike and flatter the ratio.
 */
async function start(context: BrowserContext, url: string): Promise<Times> {
  const page = await context.newPage()
  const devtools = await context.newCDPSession(page)
  await page.waitForTimeout(250)
  await devtools.send('Network.clearBrowserCache')
  await devtools.send('Emulation.setCPUThrottlingRate', { rate: 4 })
  await page.goto(url, { waitUntil: 'commit' })
  await page.waitForTimeout(800)
  await devtools.send('Emulation.setCPUThrottlingRate', { rate: 1 })
  const times = await seen(page)
  await leave(page)
  return times
}

/** What the network carries until the first card stands. */
async function load(context: BrowserContext, url: string) {
  const page = await context.newPage()
  const loaded: Promise<{ url: string; type: string; bytes: number }>[] = []
  page.on('response', (response) => {
    const type = response.request().resourceType()
    const sandboxOwn = /__sandbox\/worker/.test(response.url())
    if (sandboxOwn) return
    loaded.push(
      response.body().then(
        (body) => ({ url: response.url(), type, bytes: gzipSync(body).length }),
        () => ({ url: response.url(), type, bytes: 0 }),
      ),
    )
  })
  await (await context.newCDPSession(page)).send('Network.clearBrowserCache')
  await page.goto(url)
  const { card } = await seen(page)
  page.removeAllListeners('response')
  const later = await page.evaluate((card) => {
    const all = performance.getEntriesByType('resource')
    return all.filter(({ startTime }) => startTime >= card).map(({ name }) => name)
  }, card)
  const before = (await Promise.all(loaded)).filter(({ url }) => !later.includes(url))
  const bytes = (types: string[]) =>
    before.filter(({ type }) => types.includes(type)).reduce((sum, one) => sum + one.bytes, 0)
  return { requests: before.length, script: bytes(['script']), document: bytes(['document', 'stylesheet']) }
}

export async function run() {
  await buildApp()
  const sandbox = await startSandbox()
  await sandbox.control('splash.set', { position: 1, on: false })
  await sandbox.control('splash.set', { position: 2, on: false })
  const app = await serveApp({ sandbox })
  const bare = await servePage('bare', sandbox)
  const rounds: { ours: Times; theirs: Times }[] = []
  /** Answers what the app loads. */
  async function race() {
    const browser = await chromium.launch({ executablePath: findChromium() })
    try {
      const [ours, theirs] = [await phone(browser, app.url), await phone(browser, bare.url)]
      for (let round = 0; round < ROUNDS; round++) {
        // in turns: what the page before leaves behind may slow the next one
        const before = round % 2 ? await start(ours, app.url) : undefined
        const yardstick = await start(theirs, bare.url)
        rounds.push({ theirs: yardstick, ours: before ?? (await start(ours, app.url)) })
      }
      return await load(ours, app.url)
    } finally {
      await browser.close()
    }
  }
  try {
    const first = await race()
    for (let i = 1; i < BROWSERS; i++) await race()
    // by round, since the machine itself is now faster, now slower
    const against = (what: keyof Times) => {
      const ratio = median(rounds.map(({ ours, theirs }) => ours[what] / theirs[what]))
      const [home, yardstick] = (['ours', 'theirs'] as const).map((whose) =>
        median(rounds.map((one) => one[whose][what])),
      )
      return `${ratio.toFixed(2)} (${home?.toFixed(0)} and ${yardstick?.toFixed(0)} ms)`
    }
    return [
      { name: 'home: first product cards, processor slowed 4 times, against a bare Vue page', value: against('card') },
      { name: 'home: the same with their first picture', value: against('picture') },
      { name: 'home: script until then, compressed', value: kB(first.script) },
      { name: 'home: document with its styles, compressed', value: kB(first.document) },
      { name: 'home: requests until then', value: String(first.requests) },
      ...(await measureFirstScreens(sandbox)),
    ]
  } finally {
    await app.close()
    await bare.close()
    await sandbox.close()
  }
}
