import type { Page } from 'playwright'

/** The page's own work in ms of processor time, so that others on this machine don't count. */
export async function meter(page: Page) {
  const browser = await page.context().newCDPSession(page)
  await browser.send('Performance.enable', { timeDomain: 'threadTicks' })
  const read = async () => {
    const { metrics } = await browser.send('Performance.getMetrics')
    return (metrics.find(({ name }) => name === 'TaskDuration')?.value ?? 0) * 1000
  }
  return async (action: () => Promise<unknown>) => {
    const before = await read()
    await action()
    return (await read()) - before
  }
}
