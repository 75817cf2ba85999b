/*
 * Checks what shared request functions put on the wire and what they make of the answer. A
 * replaced host records outgoing requests in sent, answers them with whatever data holds at that
 * moment, and collects toasts. Before each test these are reset and a new Pinia is set up, and
 * afterwards the host is put back. So a test sets data first, then calls, then looks at sent or
 * the result.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test } from 'vitest'
import type { HttpRequest } from '@/host/http'
import { memoryStorage, replaceHost } from '@/host/testing'
import { removeLedgerCategory } from '@/pages/assistant/ledger'
import { claimCoupon, fetchUserCouponPage } from '@/shared/coupon/coupons'
import { fetchShopFollowStatus } from '@/shared/favorite/favorites'
import { findInvoicePage, getInvoiceDetail } from '@/shared/invoice/invoices'
import { orderApi } from '@/shared/order/orders'
import { fetchProductDetail, listProductsBySpuIds } from '@/shared/product/products'
import { requestProductSearchPage } from '@/shared/product/search'
import { fetchProductReviewPage } from '@/shared/review/reviews'
import { getShopCategoryProducts, requestShopProductsPage } from '@/shared/shop/shops'

const place = { province: '浙江省', city: '杭州市', district: '西湖区', lng: 120.1, lat: 30.2 }
/**
 * Coordinates of 0/0 mark a place as unknown, even though the names of province, city and district
 * are filled.
 */
const nowhere = { ...place, lng: 0, lat: 0 }

let sent: HttpRequest[]
let data: unknown
let toasts: string[]
/**
 * Does nothing until the first host is replaced, so that afterEach can call it in any case.
 */
let undo = () => {}

beforeEach(() => {
  sent = []
  toasts = []
  data = { list: [] }
  undo = replaceHost({
    storage: memoryStorage({ token: 'a.b', user_info: { userId: '7', userType: 1 } }),
    network: { networkType: async () => ({ networkType: 'wifi' }) },
    http: {
      request: async (o) => {
        // The lookup of picture domains may slip in beside a call. It is left out of sent, so that
        // a count of 1 means the call under test.
        if (!o.url.endsWith('getQiniuDomains')) sent.push(o)
        return { statusCode: 200, data: { code: '0', data }, header: {} }
      },
    },
    ui: { toast: ({ title }) => void toasts.push(title) },
    log: { log: () => {} },
  })
  // A new Pinia keeps store state of one test from reaching the next.
  setActivePinia(createPinia())
})
afterEach(() => undo())

const product = 'apis/product/V1.0.0/buyer'

// Each row is a title, the call, the path after the host and the body. Ids that travel in the
// address are part of the path, and the body is then undefined. In the claim row the & within the
// id must be encoded as %26, or it would start a second parameter.
test.each<[string, () => Promise<unknown>, string, unknown]>([
  [
    'the device address counts as one',
    () => fetchProductDetail('9', '0'),
    `${product}/products/getDetail`,
    { id: '9', addressId: '0' },
  ],
  ['no address', () => fetchProductDetail('9', null), `${product}/products/getDetail`, { id: '9' }],
  [
    'blank words stay out, a known place goes along',
    () => requestShopProductsPage({ shopId: '1', pageSize: 10, cursor: '', keyword: '  ', sort: ' sales ', ...place }),
    `${product}/shop-products/page`,
    { shopId: '1', pageSize: 10, sort: 'sales', ...place },
  ],
  [
    'an empty keyword asks for everything, an unknown place is left out',
    () => requestProductSearchPage({ pageSize: 10, keyword: '', priceRange: [], ...nowhere }),
    `${product}/search/page`,
    { pageSize: 10, keyword: '' },
  ],
  [
    'shop categories are read, not posted',
    () => getShopCategoryProducts({ pageSize: 10, displayCategoryId: '3', cursor: 'c2' }),
    `${product}/shop-categories/products`,
    { pageSize: 10, displayCategoryId: '3', cursor: 'c2' },
  ],
  ['a claim has no body', () => claimCoupon('1&2'), 'apis/promotion/buyer/coupon-center/claim?id=1%262', undefined],
  [
    'no invoice id: the newest',
    () => getInvoiceDetail('5', ''),
    'apis/order/buyer/invoice/detail',
    { subOrderId: '5' },
  ],
  [
    'invoices are found by keyword',
    () => findInvoicePage({ pageNum: 1, pageSize: 10, count: true, invoiceStatus: 3, keyword: '黄油' }),
    'apis/order/buyer/invoice/findByPage',
    { pageNum: 1, pageSize: 10, count: true, invoiceStatus: 3, keyword: '黄油' },
  ],
  [
    'a whole order has an empty part id',
    () => orderApi.getBuyerOrderDetail({ orderId: '8' }),
    'apis/order/buyer/orderDetail',
    { orderId: '8', subOrderId: '' },
  ],
  [
    'all reviews',
    () => fetchProductReviewPage({ pageNum: 1, pageSize: 10, spuId: '9', tagType: '' }),
    'apis/order/buyer/reviews/product/page',
    { pageNum: 1, pageSize: 10, count: true, spuId: '9' },
  ],
  [
    'ids in their order',
    () => removeLedgerCategory('4', '2'),
    'apis/ledger/buyer/category/delete?id=4&bookId=2',
    undefined,
  ],
])('%s', async (_, call, path, body) => {
  await call()
  expect(sent).toHaveLength(1)
  expect(sent[0]?.url).toBe(`https://api.sandbox.test/${path}`)
  // toEqual treats a member that is undefined like one that is absent, so a left-out filter may be
  // either in the recorded body.
  expect(sent[0]?.data).toEqual(body)
})

test('product lists need no login and show no failure of their own', async () => {
  // An answer of null must read as an empty list.
  data = null
  expect(await listProductsBySpuIds({ spuIds: ['1'] })).toEqual([])
  // The storage does hold a token here, so this shows that the request leaves it out on purpose.
  expect(sent[0]?.header).not.toHaveProperty('token')

  // The first host is put back before the second replaces it, and undo then belongs to the second;
  // afterEach would otherwise restore the wrong one. The new storage is empty, and each request
  // fails with status 500.
  undo()
  undo = replaceHost({
    network: { networkType: async () => ({ networkType: 'wifi' }) },
    storage: memoryStorage(),
    http: { request: async () => ({ statusCode: 500, data: { message: '忙' }, header: {} }) },
    ui: { toast: ({ title }) => void toasts.push(title) },
    log: { log: () => {} },
  })
  // The server's message becomes that of the error, and telling the user is left to the caller.
  await expect(listProductsBySpuIds({ spuIds: ['1'] })).rejects.toThrow('忙')
  expect(toasts).toEqual([])
})

test('the page of a shop counts its products', async () => {
  data = { list: [{ id: '1', mainImages: [' a.jpg '] }], nextCursor: null, hasMore: false }
  // size is the number of products received, 1, while pageSize repeats the 20 that were asked for.
  expect(await requestShopProductsPage({ shopId: '1', pageSize: 20 })).toMatchObject({
    pageSize: 20,
    size: 1,
    list: [{ mainImages: ['https://cdn.sandbox.test/a.jpg'], skus: [] }],
  })
})

test('coupons without a total count as none', async () => {
  data = { list: [{ id: '1' }] }
  // The list has one coupon, but the total is 0 and is not counted from the list. Page and size
  // come from the request.
  expect(await fetchUserCouponPage({ pageNum: 2, pageSize: 5 })).toMatchObject({ total: 0, page: 2, size: 5 })
})

// Only the number 1 means followed; the text '1' does not.
test.each([
  [1, true],
  ['1', false],
  [0, false],
])('a shop answered with %j is followed: %s', async (answer, followed) => {
  data = answer
  expect(await fetchShopFollowStatus({ shopId: '1' })).toBe(followed)
})
