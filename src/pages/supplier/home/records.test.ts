import { afterAll, expect, test } from 'vitest'
import { memoryStorage, replaceHost } from '@/host/testing'
import { resolveProductImages } from '@/shared/product/products'
import { readShopDetail } from '@/shared/shop/shops'
import { withDefaultBackground } from './decorationContent'
import { normalizeProductRow } from './productRow'
import { adaptShopContext } from './shopContext'
import { buildViewer } from './viewer'

afterAll(replaceHost({ storage: memoryStorage() }))

const product = {
  id: 9,
  spuName: ' 面粉 ',
  shopId: '7',
  mainImages: ['a.png'],
  minPrice: '12.5',
  skuCount: '',
  skus: [{ id: '1', retailPrice: 12.5 }, { id: '2' }],
}
const read = (more: object) => normalizeProductRow(resolveProductImages({ ...product, ...more }), 'k', '7')

test('a product becomes a card', () => {
  expect(read({ saleCount: '', deliveryHint: ' 明日达 ', goodRate: 98 })).toMatchObject({
    kind: 'valid',
    key: 'k',
    spuId: '9',
    name: '面粉',
    price: 12.5,
    skuCount: 2,
    deliveryHint: '明日达',
    goodRate: 98,
    saleCount: undefined,
  })
  for (const minPrice of [null, 'x']) expect(read({ minPrice })).toMatchObject({ kind: 'valid', price: undefined })
})

test.each([
  { shopId: '012' },
  { shopId: '8' },
  { goodRate: 98.5 },
  { minPrice: -1 },
  { mainImages: [] },
  { spuName: ' ' },
  { skus: [] },
  { skus: [{ id: '' }] },
  { minOrderQty: 0 },
])('a product with %j is none', (more) => {
  expect(read(more)).toEqual({ kind: 'invalid', key: 'k' })
})

test('a shop becomes the sign of its page', () => {
  const shop = { id: 7, shopName: ' 麦田 ', shopLogo: ' ', supplierId: '', score: '4.9', fanCount: '12', isFollowed: 1 }
  expect(adaptShopContext(readShopDetail(shop))).toMatchObject({
    shopId: '7',
    name: '麦田',
    logoUrl: '',
    supplierId: undefined,
    rating: 4.9,
    followerCount: 12,
    isFollowed: true,
  })
})

test.each([
  [{ id: '' }, '店铺缺少店铺 ID'],
  [{ id: '8' }, '店铺 ID 与请求不一致'],
  [{ shopName: '' }, '店铺缺少名称'],
  [{ score: 'abc' }, '店铺评分数值无效'],
  [{ fanCount: '12.5' }, '店铺整数字段无效'],
  [{ isFollowed: '1' }, '店铺收藏状态无效'],
])('a shop with %j: %s', (more, reason) => {
  expect(() => adaptShopContext(readShopDetail({ id: '7', shopName: '麦田', ...more }), '7')).toThrow(reason)
})

const document = (backgroundImage?: unknown) => JSON.stringify({ storeHeader: { a: 1, property: { backgroundImage } } })
test.each([
  [document(' '), true],
  [document(), true],
  [document('own.png'), false],
  ['', false],
  ['{', false],
  ['[]', false],
  ['{"storeHeader":[]}', false],
])('%s gets the usual background: %s', (text, gets) => {
  const result = withDefaultBackground(text)
  if (gets)
    expect(JSON.parse(result).storeHeader).toEqual({
      a: 1,
      property: { backgroundImage: expect.stringMatching(/^buyer/) },
    })
  else expect(result).toBe(text)
})

const address = {
  addressId: '5',
  receiverName: '',
  receiverPhone: '',
  detailAddress: '',
  houseNumber: '',
  label: '',
  isDefault: 0 as const,
  province: '浙江省',
  city: '杭州市',
  district: '西湖区',
  lng: 120.1,
  lat: 30.2,
}
const region = { province: '浙江省', city: '杭州市', district: '西湖区', lng: 120.1, lat: 30.2 }
test.each<[userType: number | undefined, more: object | null, viewer: object | string]>([
  [undefined, null, { mode: 'buyer-anonymous' }],
  [undefined, {}, { mode: 'buyer-anonymous', region }],
  [2, { addressId: '0' }, { mode: 'buyer-authenticated', userType: 1, region }],
  [1, { district: '' }, { mode: 'buyer-authenticated', userType: 2, addressId: '5' }],
  [3, null, '买家用户类型无效'],
  [undefined, { lng: 'abc', city: '' }, '买家地址经纬度无效'],
])('a buyer of type %s at %j', (userType, more, viewer) => {
  const build = () =>
    buildViewer({ isLoggedIn: userType !== undefined, userType, address: more && { ...address, ...more } })
  if (typeof viewer === 'string') expect(build).toThrow(viewer)
  else expect(build()).toEqual(viewer)
})
