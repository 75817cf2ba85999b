import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { memoryStorage, replaceHost } from '@/host/testing'
import type { DecorationLink } from '@/store-decoration/format/link'
import { createRuntimeAdapters, openDecorationLink } from './runtimeAdapters'

let opened: string[]
let answer: unknown
let undo = () => {}
beforeEach(() => {
  opened = []
  undo = replaceHost({
    storage: memoryStorage(),
    log: { log: () => {} },
    network: { networkType: async () => ({ networkType: 'wifi' }) },
    pages: {
      pages: () => [],
      push: async ({ url }) => {
        opened.push(url)
        return { opened: true }
      },
    },
    http: {
      request: async ({ url }) => {
        const data = url.endsWith('getQiniuDomains') ? 'cdn.test' : answer
        return { statusCode: 200, header: {}, data: { code: '0', data } }
      },
    },
  })
  setActivePinia(createPinia())
})
afterEach(() => undo())

const toCategory: DecorationLink = { type: 'internal', target: 'shopCategory', params: { categoryId: '../x?id=9&y' } }
const shop = { shopId: '7', name: '麦田', logoUrl: '', supplierId: '3' }

test.each<[link: DecorationLink, mode: string, address: string | undefined]>([
  [{ type: 'none' }, 'navigate', undefined],
  [toCategory, 'preview', undefined],
  [
    { type: 'external', url: 'https://a.test/?b=1&c' },
    'navigate',
    '/pages/web-view/index?url=https%3A%2F%2Fa.test%2F%3Fb%3D1%26c',
  ],
  [{ type: 'internal', target: 'productDetail', params: { spuId: '5' } }, 'navigate', '/pages/product/detail?id=5'],
  [toCategory, 'navigate', '/pages/supplier/category-products?id=3&shopId=7&categoryId=..%2Fx%3Fid%3D9%26y'],
])('%j leads in mode %s to %s', async (link, mode, address) => {
  await openDecorationLink(link, mode, shop)
  expect(opened).toEqual(address ? [address] : [])
})

test('a category of a shop without a supplier leads nowhere', async () => {
  await expect(openDecorationLink(toCategory, 'navigate', { ...shop, supplierId: undefined })).rejects.toThrow(
    '店铺缺少供应商 ID',
  )
  expect(opened).toEqual([])
})

const product = (id: string) => ({
  id,
  spuName: id,
  shopId: '7',
  mainImages: ['a.png'],
  minPrice: 1,
  skuCount: 1,
  skus: [],
})
const adapters = createRuntimeAdapters(() => shop)

test('every product that was asked for gets one row, whatever the server sends', async () => {
  answer = [product('a'), product('stranger'), { ...product('a'), spuName: 'second' }]
  const viewer = { mode: 'buyer-anonymous' } as const
  const { products } = await adapters.resolveProductDetails({ shopId: '7', spuIds: ['a', 'b', 'a'], viewer })
  expect(products).toEqual([expect.objectContaining({ key: 'a', name: 'a' }), { kind: 'invalid', key: 'b' }])
})

test("a page's rows are named after their place", async () => {
  answer = { list: [product('a'), product('b')], hasMore: true, nextCursor: 'n' }
  const ask = () => adapters.fetchShopProductsPage({ shopId: '7', pageSize: 10, pageNum: 3 })
  const { list, ...page } = await ask()
  expect(list.map(({ key }) => key)).toEqual(['3:0', '3:1'])
  expect(page).toEqual({ pageSize: 10, size: 2, nextCursor: 'n', hasMore: true })
  answer = { list: [], hasMore: true, nextCursor: ' ' }
  await expect(ask()).rejects.toThrow('店铺商品分页数据异常')
})
