/*
 * Takes the app's asset files away in the middle of a visit and checks how far the buyer still
 * gets. The first two tests share a helper that answers asset requests with an HTML page until the
 * main frame navigates, so they go on with what was loaded before the helper ran. The third aborts
 * the requests for one file instead, lets them through again later, and counts the orders that
 * were sent meanwhile.
 */
import { expect, test } from 'vitest'
import { openRoad, type Road } from './road'

/** From now on every file of the app is another release's: a web server then gives the app's document in its place. */
async function replaceRelease({ page, url }: Road) {
  // What is still on its way would otherwise be answered with the HTML page too, so the files
  // fetched ahead must have arrived before the route is set.
  await page.waitForLoadState('networkidle')
  let isNew = false
  await page.route(`${url}assets/**`, async (route) => {
    const isStandIn = route.request().url().includes('OutsideApp') // for a phone's other apps, which bring their own
    // After a navigation the real files are served again, because the fresh document belongs to
    // the new release and names files that exist.
    if (isNew || isStandIn) return route.continue()
    // The answer has status 200, so a script fails by its content type and not by a 404.
    await route.fulfill({ contentType: 'text/html', body: '<!doctype html><title>酥禾仓</title>' })
  })
  page.on('request', (request) => {
    // The other app's iframe makes navigation requests as well; without the look at the main
    // frame, opening it would end the missing release too early.
    if (request.isNavigationRequest() && request.frame() === page.mainFrame()) isNew = true
  })
}

test('a buyer at the cart pays although a release has taken the files of the app away', async () => {
  const road = await openRoad({ buyer: 'demo', start: '/pages/cart/index' })
  const { page } = road
  // what leads to the paid order is fetched ahead, the map for a new address last
  await page.waitForRequest((file) => file.resourceType() === 'script' && /PlaceChooser-.*js/.test(file.url()))
  await replaceRelease(road)

  await page.getByText(/^结算\(/).tap()
  const pay = page.getByRole('button', { name: /^支付 ¥/ })
  await pay.waitFor()
  await page.locator('.address').tap()
  await page.getByText('新建地址').tap()
  await page.getByText('请选择地址位置').tap()
  const map = page.getByRole('dialog', { name: '选择地址' })
  await map.waitFor()
  await page.goBack()
  await map.waitFor({ state: 'detached' })
  await page.goBack()
  await page.getByText('新建地址').waitFor()
  await page.goBack()
  await pay.tap()
  await page.getByText(/^确认支付¥/).tap()
  await road.tapOutside('确认支付')
  await page.getByText('支付成功').waitFor()
})

test('a page of a release that is gone opens in the new one, when the buyer wants it again', async () => {
  const road = await openRoad({ buyer: 'demo', start: '/pages/user/index' })
  const { page } = road
  await page.getByText('我的收藏').waitFor()
  await replaceRelease(road)
  const isOld = () => page.evaluate(() => 'old' in window)
  // A mark on window lives as long as the document does, so its loss proves a real page load and
  // not a change of view.
  await page.evaluate(() => Object.assign(window, { old: true }))

  await page.getByText('我的收藏').tap()
  await page.getByText('页面打开失败，请重试').waitFor()
  // The failure alone must not reload the page: the old document stands until the buyer taps 重试.
  expect(await isOld()).toBe(true)
  await page.getByRole('button', { name: '重试' }).tap()
  await page.waitForURL('**/pages/user/favorites')
  await page.locator('.host-page').waitFor()
  expect(await isOld()).toBe(false)
})

test('an order whose cashier did not open is paid by the next tap, and made once', async () => {
  const road = await openRoad({ buyer: 'demo' })
  const { page } = road
  const orders: string[] = []
  page.on('request', (request) => {
    if (request.url().endsWith('/submitOrder')) orders.push(request.url())
  })
  await page.route(/assets\/payment-/, (route) => route.abort())
  await road.open('/pages/cart/index')
  await page.getByText(/^结算\(/).tap()
  const pay = page.getByRole('button', { name: /^支付 ¥/ })
  await pay.tap()
  await page.getByText('页面打开失败，请重试').waitFor()
  await page.unroute(/assets\/payment-/)
  await pay.tap()
  await page.getByText(/^确认支付¥/).waitFor()
  // Pay was tapped twice, but the second tap has to go on with the order of the first.
  expect(orders).toHaveLength(1)
})
