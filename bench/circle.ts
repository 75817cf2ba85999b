import { chromium, type Page } from 'playwright'
import { db, newId } from '../sandbox/kit'
import { serveApp, startSandbox } from '../sandbox/serve'
import { buildApp } from '../scripts/build.mjs'
import { findChromium } from '../scripts/chromium.mjs'
import { phoneScreen } from '../tests/roads/phone'

const FEW = 20
const MANY = 500
const ROUNDS = 5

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
    area?.scrollTo(0, Math.max(0, (area.scrollHeight - area.clientHeight) / 2 - 1000))
  })
}

/** Scrolls up and down over some screens, from where the page stands. Resolves to the frames that it took. */
const ride = (page: Page): Promise<number> =>
  page.evaluate(async () => {
    const area = document.querySelector('.host-page__area')
    if (!area) throw new Error('no page')
    const top = area.scrollTop
    let frames = 0
    await new Promise<void>((resolve) => {
      const step = () => {
        area.scrollTop = top + 1000 * (1 - Math.cos(frames / 30))
        if (++frames < 240) requestAnimationFrame(step)
        else resolve()
      }
      requestAnimationFrame(step)
    })
    return frames
  })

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
    const devtools = await context.newCDPSession(page)
    await devtools.send('Performance.enable', { timeDomain: 'threadTicks' })
    const busy = async () => {
      const { metrics } = await devtools.send('Performance.getMetrics')
      return (metrics.find(({ name }) => name === 'TaskDuration')?.value ?? NaN) * 1000
    }
    const costs: number[] = []
    for (let round = 0; round <= ROUNDS; round++) {
      await page.waitForTimeout(500)
      const before = await busy()
      const frames = await ride(page)
      if (round) costs.push(((await busy()) - before) / frames)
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
