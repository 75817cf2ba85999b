/*
 * Pins down how loosely typed backend records turn into what the pages show: products, categories,
 * orders, coupons, after-sales, shops, market posts and jobs. The tests call plain functions with
 * small literal inputs and compare the results, so no request is answered here. Many rows hold odd
 * input on purpose, such as padded strings, numbers as text, null or unknown codes, because the
 * fallback for them is part of the rule. The host is replaced once for the whole run.
 */
import { describe, expect, test } from 'vitest'
import { toPageResult } from '@/base/lists/paging'
import { memoryStorage, replaceHost } from '@/host/testing'
import { normalizeMarketPost } from '@/pages/market/market'
import { jobActionLabel, jobOwnerActions, normalizeRecruitmentJob } from '@/pages/recruitment/jobs'
import {
  getLatestNegotiationContent,
  hasAftersaleableItems,
  supportedAftersaleTypesOf,
} from '@/shared/aftersale/aftersales'
import { buildCouponSelectionParams, orderConfirmAccessors } from '@/shared/order/checkout'
import { orderTabKey, type OrderItem } from '@/shared/order/orders'
import {
  getOrderActionGroup,
  getOrderStatusText,
  isShippedStatusText,
  normalizeOrderStatus,
} from '@/shared/order/orderStatus'
import { toPaymentStatus } from '@/shared/payment/payments'
import {
  findCategoryPath,
  normalizeHomeCategory,
  resolveHomeCategoryIcon,
  type CategoryNode,
} from '@/shared/product/categories'
import { isProductOnSale, resolveProductImages } from '@/shared/product/products'
import { shopLogoFallback, shopLogoSource } from '@/shared/shop/shops'

// Runs at import and is not undone, so the tests below share one in-memory storage; a test that
// writes to it would be seen by the later ones.
replaceHost({ storage: memoryStorage() })
const cdn = 'https://cdn.sandbox.test'

test('a product always has lists of display addresses', () => {
  // The sku has no skuImages, yet the result must have an empty list there. The picture key with
  // spaces is trimmed and gets the CDN host, while the packed /static/ path stays as it is.
  const sku = { id: '2', retailPrice: 1 }
  expect(
    resolveProductImages({ id: '1', spuName: '面粉', mainImages: [' a.jpg ', '/static/x.png'], skus: [sku] }),
  ).toMatchObject({ mainImages: [`${cdn}/a.jpg`, '/static/x.png'], skus: [{ ...sku, skuImages: [] }] })
  expect(resolveProductImages({ id: '1', spuName: '面粉' })).toMatchObject({ mainImages: [], skus: [] })
})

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

test('page numbers come from the answer, else from the request', () => {
  // With nothing in the answer or the request, the total is the length of the list, 3, and the
  // page and size fall back to 1 and 10.
  expect(toPageResult({}, {}, [1, 2, 3])).toEqual({ list: [1, 2, 3], total: 3, page: 1, size: 10 })
  // A total of null is not the same as a missing one: it gives 0, although the list has one entry.
  // The page comes from the answer, as text, and the size from the request.
  expect(toPageResult({ total: null, pageNum: '2' }, { pageSize: 5 }, [1])).toEqual({
    list: [1],
    total: 0,
    page: 2,
    size: 5,
  })
})

describe('category icons', () => {
  // The id goes before the name: cat-1 gives flour even with a chocolate name, and the name
  // decides when the id is empty. cat-12 must not be taken for cat-1 and has no icon.
  test.each([
    ['cat-3-7', '', 'sugar'],
    ['cat-12', '新品', ''],
    ['', '巧克力糖', 'sugar'],
    ['cat-1', '巧克力', 'flour'],
  ])('%s %s → %s', (id, name, icon) => {
    // For a row without an icon the pattern is ^$, which matches nothing but an empty string.
    const path = new RegExp(icon ? `^${cdn}/buyer/content/catalog/categories/${icon}/` : '^$')
    expect(resolveHomeCategoryIcon({ id, name })).toMatch(path)
  })

  test('are inherited', () => {
    // The child has no icon, and its own name is not consulted: it takes "own" from its parent.
    const parent = normalizeHomeCategory({ id: '1', name: '器具', icon: 'own', children: [{ id: '2', name: '其他' }] })
    expect(parent).toEqual({ id: '1', name: '器具', icon: 'own', children: [{ id: '2', name: '其他', icon: 'own' }] })
  })
})

test('a category is found with all above it', () => {
  // The id doubles as the name, so a tree can be written as nested calls.
  const node = (id: string, ...children: CategoryNode[]) => ({ id, categoryName: id, categoryIcon: '', children })
  const tree = [node('1', node('2')), node('3', node('4', node('5')))]
  expect(findCategoryPath(tree, '5')?.map(({ id }) => id)).toEqual(['3', '4', '5'])
  expect(findCategoryPath(tree, '6')).toBeNull()
})

// A status may come as a number, as a name in any case with spaces around it, or as another name
// for the same state. The text '07' is not 7, and what is unknown gives three empty strings, not
// an error.
test.each([
  [7, 'SHIPPED', '已发货', 'IN_DELIVERY'],
  [' shipped ', 'SHIPPED', '已发货', 'IN_DELIVERY'],
  ['PENDING_RECEIPT', 'SHIPPED', '已发货', 'IN_DELIVERY'],
  [0, 'PENDING_PAY', '待支付', 'PENDING_PAY'],
  ['canceled', 'CANCELLED', '已取消', 'CANCELLED_OR_CLOSED'],
  ['ALL', 'ALL', '', ''],
  [9, '', '', ''],
  ['07', '', '', ''],
  [null, '', '', ''],
])('order status %j is %s', (value, name, text, group) => {
  expect([normalizeOrderStatus(value), getOrderStatusText(value), getOrderActionGroup(value)]).toEqual([
    name,
    text,
    group,
  ])
})

test('a package is on its way only after the shop has sent it', () => {
  // The signed-for text counts as shipped as well, but the completed one does not.
  expect(['待发货', '已签收', '已完成', ''].map(isShippedStatusText)).toEqual([false, true, false, false])
})

test('small order rules', () => {
  // An empty status is the tab of all orders. The space and the slash become hyphens, while the
  // underscore stays.
  expect([orderTabKey(''), orderTabKey('a b/c_d')]).toEqual(['all', 'status-a-b-c_d'])
  expect(['2', 3, 4, undefined].map(toPaymentStatus)).toEqual(['SUCCESS', 'FAILED', 'REFUNDED', 'PENDING'])
  // The coupon id goes along with mode 2 only, and mode 2 without an id sends nothing at all; mode
  // 3 drops an id it is given.
  expect(buildCouponSelectionParams(2, '')).toEqual({})
  expect(buildCouponSelectionParams(2, '5')).toEqual({ couponSelectionMode: 2, userCouponId: '5' })
  expect(buildCouponSelectionParams(3, '5')).toEqual({ couponSelectionMode: 3 })
  // An empty supplierId is treated like a missing one, so the shopId steps in; a filled one wins.
  const groups = [{ shopId: '4' }, { supplierId: '', shopId: '4' }, { supplierId: '3', shopId: '4' }]
  expect(groups.map(orderConfirmAccessors.getGroupSupplierId)).toEqual(['4', '4', '3'])
})

test('after-sales rules of an order item', () => {
  const item: OrderItem = { id: '1', skuId: '2', canAftersale: 1, availableQuantity: 2 }
  expect(hasAftersaleableItems([item])).toBe(true)
  // The flag alone is not enough: with a quantity of 0 left the item no longer counts.
  expect(hasAftersaleableItems([{ ...item, availableQuantity: 0 }])).toBe(false)
  // 0 is a known value and must survive, so a check for truthiness would break the first case; 4
  // is out of range and becomes undefined.
  expect([0, 3, 4, undefined].map((n) => supportedAftersaleTypesOf({ supportedAftersaleTypes: n }))).toEqual([
    0,
    3,
    undefined,
    undefined,
  ])
})

test('the newest message with words counts', () => {
  const negotiations = [
    { content: 'first', createdTime: '2024-05-01 10:00:00' },
    { content: '', createdTime: '2024-05-02 09:00:00' },
  ]
  // The second message is newer but empty, so the older one with words is taken.
  expect(getLatestNegotiationContent({ negotiations })).toBe('first')
  expect(getLatestNegotiationContent({})).toBe('')
})

test('a shop without a logo shows its first letter', () => {
  // The fallback is a marker with the encoded character, not an address. A blank name falls back
  // to the character 店.
  expect(shopLogoSource('', '烘焙店')).toBe(`shop-logo-fallback:${encodeURIComponent('烘')}`)
  expect(shopLogoFallback(' ')).toBe(`shop-logo-fallback:${encodeURIComponent('店')}`)
  const resolve = (key: string) => `resolved ${key}`
  expect(shopLogoSource('/static/a.png', 'x', resolve)).toBe('/static/a.png')
  // Two slashes at the start do not make a packed path: this one goes through the resolver, unlike
  // /static/a.png above.
  expect(shopLogoSource('//a.test/x', 'x', resolve)).toBe('resolved //a.test/x')
})

// Pictures come as a JSON text, as a comma-separated text or as a list. Entries that are empty or
// not strings drop out, and the cover stands in when there are no pictures, as in the last row.
test.each([
  [{ images: '[1,"a"]' }, ['a']],
  [{ images: 'a, b,,' }, ['a', 'b']],
  [{ images: '{}' }, []],
  [{ images: ['', 'a'], coverImage: 'c' }, ['a']],
  [{ coverImage: 'c' }, ['c']],
])('market pictures %j', (post, images) => expect(normalizeMarketPost({ id: '1', ...post }).images).toEqual(images))

test('a market post has a known type and a price or none', () => {
  const post = normalizeMarketPost({ id: '1', type: 0, salePrice: 'abc', phone: '1' })
  // Type 0 becomes 2, a price that is no number becomes undefined and not NaN, and phone is read
  // as contactPhone.
  expect([post.type, post.salePrice, post.contactPhone]).toEqual([2, undefined, '1'])
  expect(normalizeMarketPost({ id: '1', type: '3', salePrice: '12.5' })).toMatchObject({ type: 3, salePrice: 12.5 })
})

// Both codes together decide the status, and the status decides what the owner may do. An unknown
// pair offers no action.
test.each([
  [0, 0, 'pending', ['delete']],
  [1, 0, 'offline', ['publish', 'edit', 'delete']],
  [2, 0, 'rejected', ['edit', 'delete']],
  [2, 1, 'unknown', []],
  [null, null, 'unknown', []],
])('a job %s/%s is %s', (auditStatus, publishStatus, status, actions) => {
  const job = normalizeRecruitmentJob({ auditStatus, publishStatus })
  expect([job.displayStatus, jobOwnerActions(job)]).toEqual([status, actions])
})

test('a job shows what it has', () => {
  // '18.50' is read as a number and so loses its last zero. The salary type is missing here and
  // still gets a text.
  expect(
    normalizeRecruitmentJob({ salaryMin: '18.50', salaryMax: 25, publishedTime: '20240305T080000', jobType: '2' }),
  ).toMatchObject({
    salaryText: '18.5-25元',
    publishedDateText: '2024-03-05',
    jobTypeText: '兼职',
    salaryTypeText: '未知结算',
  })
  // One missing end empties the whole salary text; the maximum of 5 is not shown alone.
  expect(normalizeRecruitmentJob({ salaryMin: '', salaryMax: 5 })).toMatchObject({
    salaryText: '--',
    publishedDateText: '--',
  })
  // The same action has another label when the job was rejected.
  expect([jobActionLabel('edit', 'rejected'), jobActionLabel('edit', 'offline')]).toEqual(['修改信息', '编辑'])
})
