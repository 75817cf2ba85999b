/*
 * Follows a buyer from the start of the app to a paid order and checks what reaches the collector.
 * `start` and `buyOneProduct` make the calls, and `boughtOneProduct` lists the events that the
 * purchase must cause, so the two have to change together. The road is taken without consent, then
 * over an outage and a restart, and last against the sandbox's collector.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { useSandbox } from '../../sandbox/testing'
import type { AnalyticsEvent } from './eventBuilder'
import { names, Phone } from './testing'

const TOKEN = 'eyJh.eyJl.c2ln'

type App = Awaited<ReturnType<Phone['openApp']>>

/** What the root component does at its creation and first show. */
function start(app: App): void {
  app.analytics.trackAppLaunch()
  // The phone keeps interceptors for `push` only, so five kinds installed still track each opening
  // once.
  for (const kind of ['push', 'replace', 'relaunch', 'switchTab', 'back'] as const) app.installNavigationTracking(kind)
  app.startAnalyticsConfigPolling()
  app.trackAppShowStep()
}

async function buyOneProduct(phone: Phone, app: App): Promise<void> {
  await phone.open('/pages/product/detail?id=7001')
  // `productPageSource` is asked after the opening, because the navigation itself records the
  // source.
  app.trackProductDetailView({ product_id: '7001', price: '12.5', page_source: app.productPageSource('7001') })
  app.trackCommerceEvent('add_to_cart', { product_id: '7001', sku_id: '7101', quantity: 2 })
  await phone.open('/pages/cart/index')
  app.trackCommerceEvent('cart_view', { item_count: 2, total_amount: 25 })
  // One id, made once, ties the cart, order and payment events together.
  const checkout = { checkout_id: app.createCheckoutId(), item_count: 1, total_amount: 25 }
  app.trackCommerceEvent('cart_checkout_click', checkout)
  await phone.open('/pages/order/confirm?source=cart')
  app.trackCommerceEvent('order_submit_click', checkout)
  app.trackCommerceEvent('order_submit_success', { ...checkout, order_id: '9001' })
  await phone.open('/pages/payment/index?orderId=9001')
  const payment = { checkout_id: checkout.checkout_id, order_id: '9001', payment_method: 1, amount: 25 }
  app.trackCommerceEvent('payment_click', payment)
  await phone.open('/pages/payment/result?orderId=9001')
  app.trackPaymentSuccessOnce({ ...payment, payment_no: 'P1' })
}

/**
 * `product_click` precedes `page_leave`: it is recorded before the navigation, while leave and
 * view follow a turn after it.
 */
const boughtOneProduct = [
  ...['product_click', 'page_leave', 'page_view', 'product_detail_view', 'add_to_cart'],
  ...['page_leave', 'page_view', 'cart_view', 'cart_checkout_click'],
  ...['page_leave', 'page_view', 'order_submit_click', 'order_submit_success'],
  ...['page_leave', 'page_view', 'payment_click', 'page_leave', 'page_view', 'payment_success'],
]

const sandbox = useSandbox()

let phone: Phone
beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval', 'Date'] })
  phone = new Phone()
})

test('before the buyer has consented nothing is stored or sent', async () => {
  const app = await phone.openApp()
  start(app)
  await buyOneProduct(phone, app)
  app.trackAppHideStep()
  await phone.wait(60_000)
  // Covers the question for the configuration too, since the phone notes each request before
  // answering.
  expect(phone.requests).toEqual([])
  expect([...phone.storage.content.keys()].filter((key) => key.startsWith('analytics:'))).toEqual([])
})

test('a road from home to a paid order arrives in order, over an offline minute and a restart', async () => {
  phone.storage.setItem('token', 'a.b')
  // Has to be stored before consent is granted, which reads the session to learn the buyer's id.
  phone.storage.setItem('user_info', { userId: '7', userType: 1 }) // he has just logged in for the first time
  const app = await phone.openApp()
  app.grantAnalyticsConsent()
  start(app)
  await phone.wait(0)
  await phone.open('/pages/login/phone?redirect=%2Fpages%2Fuser%2Findex')
  await phone.open(`/pages/chat-web-view/index?src=${encodeURIComponent(`/hybrid/html/chat/?token=${TOKEN}`)}`)
  // Gives the first events time to go out while there is still a network.
  await phone.wait(15_000)

  phone.networkType = 'none'
  await buyOneProduct(phone, app)
  await phone.wait(60_000)
  // Timers and modules are gone after this, so the purchase can arrive only from the stored queue.
  const restarted = await phone.openApp()
  start(restarted)
  phone.networkType = 'wifi'
  await phone.wait(60_000)

  // The two pairs after the first view are the login and chat pages. The restarted app sends no
  // `page_leave` for the payment result, because the current page was known only in memory.
  expect(names(phone.received)).toEqual([
    ...['app_launch', 'session_start', 'app_show', 'page_view'],
    ...['page_leave', 'page_view', 'page_leave', 'page_view'],
    ...boughtOneProduct,
    ...['app_launch', 'session_start', 'app_show', 'page_view'],
  ])
  // As many ids as events means that the outage and the restart made nothing arrive twice.
  expect(new Set(phone.received.map((event) => event.event_id)).size).toBe(phone.received.length)
  expect(new Set(phone.received.map((event) => [event.is_login, event.login_id].join()))).toEqual(new Set(['true,7']))
  // The stored login is "a.b", so a hit could come only from the token in the chat page's address.
  expect(JSON.stringify([phone.received, ...phone.storage.content])).not.toContain('eyJ')
})

test('the collector of the sandbox takes the whole road', async () => {
  // Replaces the phone's own `send`, so `requests` and `received` stay empty here and the events
  // are read from the sandbox. Data travels as a query or, for POST, as a JSON body; an answer
  // that is not JSON becomes an empty text.
  phone.send = async ({ url, method, data, header }) => {
    const query = method === 'POST' ? '' : `?${new URLSearchParams(data as Record<string, string>)}`
    const body = method === 'POST' ? JSON.stringify(data) : undefined
    const answer = await sandbox.send(url + query, { method, headers: header, body })
    return { statusCode: answer.status, data: await answer.json().catch(() => ''), header: {} }
  }
  const app = await phone.openApp()
  app.grantAnalyticsConsent()
  start(app)
  await phone.wait(0)
  await buyOneProduct(phone, app)
  const events = () => sandbox.control('analytics.list') as AnalyticsEvent[]
  const expected = ['app_launch', 'session_start', 'app_show', 'page_view', ...boughtOneProduct]
  // Under fake timers each check also moves the clock on by the interval, which lets the sending
  // timers run.
  await vi.waitFor(() => expect(names(events())).toEqual(expected), { timeout: 60_000, interval: 1000 })
  // Includes the earliest events, which may be built before the network type is known.
  expect(new Set(events().map((event) => event.network_type))).toEqual(new Set(['wifi']))
  expect(events().at(-1)).toMatchObject({
    app_name: '酥禾仓',
    page_path: '/pages/payment/result?orderId=9001',
    properties: { payment_no: 'P1', order_id: '9001', amount: 25 },
  })
})
