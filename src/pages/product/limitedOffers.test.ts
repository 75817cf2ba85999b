/*
 * Checks the words for an offer's price and stock, then the list of offers against a host that is
 * replaced before each test. The tests steer the server through `offers`: undefined makes it
 * answer with status 500, an array with 200 and that list.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { inPage, memoryStorage, replaceHost } from '@/host/testing'
import { readProduct } from '@/shared/product/products'
import { offerPrice, offerStock } from './offerTexts'
import { useLimitedOffers } from './useLimitedOffers'

/**
 * The fields of a case are spread last, so they can replace the default kind with 12 in stock.
 */
const product = (more: object) => readProduct({ id: 1, skus: [{ id: 2, stockQty: 12 }], ...more })

test.each([
  [9.99, '9.99'],
  [39.4, '39.4'],
  [40, '40.0'],
])('%d yuan', (minPrice, text) => expect(offerPrice(product({ minPrice }))).toBe(text))

test.each<[string, object, string]>([
  ['one kind', { skuCount: 1 }, '仅剩12件'],
  ['several kinds, of which the list shows one', { skuCount: 3 }, ''],
  ['a stock that the record does not have', { skus: [{ id: 2, stockQty: null }] }, ''],
])('stock of %s', (_, more, text) => expect(offerStock(product(more))).toBe(text))

let offers: unknown[] | undefined
let undo = () => {}
beforeEach(() => {
  undo = replaceHost({
    storage: memoryStorage(),
    log: { log: () => {} },
    ui: { toast: () => {} },
    network: { networkType: async () => ({ networkType: 'wifi' }) },
    http: {
      // `offers` is read at each request, so a test can change the server's answer while its page
      // stays open.
      request: async () => ({
        statusCode: offers ? 200 : 500,
        data: { code: 0, data: { list: offers, total: offers?.length } },
        header: {},
      }),
    },
  })
})
afterEach(() => undo())

test('shows the offers that the server has and no others, also after a failure', async () => {
  offers = undefined
  const { result: page } = inPage(() => useLimitedOffers())
  // The page starts its first request without handing out a promise, so the test has to poll for
  // the failure.
  await expect.poll(() => page.error.value).toBeDefined()
  expect(page.list.value).toEqual([])
  offers = []
  await page.refresh()
  expect([page.list.value, page.error.value]).toEqual([[], undefined])
  // The null entry is dropped, which leaves one of two. The sort has to differ from the first one,
  // 'DEFAULT', or `sortBy` returns without a request.
  offers = [null, { id: 1 }]
  await page.sortBy('SALES')
  expect(page.list.value).toHaveLength(1)
})
