import { execFileSync } from 'node:child_process'
import { resolve } from 'node:path'
import { chromium, type Browser, type BrowserContext } from 'playwright'
import { onSale } from '../../sandbox/families/catalog'
import { serveApp } from '../../sandbox/serve'
import { findChromium } from '../../scripts/chromium.mjs'
import { servePage } from './servePage'
import { openSlowLine, PROTOCOLS, trustInLine } from './slowLine'

const ROUNDS = Number(process.env.ROUNDS) || 7
const LIMIT = 30_000

/** What a buyer looks at first, on the app's page and on the bare one. */
const LOOKS = {
  home: { icons: 'category icons', banner: 'first banner', place: "the buyer's place" },
  product: { product: 'price and "立即购买"' },
  category: { goods: 'first product' },
}
type Screen = keyof typeof LOOKS
const TITLES: Record<Screen, string> = {
  home: 'home',
  product: 'a product from a link',
  category: 'the category page from a link',
}

type Times = Record<string, number>

/** Notes by the page's own clock when each of them has been painted. */
function watchScreen(wanted: string[]) {
  const arePictures = (selector: string, least: number) => {
    const pictures = [...document.querySelectorAll<HTMLImageElement>(selector)]
    return pictures.length >= least && pictures.slice(0, least).every((one) => one.complete && one.naturalWidth > 0)
  }
  const textOf = (selector: string) => document.querySelector(selector)?.textContent ?? ''
  const isThere: Record<string, () => boolean> = {
    icons: () => arePictures('.category-card img.icon', 5),
    banner: () => arePictures('.ad-slot-banner img.picture', 1),
    place: () => /[市区路]/.test(textOf('.address-location .text')),
    product: () => /\d/.test(textOf('.price')) && textOf('body').includes('立即购买'),
    goods: () => textOf('.product-list .row') !== '',
  }
  const times: Times = {}
  const look = () => {
    for (const name of wanted) {
      if (times[name] || !isThere[name]?.()) continue
      times[name] = 1 // it is in this frame
      requestAnimationFrame(() => {
        times[name] = performance.now()
        if (Object.keys(times).length === wanted.length && Object.values(times).every((time) => time > 1)) {
          Object.assign(window, { seen: times, requests: performance.getEntriesByType('resource').length })
        }
      })
    }
    if (Object.keys(times).length < wanted.length) requestAnimationFrame(look)
  }
  requestAnimationFrame(look)
}

/** A cheap phone that opens an address for the first time, though the sandbox's worker stands. */
async function open(context: BrowserContext, url: string) {
  const page = await context.newPage()
  const devtools = await context.newCDPSession(page)
  await devtools.send('Network.clearBrowserCache')
  await devtools.send('Emulation.setCPUThrottlingRate', { rate: 4 })
  await page.goto(url, { waitUntil: 'commit' })
  const seen = await page.waitForFunction(() => (window as { seen?: Times }).seen, undefined, { timeout: LIMIT })
  const times = (await seen.jsonValue()) as Times
  const requests = await page.evaluate(() => Number((window as { requests?: number }).requests))
  await page.evaluate(() => localStorage.clear())
  await page.close()
  return { times, requests }
}

/** The one page of the site that has nothing to load lets the sandbox's worker settle. */
async function phone(browser: Browser, url: string, screen: Screen): Promise<BrowserContext> {
  const context = await browser.newContext({
    viewport: { width: 375, height: 812 },
    deviceScaleFactor: 2,
    permissions: ['geolocation'],
    geolocation: { latitude: 30.2641, longitude: 120.1636 },
  })
  await context.addInitScript(watchScreen, Object.keys(LOOKS[screen]))
  await open(context, url)
  return context
}

/** Another checkout of this project, built with its own packages. */
async function buildBeside(folder: string): Promise<string> {
  const build = `const { ensureInstalled } = await import('./scripts/install.mjs')
    ensureInstalled()
    const { buildApp } = await import('./scripts/build.mjs')
    await buildApp({ folder: process.cwd() + '/dist' })`
  const env = { ...process.env, NODE_ENV: undefined } // in "production" npm installs no tools
  execFileSync(process.execPath, ['--input-type=module', '-e', build], { cwd: folder, env, stdio: 'inherit' })
  return resolve(folder, 'dist')
}

const median = (numbers: number[]) => [...numbers].sort((a, b) => a - b)[Math.floor(numbers.length / 2)] ?? NaN

export interface Site {
  name: string
  url: string
  paths: Record<Screen, string>
}

/** Every site in each round, since the machine itself is now faster, now slower. */
async function visit(browser: Browser, sites: Site[], screen: Screen) {
  const visitors = []
  for (const { name, url, paths } of sites) {
    const address = url + paths[screen]
    const visits: Awaited<ReturnType<typeof open>>[] = []
    visitors.push({ name, address, visits, context: await phone(browser, address, screen) })
  }
  for (let round = 0; round < ROUNDS; round++) {
    for (const { context, address, visits } of visitors) visits.push(await open(context, address))
  }
  for (const { context } of visitors) await context.close()
  return visitors
}

/** Seconds until what a buyer looks at first is there, site by site. */
export async function compareSites(sites: Site[], screens = Object.keys(LOOKS) as Screen[]) {
  const rows: { name: string; value: string }[] = []
  const browser = await chromium.launch({ executablePath: findChromium(), args: [trustInLine()] })
  for (const protocol of PROTOCOLS) {
    const lines = await Promise.all(sites.map(({ url }) => openSlowLine(url, protocol)))
    const behindLines = sites.map((site, i) => ({ ...site, url: lines[i]?.url ?? '' }))
    for (const screen of screens) {
      const visitors = await visit(browser, behindLines, screen)
      const add = (what: string, read: (one: (typeof visitors)[number]) => string) =>
        rows.push({
          name: `${TITLES[screen]}: ${what}, ${protocol}`,
          value: visitors.map((one) => `${one.name} ${read(one)}`).join(', '),
        })
      for (const [look, title] of Object.entries(LOOKS[screen])) {
        add(title, ({ visits }) => `${(median(visits.map(({ times }) => times[look] ?? NaN)) / 1000).toFixed(2)} s`)
      }
      add('requests until then', ({ visits }) => String(median(visits.map(({ requests }) => requests))))
    }
    for (const line of lines) line.close()
  }
  await browser.close()
  return rows
}

export const appPaths = (): Site['paths'] => ({
  home: '',
  product: `pages/product/detail?id=${onSale().find(({ skus }) => skus.length > 1)?.id}`,
  category: 'pages/category/index',
})

/**
 * The app against a bare Vue page that asks for the same, on a line of 150 ms and 1.6 Mbit/s with the processor slowed
 * four times. `BESIDE` names another checkout, such as an older one, whose app runs in the same rounds.
 */
export async function measureFirstScreens(sandbox: { port: number }) {
  const paths = appPaths()
  const barePaths = {
    home: '?show=home',
    product: paths.product.replace(/.*\?/, '?show=product&'),
    category: '?show=category',
  }
  const app = await serveApp({ sandbox })
  const beside = process.env.BESIDE && (await serveApp({ sandbox, folder: await buildBeside(process.env.BESIDE) }))
  const bare = await servePage('bareStart', sandbox)
  try {
    return await compareSites([
      { name: 'app', url: app.url, paths },
      ...(beside ? [{ name: 'beside', url: beside.url, paths }] : []),
      { name: 'bare', url: bare.url, paths: barePaths },
    ])
  } finally {
    for (const server of [app, beside, bare]) await (server && server.close())
  }
}
