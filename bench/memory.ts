/*
 * Measures the heap of the page on the home page, with ten more pages stacked on it, and after
 * going back. It drives the stack through two functions that the served page offers on its window.
 * The whole trip is made twice and only the second one is reported, against a home page measured
 * between the two. What remains above that figure after the return is what the trip left behind.
 */
import { chromium } from 'playwright'
import { startSandbox } from '../sandbox/serve'
import { findChromium } from '../scripts/chromium.mjs'
import { servePage } from './shared/servePage'

/**
 * Several pages occur twice, and the two searches have different keywords, so the stack holds more
 * than one instance of the same page.
 */
const PAGES = [
  'search/index',
  'search/result?keyword=%E9%BB%84%E6%B2%B9',
  'product/list',
  'category/index',
  'login/index',
  'search/index',
  'search/result?keyword=%E9%9D%A2%E7%B2%89',
  'product/list',
  'category/index',
  'agreement/detail?code=user_service_agreement',
]

interface BenchWindow {
  push(o: { url: string; duration: number }): Promise<unknown>
  back(o: { count: number; duration: number }): Promise<void>
}

/** Ten pages opened one upon the other, and the way back: what stays in memory. */
export async function run() {
  const sandbox = await startSandbox()
  const app = await servePage('stack', sandbox)
  const browser = await chromium.launch({ executablePath: findChromium() })
  try {
    const context = await browser.newContext({ viewport: { width: 375, height: 812 } })
    const page = await context.newPage()
    const devtools = await context.newCDPSession(page)
    // Waits a second for late work to end, then forces a garbage collection, so that the figure
    // counts what is still referenced and not what merely awaits collection. The result is in
    // units of 1024 × 1024 bytes.
    const heap = async () => {
      await page.waitForTimeout(1000)
      await devtools.send('HeapProfiler.collectGarbage')
      const { usedSize } = await devtools.send('Runtime.getHeapUsage')
      return usedSize / 1024 / 1024
    }
    const wander = async () => {
      for (const path of PAGES) {
        // Pages are pushed one by one, each given 300 ms to draw before the next covers it.
        await page.evaluate((url) => (window as unknown as BenchWindow).push({ url, duration: 0 }), `/pages/${path}`)
        await page.waitForTimeout(300)
      }
      // Must be read before the way back, while all ten pages are still on the stack.
      const open = await heap()
      await page.evaluate((count) => (window as unknown as BenchWindow).back({ count, duration: 0 }), PAGES.length)
      return { open, after: await heap() }
    }

    await sandbox.control('splash.set', { position: 1, on: false })
    await sandbox.control('splash.set', { position: 2, on: false })
    await page.goto(app.url)
    await page.waitForSelector('.buyer-product-card')
    await wander() // the pages' code and caches come once and stay
    // Measured after the first trip, so code loaded along the way is already in this figure and
    // does not look like a leak.
    const home = await heap()
    const { open, after } = await wander()
    return [
      { name: 'memory: home page', value: `${home.toFixed(1)} MB` },
      { name: 'memory: ten more pages open', value: `${open.toFixed(1)} MB` },
      { name: 'memory: back on the home page', value: `${after.toFixed(1)} MB` },
    ]
  } finally {
    await browser.close()
    await app.close()
    await sandbox.close()
  }
}
