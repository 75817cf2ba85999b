import { execFileSync } from 'node:child_process'
import { resolve } from 'node:path'
import { chromium, type Browser } from 'playwright'
import { onSale } from '../../sandbox/families/catalog'
import { named } from '../../sandbox/kit'
import type { startSandbox } from '../../sandbox/serve'
import { testedApp } from '../../scripts/build.mjs'
import { findChromium } from '../../scripts/chromium.mjs'
import { loggedIn, storedLogin } from '../../tests/roads/phone'
import { buildPage, serveFolder } from './servePage'
import { openSlowLine, PROTOCOLS, trustInLine } from './slowLine'

const ROUNDS = Number(process.env.ROUNDS) || 7
const LIMIT = 30_000

/** What a buyer looks at first, on the app's page and on the bare one. */
const LOOKS = {
  home: { icons: 'category icons', banner: 'first banner', place: "the buyer's place" },
  product: { product: 'price and "立即购买"' },
  category: { goods: 'first product' },
  order: { order: 'status and price' },
}
type Screen = keyof typeof LOOKS
const SCREENS = Object.keys(LOOKS) as Screen[]
const TITLES: Record<Screen, string> = {
  home: 'home',
  product: 'a product from a link',
  category: 'the category page from a link',
  order: 'an order from a link',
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
    order: () => /\d/.test(textOf('.order-detail .total')),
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

/** A cheap phone that has never been here: it knows neither the files nor the way to any host. */
async function visit(browser: Browser, { host, paths, login }: Site, screen: Screen) {
  const origin = `https://${host}`
  const context = await browser.newContext({
    viewport: { width: 375, height: 812 },
    deviceScaleFactor: 2,
    permissions: ['geolocation'],
    geolocation: { latitude: 30.2641, longitude: 120.1636 },
    storageState: { cookies: [], origins: screen === 'order' && login ? [{ origin, localStorage: login }] : [] },
  })
  try {
    await context.addInitScript(watchScreen, Object.keys(LOOKS[screen]))
    const page = await context.newPage()
    const devtools = await context.newCDPSession(page)
    await devtools.send('Emulation.setCPUThrottlingRate', { rate: 4 })
    await page.goto(`${origin}/${paths[screen]}`, { waitUntil: 'commit' })
    const seen = await page.waitForFunction(() => (window as { seen?: Times }).seen, undefined, { timeout: LIMIT })
    const times = (await seen.jsonValue()) as Times
    return { times, requests: await page.evaluate(() => Number((window as { requests?: number }).requests)) }
  } finally {
    await context.close()
  }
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

interface Site {
  name: string
  host: string
  /** the built page */
  folder: string
  paths: Partial<Record<Screen, string>>
  login?: ReturnType<typeof storedLogin>
}

/** Seconds until what a buyer looks at first is there, site by site. */
async function compareSites(sites: Site[], sandbox: { port: number }) {
  const rows: { name: string; value: string }[] = []
  const servers = await Promise.all(sites.map(({ folder }) => serveFolder(folder)))
  for (const protocol of PROTOCOLS) {
    const platform = await openSlowLine((host) => `http://127.0.0.1:${sandbox.port}/${host}`, protocol)
    const lines = await Promise.all(servers.map(({ url }) => openSlowLine(() => url.replace(/\/$/, ''), protocol)))
    const ways = [
      ...sites.map(({ host }, i) => `MAP ${host} ${lines[i]?.address}`),
      `MAP *.sandbox.test ${platform.address}`,
    ]
    const browser = await chromium.launch({
      executablePath: findChromium(),
      args: [trustInLine(), `--host-resolver-rules=${ways.join(',')}`],
    })
    for (const screen of SCREENS) {
      const visitors = sites
        .filter(({ paths }) => paths[screen] !== undefined)
        .map((site) => ({ site, visits: [] as Awaited<ReturnType<typeof visit>>[] }))
      // every site in each round, since the machine itself is now faster, now slower
      for (let round = 0; round < ROUNDS; round++) {
        for (const { site, visits } of visitors) visits.push(await visit(browser, site, screen))
      }
      const add = (what: string, read: (one: (typeof visitors)[number]) => string) =>
        rows.push({
          name: `${TITLES[screen]}: ${what}, ${protocol}`,
          value: visitors.map((one) => `${one.site.name} ${read(one)}`).join(', '),
        })
      for (const [look, title] of Object.entries(LOOKS[screen])) {
        add(title, ({ visits }) => `${(median(visits.map(({ times }) => times[look] ?? NaN)) / 1000).toFixed(2)} s`)
      }
      add('requests until then', ({ visits }) => String(median(visits.map(({ requests }) => requests))))
    }
    await browser.close()
    for (const line of [platform, ...lines]) line.close()
  }
  for (const server of servers) await server.close()
  return rows
}

/**
 * The app against a bare Vue page that asks for the same, on a line of 150 ms and 1.6 Mbit/s with the processor slowed
 * four times; the platform's hosts are their own, as in truth. `BESIDE` names another checkout, such as an older one, whose
 * app runs in the same rounds.
 */
export async function measureFirstScreens(sandbox: Awaited<ReturnType<typeof startSandbox>>) {
  const product = `id=${onSale().find(({ skus }) => skus.length > 1)?.id}`
  const order = `orderId=${named('order.parcels')}&subOrderId=${named('order.parcels.part')}`
  const app = {
    paths: {
      home: '',
      product: `pages/product/detail?${product}`,
      category: 'pages/category/index',
      order: `pages/order/detail?${order}`,
    },
    login: storedLogin(await loggedIn(sandbox, 'demo')),
  }
  const beside = process.env.BESIDE
  return compareSites(
    [
      { name: 'app', host: 'app.sandbox.test', folder: testedApp, ...app },
      ...(beside ? [{ name: 'beside', host: 'beside.sandbox.test', folder: await buildBeside(beside), ...app }] : []),
      {
        name: 'bare',
        host: 'bare.sandbox.test',
        folder: await buildPage('bareStart'),
        paths: { home: '?show=home', product: `?show=product&${product}`, category: '?show=category' },
      },
    ],
    sandbox,
  )
}
