/*
 * Compares the scrolling of the home feed in three forms: with pictures only, with videos in every
 * fifth card, and as a plain list on the bare page. For each ride it restocks the sandbox, opens a
 * fresh page with a slowed processor and lets the shared ride measure it. The app's two forms have
 * the same address and differ only in the stock, so stocking must come before opening. The frame
 * rates are averaged over two rounds, while the video figures keep the worst ride.
 */
import { chromium, type Browser, type Page } from 'playwright'
import { goods } from '../sandbox/families/catalog'
import { db, newId } from '../sandbox/kit'
import { serveApp, startSandbox } from '../sandbox/serve'
import { buildApp } from '../scripts/build.mjs'
import { findChromium } from '../scripts/chromium.mjs'
import { ride, type Ride } from './shared/ride'
import { servePage } from './shared/servePage'

const CARDS = 200

/** Fills the shelves with 200 products, every fifth with a video or none at all. */
function stock(withVideos: boolean) {
  const models = goods()
  // Copies the existing products in turn until there are 200: with 30 to begin with, 170 copies
  // are added. Once the shelves are full the length is 0, so later calls add nothing.
  for (const model of Array.from({ length: CARDS - models.length }, (_, i) => models[i % models.length])) {
    const id = newId()
    if (model) db.catalog.spus.set(id, { ...model, id })
  }
  // Sets the field on every product, also to empty, so a ride without videos is not left with
  // those of the ride before. Of 200 products, 40 get one.
  goods().forEach((one, i) => (one.videoUrl = withVideos && i % 5 === 0 ? 'video/bread.webm' : ''))
}

async function openPage(browser: Browser, url: string): Promise<Page> {
  const context = await browser.newContext({ viewport: { width: 375, height: 812 }, deviceScaleFactor: 2 })
  const page = await context.newPage()
  await page.goto(url)
  // Waits for the eleventh card to be in the document, seen or not, so the slowdown does not
  // stretch the loading.
  await page.locator('.buyer-product-card').nth(10).waitFor({ state: 'attached' })
  const devtools = await context.newCDPSession(page)
  await devtools.send('Emulation.setCPUThrottlingRate', { rate: 4 })
  return page
}

const mean = (rides: Ride[]) => rides.reduce((sum, one) => sum + one.framesPerSecond, 0) / rides.length

export async function run() {
  await buildApp()
  const sandbox = await startSandbox()
  const served = await serveApp({ sandbox })
  const bare = await servePage('bare', sandbox)
  const addresses = { plain: served.url, filmed: served.url, list: `${bare.url}?cards=${CARDS}` }
  const browser = await chromium.launch({ executablePath: findChromium() })
  for (const position of [1, 2]) sandbox.control('splash.set', { position, on: false })
  const rides = { plain: [] as Ride[], filmed: [] as Ride[], list: [] as Ride[] }
  try {
    // The three forms take turns in each round, so a drift in the machine's speed is spread over
    // them.
    for (let round = 0; round < 2; round++) {
      for (const kind of ['plain', 'filmed', 'list'] as const) {
        stock(kind === 'filmed')
        const page = await openPage(browser, addresses[kind])
        rides[kind].push(await ride(page))
        await page.context().close()
      }
    }
  } finally {
    await browser.close()
    await served.close()
    await bare.close()
    await sandbox.close()
  }
  const [plain, filmed, list] = [mean(rides.plain), mean(rides.filmed), mean(rides.list)]
  // Takes the largest value of the filmed rides, since a mean would hide a single moment with too
  // many videos.
  const most = (of: 'playing' | 'farthest') => Math.max(...rides.filmed.map((one) => one[of]))
  return [
    {
      name: 'feed of 200 cards: frame rate against a plain list',
      value: `${(plain / list).toFixed(2)} (${plain.toFixed(0)} and ${list.toFixed(0)} a second)`,
    },
    {
      name: 'feed of 200 cards, 40 with videos: frame rate against plain pictures',
      value: `${(filmed / plain).toFixed(2)} (${filmed.toFixed(0)} and ${plain.toFixed(0)} a second)`,
    },
    { name: 'feed: most videos playing at once', value: String(most('playing')) },
    {
      name: 'feed: farthest from the screen that a video was loading',
      value: `${most('farthest').toFixed(1)} screens`,
    },
  ]
}
