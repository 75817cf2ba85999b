/*
 * Walks a buyer from the home page through cart and cashier to a paid order, then reads what the
 * sandbox's collector has received. The road starts on the search page, so that splash, location
 * and the analytics switch are settled before home is opened.
 */
import { expect, test, vi } from 'vitest'
import { openRoad } from './road'

interface Event {
  event_id: string
  event_name: string
}

test('the collector learns of a road from the home page to the paid order, in order and once', async () => {
  const { page, control, tapOutside, open, buyer, errors } = await openRoad({
    buyer: 'demo',
    start: '/pages/search/index',
  })
  for (const position of [1, 2]) await control('splash.set', { position, on: false })
  await page.context().grantPermissions(['geolocation'])
  await page.context().setGeolocation({ latitude: 30.27, longitude: 120.15 })
  await page.waitForFunction(() => localStorage.getItem('analytics_enabled')) // as after his login
  await open('/')
  await page.locator('.buyer-product-card').first().tap()
  await page.getByText('加入购物车').tap()
  await page.getByText('确认加购').tap()
  await page.getByText('已加入购物车').waitFor()
  await page.getByRole('button', { name: /^购物车/ }).tap()
  await page.getByText(/^结算\(/).tap()
  await page.getByRole('button', { name: /^支付 ¥/ }).tap()
  await page.getByText(/^确认支付¥/).tap()
  await tapOutside('确认支付')
  await page.getByText('支付成功').waitFor()

  const events = () => control('analytics.list') as Event[]
  // Drops what the app reports of itself by prefix, so `payment_click` stays and a name beginning
  // with `page_` goes.
  const commerce = () =>
    events()
      .map((event) => event.event_name)
      .filter((name) => !/^(app|session|page)_/.test(name))
  // Events may arrive after the page shows success, so the last one is waited for before the whole
  // order is compared.
  await vi.waitFor(() => expect(commerce()).toContain('payment_success'), { timeout: 15_000, interval: 500 })
  expect(commerce()).toEqual([
    ...['product_click', 'product_detail_view', 'add_to_cart', 'cart_view', 'cart_checkout_click'],
    ...['order_submit_click', 'order_submit_success', 'payment_click', 'payment_success'],
  ])
  // An event delivered twice would make fewer ids than events.
  expect(new Set(events().map((event) => event.event_id)).size).toBe(events().length)
  expect(JSON.stringify(events())).not.toContain(buyer?.token)
  expect(errors).toEqual([])
})
