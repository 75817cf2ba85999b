/*
 * Measures two things about the shop, both against a bare Vue page on the same sandbox: how long
 * its first block takes after a tap, and how smoothly a long shop scrolls. `run` serves both pages
 * and gives each measurement a browser context of its own, except the reopening, which needs the
 * page just used. A script injected by `openPhone` leaves the time in `window.took`, where
 * `tapShop` waits for it. The network rules are shared state in the sandbox, so a round sets them
 * and clears them again. `decorate` alters the stored shop and therefore runs only after the taps.
 */
import { chromium, type Browser, type Page } from 'playwright'
import { spus } from '../sandbox/families/catalog'
import { db, named } from '../sandbox/kit'
import { serveApp, startSandbox } from '../sandbox/serve'
import { buildApp } from '../scripts/build.mjs'
import { findChromium } from '../scripts/chromium.mjs'
import { ride } from './shared/ride'
import { servePage } from './shared/servePage'

const ROUNDS = 11
const ANSWER = 100 // ms
/**
 * Sorts a copy and takes the upper middle: index 5 of 11 rounds, index 1 of 3. An empty list gives
 * NaN.
 */
const median = (numbers: number[]) => [...numbers].sort((a, b) => a - b)[Math.floor(numbers.length / 2)] ?? NaN

/** ms from a tap on the way into the shop until its first block has been painted. */
function watchTaps() {
  // Listens in the capture phase, so the clock is set up before the card's own handler starts to
  // open the shop.
  addEventListener(
    'click',
    (event) => {
      if (!(event.target instanceof Element) || !event.target.closest('.shop-card')) return
      // The event's time stamp runs on the same clock as `performance.now()`, so time the tap
      // spent waiting for a busy main thread counts too.
      const start = event.timeStamp
      const look = () => {
        if (!document.querySelector('.block')) return requestAnimationFrame(look)
        // A frame callback runs before its frame is painted; the next one comes after the block
        // was drawn.
        requestAnimationFrame(() => Object.assign(window, { took: performance.now() - start }))
      }
      // Wipes the time of an earlier tap, which `tapShop` would otherwise return at once when the
      // shop is opened a second time.
      Object.assign(window, { took: undefined })
      requestAnimationFrame(look)
    },
    true,
  )
}

async function tapShop(page: Page): Promise<number> {
  await page.locator('.shop-card').click()
  const took = await page.waitForFunction(() => (window as { took?: number }).took)
  return Number(await took.jsonValue())
}

const place = {
  addressId: '0',
  receiverName: '',
  receiverPhone: '',
  detailAddress: '',
  houseNumber: '',
  label: '',
  isDefault: 0,
  province: '浙江省',
  city: '杭州市',
  district: '西湖区',
  lng: 120.13,
  lat: 30.26,
}

/** A phone with a known address, its processor slowed four times, on a page that has come to rest. */
async function openPhone(browser: Browser, url: string, ready = '.shop-card'): Promise<Page> {
  const context = await browser.newContext({ viewport: { width: 375, height: 812 }, deviceScaleFactor: 2 })
  await context.addInitScript(watchTaps)
  // Encoded twice: what is stored is a JSON string that itself holds JSON, so one parse yields
  // text and only the second the address. Init scripts run before the page's own, so the address
  // is there at the first read.
  await context.addInitScript(
    (address) => localStorage.setItem('current_address', address),
    JSON.stringify(JSON.stringify(place)),
  )
  const page = await context.newPage()
  await page.goto(url)
  await page.locator(ready).first().waitFor()
  await page.waitForTimeout(1000)
  // Slowed only now, so that loading runs at full speed and just the tap or the ride is measured
  // on the slow processor.
  await (await context.newCDPSession(page)).send('Emulation.setCPUThrottlingRate', { rate: 4 })
  return page
}

/** 20 blocks: ten lists of 20 products each, with a video after each. */
function decorate(shopId: string, spuIds: string[]): void {
  const block = (type: string, i: number, componentVersion: number, property: object) => ({
    instanceId: `${type}-${i}`,
    type,
    componentVersion,
    property,
  })
  // Repeats the ids in turn until there are 20: with three ids, the fourth place holds the first
  // again. It needs at least one id.
  const products = Array.from({ length: 20 }, (_, i) => spuIds[i % spuIds.length])
  const components = Array.from({ length: 10 }, (_, i) => [
    block('ProductList', i, 1, { spuIds: products, layout: i % 2 ? 'singleColumn' : 'threeColumn' }),
    block('Video', i, 3, { source: `video/${i % 2 ? 'cake' : 'bread'}.webm`, displayMode: 'ratio16x9' }),
  ]).flat()
  // Keeps the other fields of the stored decoration and replaces only its blocks.
  const document = JSON.parse(db.storefront.decorations.get(shopId) ?? '')
  db.storefront.decorations.set(shopId, JSON.stringify({ ...document, components }))
}

export async function run() {
  await buildApp()
  const sandbox = await startSandbox()
  const app = await serveApp({ sandbox })
  const bare = await servePage('bareShop', sandbox)
  const browser = await chromium.launch({ executablePath: findChromium() })
  const shopId = named('shop.full')
  const spuIds = spus().flatMap((one) => (one.shopId === shopId && one.status === 4 ? one.id : []))
  const product = `${app.url}pages/product/detail?id=${spuIds[0]}`
  try {
    const rounds: { ours: number; theirs: number; again: number }[] = []
    for (let round = 0; round < ROUNDS; round++) {
      for (const match of ['GET apis', 'POST apis']) {
        // The count of 1e9 keeps the delay in force for the whole round; `net.clear` at its end
        // removes it, hence the setting anew.
        sandbox.control('net.fail', { match, as: 'slow', ms: ANSWER, times: 1e9 })
      }
      const yardstick = await openPhone(browser, `${bare.url}?id=${shopId}`)
      const theirs = await tapShop(yardstick)
      await yardstick.context().close()

      const page = await openPhone(browser, product)
      const ours = await tapShop(page)
      await page.waitForTimeout(1000)
      await page.goBack()
      // The old blocks must be gone before the next tap, or the watcher would find one of them
      // immediately and report almost nothing.
      await page.locator('.decoration').waitFor({ state: 'detached' })
      sandbox.control('net.clear')
      // From here requests hang instead of being late, so a block can only appear from what the
      // page has kept.
      for (const match of ['GET apis', 'POST apis']) sandbox.control('net.fail', { match, as: 'hang', times: 1e9 })
      rounds.push({ ours, theirs, again: await tapShop(page) })
      await page.context().close()
      sandbox.control('net.clear')
    }

    decorate(shopId, spuIds)
    const rates = { shop: [] as number[], pictures: [] as number[] }
    for (let round = 0; round < 3; round++) {
      // Neither page has a shop card to wait for, so each names its own sign of being ready.
      const shop = await openPhone(browser, `${app.url}pages/supplier/home?id=${shopId}`, '.block')
      rates.shop.push((await ride(shop)).framesPerSecond)
      await shop.context().close()
      const pictures = await openPhone(browser, `${bare.url}?id=${shopId}&pictures=200`, 'img')
      rates.pictures.push((await ride(pictures)).framesPerSecond)
      await pictures.context().close()
    }
    const [shop, pictures] = [median(rates.shop), median(rates.pictures)]
    const mid = (of: 'ours' | 'theirs' | 'again') => median(rounds.map((one) => one[of])).toFixed(0)
    // The ratio is taken within each round and then its median, so it may differ from the quotient
    // of the two times beside it: 200/100, 330/300 and 400/200 give 2.00, while the medians are
    // 330 and 200.
    return [
      {
        name: `shop: first block after a tap, answers in ${ANSWER} ms, against a bare Vue page`,
        value: `${median(rounds.map(({ ours, theirs }) => ours / theirs)).toFixed(2)} (${mid('ours')} and ${mid('theirs')} ms)`,
      },
      { name: 'shop: the same when it is opened again, with no answer at all', value: `${mid('again')} ms` },
      {
        name: 'shop of 20 blocks, 200 products, 10 videos: frame rate against its pictures alone',
        value: `${(shop / pictures).toFixed(2)} (${shop.toFixed(0)} and ${pictures.toFixed(0)} a second)`,
      },
    ]
  } finally {
    // The browser goes first, then the two servers, and last the sandbox that both were given.
    await browser.close()
    await Promise.all([app.close(), bare.close()])
    await sandbox.close()
  }
}
