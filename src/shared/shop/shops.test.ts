import { expect, test } from 'vitest'
import { useBackend } from '@/base/request/testing'
import {
  getShopCategoryProducts,
  getShopDisplayCategories,
  requestShopProductsPage,
  shopLogoFallback,
  shopLogoSource,
} from './shops'

const { backend, expectRequest } = useBackend()

const product = 'apis/product/V1.0.0/buyer'
const place = { province: '浙江省', city: '杭州市', district: '西湖区', lng: 120.1, lat: 30.2 }

/**
 * The null row is there on purpose: it has to vanish from the result without making the page fail.
 */
const shopPage = { list: [{ id: 1, mainImages: [' a.jpg '] }, null], nextCursor: null, hasMore: false }

test.each<[string, () => Promise<unknown>, string, unknown]>([
  [
    'blank words stay out, a known place goes along',
    () => requestShopProductsPage({ shopId: '1', pageSize: 10, cursor: '', keyword: '  ', sort: ' sales ', ...place }),
    `${product}/shop-products/page`,
    { shopId: '1', pageSize: 10, sort: 'sales', ...place },
  ],
  [
    'shop categories are read, not posted',
    () => getShopCategoryProducts({ pageSize: 10, displayCategoryId: '3', cursor: 'c2' }),
    `${product}/shop-categories/products`,
    { pageSize: 10, displayCategoryId: '3', cursor: 'c2' },
  ],
])('%s', (_, call, path, body) => {
  backend.data = shopPage
  return expectRequest(call, path, body)
})

test('the page of a shop counts its products', async () => {
  backend.data = shopPage
  // Two rows arrive and one is left, so size is 1, while pageSize stays that of the request.
  expect(await requestShopProductsPage({ shopId: '1', pageSize: 20 })).toMatchObject({
    pageSize: 20,
    size: 1,
    list: [{ id: '1', mainImages: ['https://cdn.sandbox.test/a.jpg'], skus: [] }],
  })
})

test('a shop without a logo shows its first letter', () => {
  expect(shopLogoSource('', '烘焙店')).toBe(`shop-logo-fallback:${encodeURIComponent('烘')}`)
  // A blank name has no first letter, so a fixed one takes its place.
  expect(shopLogoFallback(' ')).toBe(`shop-logo-fallback:${encodeURIComponent('店')}`)
  const resolve = (key: string) => `resolved ${key}`
  expect(shopLogoSource('/static/a.png', 'x', resolve)).toBe('/static/a.png')
  // Two slashes name a host, not a file of the package, so this goes to resolve, unlike the path
  // above with one slash.
  expect(shopLogoSource('//a.test/x', 'x', resolve)).toBe('resolved //a.test/x')
  // A full address bypasses resolve and comes back as https.
  expect(shopLogoSource('http://a.test/x', 'x', resolve)).toBe('https://a.test/x')
})

test("a shop's categories and their products come without empty rows", async () => {
  backend.data = [null, { id: 3, displayName: null, iconUrl: 'http://a.test/a.png', children: [null, { id: 4 }] }]
  expect(await getShopDisplayCategories('1')).toEqual([
    {
      id: '3',
      displayName: '',
      iconUrl: 'https://a.test/a.png',
      children: [{ id: '4', displayName: '', iconUrl: '', children: [] }],
    },
  ])
  backend.data = { list: [null, { spuId: 5, mainImages: [null], goodRate: null }], nextCursor: null, hasMore: false }
  const { list } = await getShopCategoryProducts({ pageSize: 10, displayCategoryId: '3' })
  expect(list).toMatchObject([{ spuId: '5', spuName: '', mainImages: [] }])
  // The key itself must be missing, so that a card can tell "no rate" from a rate of 0.
  expect(list[0]).not.toHaveProperty('goodRate')
})
