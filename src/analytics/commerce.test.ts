/*
 * Checks the shop's events as they lie in the queue of a simulated phone. The phone has no
 * network, so events stay in `phone.queued` to be inspected.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { toUniqueEventTexts } from './commerce'
import { names, Phone } from './testing'

let phone: Phone

beforeEach(() => {
  vi.useFakeTimers()
  phone = new Phone()
  phone.networkType = 'none'
  phone.storage.setItem('analytics:consent_granted', true)
})

test('a payment counts once, also after a restart', async () => {
  const earlier = Array.from({ length: 200 }, (_, i) => `P${i}`)
  phone.storage.setItem('analytics_payment_success_nos', earlier)
  let app = await phone.openApp()
  // Only P200 is new: P3 is stored already, the padded P200 trims to the same number, and the last
  // two have none.
  for (const payment_no of ['P3', 'P200', ' P200 ', '', null]) app.trackPaymentSuccessOnce({ payment_no })
  app = await phone.openApp()
  app.trackPaymentSuccessOnce({ payment_no: 'P200' })
  expect(names(phone.queued)).toEqual(['payment_success'])
  // 200 numbers are kept, so P200 pushes out P0.
  expect(phone.storage.getItem('analytics_payment_success_nos')).toEqual([...earlier.slice(1), 'P200'])
})

test.each([
  ['12.5', { price: 12.5 }],
  ['', {}],
  ['面议', {}],
])('a product seen at the price "%s"', async (price, expected) => {
  const app = await phone.openApp()
  // The padded id is trimmed, while the null source and a price that is no number are left out.
  app.trackProductDetailView({ product_id: ' 7 ', sku_id: '1', category_id: '2', price, page_source: null })
  expect(phone.queued[0]?.properties).toEqual({ product_id: '7', sku_id: '1', category_id: '2', ...expected })
})

test('ids are texts, each once', () => {
  expect(toUniqueEventTexts([' 7', '7', '', null, 8])).toEqual(['7', '8'])
  expect(toUniqueEventTexts(undefined)).toEqual([])
})
