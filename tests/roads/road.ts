import { chromium, type Browser, type Page } from 'playwright'
import { afterAll, expect, onTestFinished } from 'vitest'
import { findChromium } from '../../scripts/chromium.mjs'
import { serveApp, startSandbox } from '../../sandbox/serve'
import { loggedIn, phoneScreen, startAt, storedLogin, type Buyer } from './phone'

let browser: Promise<Browser> | undefined
afterAll(async () => {
  await (await browser)?.close()
  browser = undefined
})

type Sandbox = Awaited<ReturnType<typeof startSandbox>>

export interface Road {
  page: Page
  /** the app's address, ending in "/" */
  url: string
  sandbox: Sandbox
  /** plays everybody else: see sandbox/README.md */
  control: Sandbox['control']
  /** what the page wrote to its console as errors, and what it threw */
  errors: string[]
  /** opens a page of the app as a fresh start at its address */
  open(address: string): Promise<void>
  /** taps something in the other app that this one has opened, and so may return from it */
  tapOutside(text: string): Promise<void>
  buyer?: Buyer
}

/**
 * The built app on a phone-sized page, against a sandbox of its own. Everything ends with the test.
 * One road at a time in a test file: the sandbox's state is the process's.
 */
export async function openRoad(o: { buyer?: 'demo' | 'new' | (string & {}); start?: string } = {}): Promise<Road> {
  const sandbox = await startSandbox()
  onTestFinished(() => sandbox.close())
  const served = await serveApp({ sandbox })
  onTestFinished(() => served.close())
  const buyer = o.buyer ? await loggedIn(sandbox, o.buyer) : undefined

  browser ??= chromium.launch({ executablePath: findChromium() })
  const context = await (
    await browser
  ).newContext({
    ...phoneScreen,
    storageState: {
      cookies: [],
      origins: buyer ? [{ origin: new URL(served.url).origin, localStorage: storedLogin(buyer) }] : [],
    },
  })
  onTestFinished(() => context.close())
  const page = await context.newPage()
  page.setDefaultTimeout(15_000)
  const errors: string[] = []
  page.on('pageerror', (error) => errors.push(String(error)))
  page.on('console', (message) => message.type() === 'error' && errors.push(message.text()))

  // phones report one return twice, so the app takes a second one within a second for the same: no buyer is that fast
  let shownAt = 0
  page.on('console', (message) => {
    if (message.text().endsWith('App Show')) shownAt = Date.now()
  })
  const tapOutside = async (text: string) => {
    const button = page.frameLocator('iframe[title="其他应用"]').getByText(text)
    await button.waitFor()
    await expect.poll(() => Date.now() - shownAt).toBeGreaterThan(1000)
    await button.click()
  }

  const open = (address: string) => startAt(page, new URL(address, served.url).href)
  await open(o.start ?? '/')
  return { page, url: served.url, sandbox, control: sandbox.control, errors, open, tapOutside, buyer }
}

/** Another phone with the same app: of another buyer, or of the same one. */
export async function openPhone({ page, url }: Road, buyer: Buyer, start = ''): Promise<Page> {
  const context = await page
    .context()
    .browser()
    ?.newContext({
      ...phoneScreen,
      storageState: { cookies: [], origins: [{ origin: new URL(url).origin, localStorage: storedLogin(buyer) }] },
    })
  if (!context) throw new Error('no browser')
  onTestFinished(() => context.close())
  const other = await context.newPage()
  other.setDefaultTimeout(15_000)
  await other.goto(url + start)
  return other
}
