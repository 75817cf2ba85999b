import { chromium, type Browser, type BrowserContext, type Page } from 'playwright'
import { findChromium } from '../../../scripts/chromium.mjs'
import { serveApp, startSandbox } from '../../../sandbox/serve'
import { phoneScreen } from '../phone'
import { dice, type Dice } from './dice'
import { hurry, reportNotices, SPEED } from './hurriedPhone'

/** One seeded run: a phone with the built app, the platform behind it, and chance. */
export interface BadDay {
  /** stands on the app's home page, without a login */
  page: Page
  /** the app's address, ending in "/" */
  url: string
  sandbox: Awaited<ReturnType<typeof startSandbox>>
  seed: number
  luck: Dice
  /** what happened, for the reader of a failure */
  story: string[]
  /** another phone, with a storage of its own */
  openPhone(): Promise<Page>
  /**
   * Hears each toast and dialog, at once: the server's records can still be held against it. What the listener answers is
   * the run's problem, and ends it.
   */
  onTold(listen: Listener): void
}
type Listener = (text: string, page: Page) => string | undefined
/** Plays one road through its mishaps and says what is wrong in the end, if anything. */
export type Story = (day: BadDay) => Promise<string | undefined>

const stories = import.meta.glob<Story>('./stories/*.ts', { eager: true, import: 'default' })

export interface ChaosFailure {
  seed: number
  problem: string
  story: string[]
}

/** ms; the longest run takes a sixth of it */
const PATIENCE = 60_000
/** ms after which not even the run's end comes: now and then a browser hangs, and another one goes on */
const HUNG = 70_000

/** A tab that is just going to another address says that it closes, and may stay open. */
async function closeTab(tab: Page): Promise<void> {
  const browser = await tab.context().newCDPSession(tab)
  const again = setInterval(() => void browser.send('Page.close').catch(() => {}), 500)
  await tab.close().finally(() => clearInterval(again))
}

/** ms of the phone's time that the platform's answers are behind */
const LAG = Number(process.env.LAG ?? 0) / SPEED

/** Runs a story's seeds one after the other in the built app; `onRun` hears of each. */
export async function runChaos(
  name: string,
  seeds: readonly number[],
  onRun: (failure?: ChaosFailure) => void = () => {},
): Promise<ChaosFailure[]> {
  const found = stories[`./stories/${name}.ts`]
  if (!found) throw new Error(`There is no story "${name}".`)
  const play: Story = found
  const sandbox = await startSandbox()
  const app = await serveApp({ sandbox })
  let hear: (text: string, page: Page) => void = () => {}
  const openContext = async (browser: Browser) => {
    const context = await browser.newContext(phoneScreen)
    await context.exposeBinding('chaosTold', ({ page }, text: string) => hear(text, page))
    await context.addInitScript(hurry, SPEED)
    await context.addInitScript(reportNotices)
    return context
  }
  async function openBrowser() {
    const browser = await chromium.launch({ executablePath: findChromium() })
    return { browser, shared: await openContext(browser) } // keeps the app's files, as a phone does
  }
  let opened = await openBrowser()

  async function run(seed: number): Promise<ChaosFailure | undefined> {
    const story: string[] = []
    const others: BrowserContext[] = []
    const { browser, shared } = opened
    const page = await shared.newPage()
    const openPhone = async () => {
      others.push(await openContext(browser))
      const other = await others[others.length - 1]?.newPage()
      if (!other) throw new Error('no other phone')
      await other.goto(app.url)
      return other
    }
    const listeners: Listener[] = []
    const denied = new Promise<string>((end) => {
      hear = (text, from) => {
        story.push(`reads "${text}"`)
        for (const listen of listeners) {
          const problem = listen(text, from)
          if (problem) end(problem)
        }
      }
    })
    const onTold = (listen: Listener) => void listeners.push(listen)
    let patience: NodeJS.Timeout | undefined
    sandbox.control('lag.set', { ms: LAG, money: LAG / 2, order: LAG / 2 })
    try {
      await page.goto(app.url)
      const day = { page, url: app.url, sandbox, seed, luck: dice(seed), story, openPhone, onTold }
      const tooLong = new Promise<string>((end) => (patience = setTimeout(end, PATIENCE, 'the run does not end')))
      const problem = await Promise.race([play(day), denied, tooLong])
      return problem ? { seed, problem, story } : undefined
    } catch (failure) {
      return { seed, problem: String(failure), story }
    } finally {
      clearTimeout(patience)
      sandbox.control('net.clear')
      const tabs = shared.pages() // a story may have opened more
      await Promise.all([...tabs.map(closeTab), ...others.map((context) => context.close())])
    }
  }

  async function runPatiently(seed: number): Promise<ChaosFailure | undefined> {
    let patience: NodeJS.Timeout | undefined
    const hung = new Promise<'hung'>((end) => (patience = setTimeout(end, HUNG, 'hung')))
    const end = await Promise.race([run(seed), hung]).finally(() => clearTimeout(patience))
    if (end !== 'hung') return end
    opened.browser.close().catch(() => {})
    opened = await openBrowser()
    return run(seed)
  }

  const failures: ChaosFailure[] = []
  try {
    for (const seed of seeds) {
      const failure = await runPatiently(seed)
      if (failure) failures.push(failure)
      onRun(failure)
    }
  } finally {
    await opened.browser.close()
    await app.close()
    await sandbox.close()
  }
  return failures
}
