/*
 * Checks the seeded catalog, the reasons for refusing an order, and how stock moves when an order
 * takes it or is cancelled. The expected values rest on the seed data.
 */
import { expect, it } from 'vitest'
import { emit } from '../kit'
import { useSandbox } from '../testing'
import { sku, spu, spus, takeStock, whyNot } from './catalog'

const { call, named } = useSandbox()
const skuOf = (name: string) => spu(named(name))?.skus[0]?.id ?? ''
const urumqi = { province: '新疆维吾尔自治区', city: '乌鲁木齐市', district: '天山区' }

it('seeds 80 products and 8 services that nobody mixes up', async () => {
  // 88 different first pictures for 80 + 8 products means that no two share one.
  expect(new Set(spus().map(({ mainImages }) => mainImages[0])).size).toBe(88)
  const skus = spus().flatMap((one) => one.skus)
  expect(skus.filter(({ retailPrice, stockQty }) => !(retailPrice > 0 && stockQty >= 0))).toEqual([])
  const page = (body: object) => call('apis/product/V1.0.0/buyer/product-categories/products/page', { body })
  const first = await page({ categoryId: '10000', pageSize: 5 })
  const { data } = await page({ categoryId: '10000', pageSize: 5, cursor: first.data.nextCursor })
  // Eight services in pages of five: 5, then 3 with no further cursor.
  expect([first.data.list.length, data.list.length, data.hasMore, data.nextCursor]).toEqual([5, 3, false, null])
})

it.each([
  ['spu.single', 1, undefined, ''],
  ['spu.off', 1, undefined, '商品已下架'],
  ['spu.step', 4, undefined, '该商品5件起购'],
  ['spu.step', 6, undefined, '该商品需按2件递增'],
  ['spu.step', 21, undefined, '库存不足'],
  ['spu.frozen', 1, urumqi, '该地区暂不支持配送'],
  ['spu.frozen', 1, { province: '江苏省', city: '南京市', district: '玄武区' }, ''],
])('says why %s × %i can or cannot be ordered', (name, quantity, region, reason) => {
  // Regions are given only where delivery matters; the frozen product goes to Jiangsu but not to
  // Xinjiang.
  expect(whyNot(skuOf(name), quantity, region)).toBe(reason)
})

it('takes stock for an order and gives it back when that is cancelled', () => {
  const skuId = skuOf('spu.step')
  takeStock(skuId, 15)
  // 20 - 15 leaves 5, too few for 7. The refused call must take nothing, or the cancellation below
  // wouldn't bring the stock back to 20.
  expect(() => takeStock(skuId, 7)).toThrow('库存不足')
  emit('order.cancelled', { buyerId: '', orderId: '', subOrderId: '', lines: [{ skuId, quantity: 15 }] })
  expect(sku(skuId)?.stockQty).toBe(20)
})
