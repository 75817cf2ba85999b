import { expect, test } from 'vitest'
import { openRoad } from './road'

test('a login that has ended is reported once and leads back to the page it was needed on', async () => {
  const { page, open, control } = await openRoad({ buyer: 'new' })
  control('net.fail', { match: 'GET apis/order/buyer/cart/groupList', as: '401' })
  await open('/pages/order/list?tab=2')
  await page.getByText('登录已失效').click()
  expect(await page.evaluate(() => Object.keys(localStorage).filter((key) => /token|user/.test(key)))).toEqual([])

  await page.getByText('重新登录', { exact: true }).click()
  await page.waitForURL((url) => url.pathname === '/pages/login/index')
  expect(new URL(page.url()).searchParams.get('redirect')).toBe('/pages/order/list?tab=2')
  await page.getByText('登录已失效').waitFor({ state: 'detached' })
})

test('a visitor who declines to log in lands on a page that is open to everybody', async () => {
  const { page } = await openRoad({ start: '/pages/order/list' })
  await page.getByText('暂不').click()
  await page.waitForURL('**/pages/home/index')
})

test('an app that starts offline goes on by itself as soon as there is a network', async () => {
  const { page, open } = await openRoad()
  await page.addInitScript(() => {
    let isOnline = false
    Object.defineProperty(Navigator.prototype, 'onLine', { get: () => isOnline })
    addEventListener('test:online', () => {
      isOnline = true
      dispatchEvent(new Event('online'))
    })
  })
  const asked: string[] = []
  page.on('request', (request) => {
    if (request.url().startsWith('https://api.')) asked.push(request.url())
  })
  await open('/pages/home/index')
  await page.getByText('酥禾仓').first().waitFor()
  expect(asked).toEqual([])
  await page.evaluate(() => dispatchEvent(new Event('test:online')))
  await expect.poll(() => asked.length).toBeGreaterThan(0)
})
