/*
 * Runs the product, category, listing and search requests against a replaced backend and checks
 * what is sent and what is read from the answer. The main concern is bad data: one broken record
 * goes through the different readers, and each must drop or mend the broken parts and keep the
 * rest. A missing list of products reads as empty, while a missing page or tree must be an error.
 */
import { expect, test } from 'vitest'
import { useBackend } from '@/base/request/testing'
import { replaceHost } from '@/host/testing'
import { fetchProductDetail, isProductOnSale, listProductsBySpuIds, resolveProductImages } from './products'
import { fetchCategoryTree } from './categories'
import { listLegacyCategories, searchProductsLegacy } from './listing'
import { fetchSearchDiscovery, requestProductSearchPage } from './search'

const { backend, expectRequest } = useBackend()

const cdn = 'https://cdn.sandbox.test'
const product = 'apis/product/V1.0.0/buyer'
const place = { province: '浙江省', city: '杭州市', district: '西湖区', lng: 120.1, lat: 30.2 }
/**
 * Coordinates of 0, 0 make the whole place unknown, even with province, city and district filled
 * in.
 */
const nowhere = { ...place, lng: 0, lat: 0 }

// A key is trimmed and put on the CDN, and a packed "/static/" path stays as it is. Lists that are
// absent become empty ones, in the SKU too, so callers can index them without a check.
test('a product always has lists of display addresses', () => {
  const sku = { id: '2', retailPrice: 1 }
  expect(
    resolveProductImages({ id: '1', spuName: '面粉', mainImages: [' a.jpg ', '/static/x.png'], skus: [sku] }),
  ).toMatchObject({ mainImages: [`${cdn}/a.jpg`, '/static/x.png'], skus: [{ ...sku, skuImages: [] }] })
  expect(resolveProductImages({ id: '1', spuName: '面粉' })).toMatchObject({ mainImages: [], skus: [] })
})

// Only a whole number from 0 to 7 other than 4 takes a product off sale. 8 and 3.5 are no known
// status and count as 4, just like a missing one; text is trimmed before it is read.
test.each([
  [4, true],
  [' 4 ', true],
  [undefined, true],
  ['', true],
  [8, true],
  [3.5, true],
  [5, false],
  [0, false],
])('status %j on sale: %s', (status, onSale) => expect(isProductOnSale(status)).toBe(onSale))

// The address "0" must reach the server: only null and undefined are left out, so a plain truth
// test on the address would break the first row. An empty keyword is likewise sent and not
// dropped.
test.each<[string, () => Promise<unknown>, string, unknown]>([
  [
    'the device address counts as one',
    () => fetchProductDetail('9', '0'),
    `${product}/products/getDetail`,
    { id: '9', addressId: '0' },
  ],
  ['no address', () => fetchProductDetail('9', null), `${product}/products/getDetail`, { id: '9' }],
  [
    'an empty keyword asks for everything, an unknown place is left out',
    () => requestProductSearchPage({ pageSize: 10, keyword: '', priceRange: [], ...nowhere }),
    `${product}/search/page`,
    { pageSize: 10, keyword: '' },
  ],
])('%s', (_, call, path, body) => expectRequest(call, path, body))

test('product lists need no login and show no failure of their own', async () => {
  backend.data = null
  expect(await listProductsBySpuIds({ spuIds: ['1'] })).toEqual([])
  expect(backend.sent[0]?.header).not.toHaveProperty('token')

  // From here the server answers 500. The caller must still get the rejection with the server's
  // message, though no toast is shown for it.
  const undo = replaceHost({
    http: { request: async () => ({ statusCode: 500, data: { message: '忙' }, header: {} }) },
  })
  await expect(listProductsBySpuIds({ spuIds: ['1'] })).rejects.toThrow('忙')
  undo()
  expect(backend.toasts).toEqual([])
})

/**
 * Holds nulls where text, numbers and rows belong, numbers as text, an http picture, and SKUs and
 * coupons without an id.
 */
const broken = {
  id: 7,
  spuName: null,
  minPrice: null,
  saleCount: '12',
  isWeighed: '1',
  mainImages: [null, 'http://a.test/a.png'],
  skus: [null, { id: null }, { id: 8, skuImages: null, specValues: { 规格: 5, 颜色: null }, retailPrice: '3.5' }],
  claimableCoupons: [null, {}, { id: 9 }],
}
const sku = { id: '8', skuImages: [], specValues: { 规格: '5' }, retailPrice: 3.5 }
/**
 * Leaves the pictures out, because not every reader makes display addresses of them. The status is
 * 4 although none was sent.
 */
const sound = { id: '7', spuName: '', saleCount: 12, isWeighed: true, status: 4, skus: [sku], shopId: '' }
const shown = { ...sound, mainImages: ['https://a.test/a.png'], claimableCoupons: [{ id: '9' }] }

test.each<[string, () => Promise<unknown>, sent: unknown, read: object]>([
  ['products', () => listProductsBySpuIds({ spuIds: ['7'] }), [null, broken], [shown]],
  [
    'a page',
    () => requestProductSearchPage({ pageSize: 10 }),
    { list: [null, broken], nextCursor: 3, hasMore: true },
    { list: [shown], nextCursor: '3', hasMore: true },
  ],
  ['one product', () => fetchProductDetail('7'), { ...broken, productParams: null }, { ...sound, productParams: {} }],
  [
    'a numbered page, where an empty row still counts',
    () => searchProductsLegacy({ page: 1, size: 10 }),
    { list: [null, broken], total: '2' },
    { list: [sound], total: 2, leftOut: 1 },
  ],
  [
    'categories',
    fetchCategoryTree,
    { categories: [null, { id: 1, categoryName: null, categoryIcon: 'http://a.test/a.png', children: [null, {}] }] },
    { categories: [{ id: '1', categoryName: '', categoryIcon: 'https://a.test/a.png', children: [] }] },
  ],
  ['older categories', listLegacyCategories, [null, { id: 1, name: null }], [{ id: '1', name: '', children: [] }]],
  [
    'keywords',
    fetchSearchDiscovery,
    { historyKeywords: null, hotKeywords: [null, '面粉'] },
    { historyKeywords: [], hotKeywords: ['面粉'] },
  ],
])('%s: broken fields and rows cost nothing else', async (_, ask, sent, read) => {
  backend.data = sent
  const answer = await ask()
  expect(answer).toMatchObject(read)
  // toMatchObject ignores extra fields, so leftovers need a check of their own. JSON leaves out
  // undefined members, hence minPrice may be there as undefined, but neither as null nor as 0,
  // which would read as free.
  expect(JSON.stringify(answer)).not.toMatch(/null|minPrice/)
})

// Without this, a failed load would look like a search without hits or a shop without categories.
test('a page or tree that is missing is a failure, and not an empty one', async () => {
  backend.data = null
  await expect(requestProductSearchPage({ pageSize: 10 })).rejects.toThrow()
  await expect(fetchCategoryTree()).rejects.toThrow()
})
