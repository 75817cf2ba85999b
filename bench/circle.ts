import { chromium, type Page } from 'playwright'
import { db, newId } from '../sandbox/kit'
import { serveApp, startSandbox } from '../sandbox/serve'
import { buildApp } from '../scripts/build.mjs'
import { findChromium } from '../scripts/chromium.mjs'
import { phoneScreen } from '../tests/roads/phone'
import { meter } from './shared/meter'

const FEW = 20
const MANY = 500
const ROUNDS = 6
const FRAMES = 240
/** Scrolling through a page this long costs the browser more than through a short one, be it empty; so both are. */
const HEIGHT = '66000px'

/** Scrolls on until the feed has come to its end, then to its middle. */
async function readOn(page: Page): Promise<void> {
  while (!(await page.getByText('没有更多了').isVisible())) {
    for (const way of [-500, 1e6]) {
      await page.evaluate((by) => document.querySelector('.host-page__area')?.scrollBy(0, by), way)
      await page.waitForTimeout(20)
    }
  }
  await page.evaluate(() => {
    const area = document.querySelector('.host-page__area')
    area?.scrollTo(0, Math.max(0, (area.scrollHeight - area.clientHeight) / 2 - 700))
  })
}

/** Scrolls down and up again from where the page stands, through no more than the first cards fill. */
const ride = (page: Page) =>
  page.locator('.host-page__area').evaluate(async (area, frames) => {
    const top = area.scrollTop
    for (let i = 0; i < frames; i++) {
      await new Promise(requestAnimationFrame)
      area.scrollTop = top + 700 * (1 - Math.cos(i / 30))
    }
  }, FRAMES)

export async function run() {
  await buildApp()
  const sandbox = await startSandbox()
  const app = await serveApp({ sandbox })
  const browser = await chromium.launch({ executablePath: findChromium() })
  const seed = db.circle.cards.filter(({ channel }) => channel === 'square')

  /** ms of the page's thread for each frame of a ride through so many cards, the quietest of some rides */
  const cost = async (length: number) => {
    const rounds = Array.from({ length: Math.ceil(length / seed.length) }, () => seed)
    db.circle.cards = rounds
      .flat()
      .slice(0, length)
      .map((card) => ({ ...card, id: newId() }))
    const context = await browser.newContext(phoneScreen)
    const page = await context.newPage()
    await page.goto(`${app.url}pages/circle/index`)
    await readOn(page)
    await page.locator('.feed').evaluate((feed, height) => (feed.style.minHeight = height), HEIGHT)
    const work = await meter(page)
    const costs: number[] = []
    for (let round = 0; round < ROUNDS; round++) {
      await page.waitForTimeout(500)
      costs.push((await work(() => ride(page))) / FRAMES)
    }
    await context.close()
    return Math.min(...costs)
  }

  try {
    const [few, many] = [await cost(FEW), await cost(MANY)]
    return [
      {
        name: `community feed: processor time of a frame among ${MANY} cards, against the first ${FEW}`,
        value: `${(many / few).toFixed(2)} (${many.toFixed(2)} and ${few.toFixed(2)} ms)`,
      },
    ]
  } finally {
    await browser.close()
    await app.close()
    await sandbox.close()
  }
}
