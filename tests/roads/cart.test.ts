/*
 * Holds the cart page to the server's cart: after quick changes on a slow network, after a look at
 * another tab, and in how often it asks. The first test compares the screen, the cart that the
 * server holds and the amount of the checkout preview. In each test 结算(20) on the button is the
 * sign that the demo buyer's cart has loaded.
 */
import { expect, test } from 'vitest'
import type { CartSnapshot } from '../../src/shared/cart/cart'
import { openRoad } from './road'

test('ten quick changes on a slow network end in what the buyer sees, and in its price', async () => {
  const { page, open, control, buyer, sandbox, errors } = await openRoad({ buyer: 'demo' })
  await open('/pages/cart/index')
  await page.getByText('结算(20)').waitFor()

  // the first changes are answered last
  for (const ms of [2500, 2000, 2000, 1500, 200]) {
    // Five rules for two calls each cover the ten changes.
    control('net.fail', { match: 'POST apis/order/buyer/cart/', as: 'slow', ms, times: 2 })
  }
  const more = page.getByLabel('增加')
  const less = page.getByLabel('减少')
  const tick = (name: string) => page.getByRole('checkbox', { name })
  // `nth` counts the buttons there at the moment of the tap, so the line is removed only after the
  // last of these.
  await more.nth(0).tap()
  await less.nth(1).tap()
  // Tapped again further down, so this tick must end as it began, even if the two answers come in
  // the wrong order.
  await tick('选择日式吐司').tap()
  await more.nth(2).tap()
  await tick('选择可可里').tap()
  await more.nth(3).tap()
  await tick('选择天然可可粉').tap()
  await less.nth(4).tap()
  await page.getByText('移除', { exact: true }).tap()
  await tick('选择日式吐司').tap()
  await tick('选择新疆').tap()

  // Gives name, quantity and tick of each line. Lines on their way out and lines without a
  // quantity field are left out, as `held` leaves out goods that are not available.
  const seen = async () =>
    page
      .locator('.cart-line:not(.deleting)')
      .filter({ has: page.getByLabel('数量') })
      .evaluateAll((lines) =>
        lines.map((line) => [
          line.querySelector('.name')?.textContent,
          Number(line.querySelector('input')?.value),
          line.querySelector('[role=checkbox]')?.getAttribute('aria-checked') === 'true',
        ]),
      )
  await expect.poll(seen).toHaveLength(4)
  const wanted = await seen()

  const priced = page.waitForResponse(/checkout\/preview/)
  await page.getByText(/^结算\(/).tap()
  await page.getByText('结算中...').waitFor()
  const { data: preview } = await (await priced).json()
  await page.waitForURL('**/pages/order/confirm?*')

  // Asks the sandbox directly, past the page, so that the app's own idea of the cart cannot hide a
  // change that was lost.
  const serverCart = () =>
    fetch(`http://127.0.0.1:${sandbox.port}/api.sandbox.test/apis/order/buyer/cart/groupList`, {
      headers: { token: buyer?.token ?? '' },
    }).then(async (answer) => (await answer.json()).data as CartSnapshot)
  const held = async () =>
    (await serverCart()).groups
      .flatMap(({ items }) => items)
      .filter(({ available }) => available)
      .map(({ productName, quantity, checked }) => [productName, quantity, checked])
  await expect.poll(held, { timeout: 10_000 }).toEqual(wanted) // the ticks follow one by one
  // Read after the poll has settled, because a tick still to come would change the amount.
  expect(preview.itemAmount).toBe((await serverCart()).payableAmount)
  expect(errors).toEqual([])
})

test('the cart stands where it stood after a look at another tab', async () => {
  const { page } = await openRoad({ buyer: 'demo', start: '/pages/cart/index' })
  await page.getByText('结算(20)').waitFor()
  const place = () => page.locator('.host-page__area').last()
  // The cart must be long enough to scroll this far: the browser would cut the value down, and the
  // last check would fail.
  await place().evaluate((area) => (area.scrollTop = 150))
  await page.getByText('我的', { exact: true }).tap()
  await page.getByText('已认证').waitFor()
  await page.getByText('购物车', { exact: true }).tap()
  await page.getByText('结算(20)').waitFor()
  expect(await place().evaluate((area) => area.scrollTop)).toBe(150)
})

test('an app that opens with the cart asks for it once, and anew when the buyer comes from elsewhere', async () => {
  const { page, open, control } = await openRoad({ buyer: 'demo' })
  let asked = 0
  // Counts only the cart's own request, by the end of its address; changes to the cart go
  // elsewhere.
  page.on('request', (request) => void (request.url().endsWith('/cart/groupList') && asked++))
  const expectCart = async () => {
    await page.getByText('结算(20)').waitFor()
    await page.waitForLoadState('networkidle')
  }
  // Requests from the app's first start must be over before the count is set to zero.
  await page.waitForLoadState('networkidle')
  asked = 0
  // The slow round makes one request, and the lost one makes two, the second being the repeat.
  for (const as of ['slow', 'lost']) {
    control('net.fail', { match: 'GET apis/order/buyer/cart/groupList', as, ms: 1000, times: 1 })
    await open('/pages/cart/index')
    await expectCart()
  }
  expect(asked).toBe(1 + 2) // the lost one is asked for again

  // Home asks once for the number on the badge, which makes four, and opening the tab asks again,
  // which makes five.
  await open('/')
  const tab = page.getByRole('button', { name: '购物车' })
  await tab.locator('.badge').waitFor()
  expect(asked).toBe(4)
  await tab.tap()
  await expectCart()
  expect(asked).toBe(5)
})
