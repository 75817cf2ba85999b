import { afterEach, beforeEach, expect, test } from 'vitest'
import { useBackend } from '@/base/request/testing'
import { inPage, replaceHost } from '@/host/testing'
import { useUserStore } from '@/shared/account/userStore'
import { parseCouponProductsRoute, useCouponProducts } from './useCouponProducts'

const { backend, countOf } = useBackend()
const now = new Date(2026, 4, 1).getTime()
const held = { id: '1', couponId: '5', status: 0, discountAmount: 20, validEnd: '2026-05-02 02:03:04' }

let undo = () => {}

beforeEach(() => {
  undo = replaceHost({ clock: { now: () => now } })
  const place = { province: '浙江省', city: '杭州市', district: '西湖区', lng: 120, lat: 30 }
  useUserStore().setCurrentAddress({ ...place, addressId: '9' } as never)
  backend.answers = {
    getById: () => held,
    page: () => ({ list: [{ id: '7', spuName: '黄油' }], hasMore: true, nextCursor: null }),
  }
})
afterEach(() => undo())

const open = async (query: Record<string, string>) => {
  const { result } = inPage(useCouponProducts, { query })
  await expect.poll(() => result.isLoading.value).toBe(false)
  return result
}

test.each([
  [{ couponId: '5' }, 'template'],
  [{ couponId: '5', id: '1' }, 'instance'],
  [{ id: '1' }, 'invalid'],
  [{ couponId: '5', id: '' }, 'invalid'],
])('%j is %s', (query, mode) => expect(parseCouponProductsRoute(query as Record<string, string>).mode).toBe(mode))

test.each([
  [{}, { timeLeft: '1天 02:03:04', value: '20', unit: '元' }, '', 1],
  [{ validEnd: null }, { timeLeft: '时间未知' }, '', 1],
  [{ validEnd: '2026-04-30 00:00:00' }, { timeLeft: '已结束' }, '该优惠券已不可使用', 0],
  [{ status: 1 }, {}, '该优惠券已不可使用', 0],
])('the held coupon with %j', async (change, summary, unavailable, loads) => {
  backend.answers.getById = () => ({ ...held, ...change })
  const page = await open({ id: '1', couponId: '5' })
  expect(page.summary.value).toMatchObject(summary)
  expect([page.unavailableText.value, countOf('/page')]).toEqual([unavailable, loads])
})

test('a coupon that is not the one of the address shows no products', async () => {
  backend.answers.getById = () => ({ ...held, couponId: '6' })
  const page = await open({ id: '1', couponId: '5' })
  expect([page.hasCouponFailed.value, countOf('/page')]).toEqual([true, 0])
})

test('the same keyword is searched once, and none lists everything again', async () => {
  const page = await open({ couponId: '5' })
  const keywords = () => backend.sent.map(({ data }) => (data as { keyword?: string }).keyword)
  for (const text of [' 黄油 ', '黄油', '']) {
    page.keyword.value = text
    page.search()
    await expect.poll(() => page.isLoading.value).toBe(false)
  }
  expect(keywords()).toEqual([undefined, '黄油', undefined])
  expect([page.products.list.value.length, page.products.hasMore.value]).toEqual([1, false])
})

test('another address gets its own products, though a page for the last one is still under way', async () => {
  const { result, emit } = inPage(useCouponProducts, { query: { couponId: '5' } })
  backend.answers.page = () => ({ list: [{ id: '7' }], hasMore: true, nextCursor: 'n' })
  await expect.poll(() => result.isLoading.value).toBe(false)
  backend.answers.page = () => new Promise(() => {})
  void result.loadMore()
  const elsewhere = { province: '上海市', city: '上海市', district: '徐汇区', lng: 121, lat: 31 }
  useUserStore().setCurrentAddress({ ...elsewhere, addressId: '8' } as never)
  backend.answers.page = () => ({ list: [{ id: '8' }], hasMore: false, nextCursor: null })
  emit('show')
  await expect.poll(() => result.products.list.value.map(({ id }) => id)).toEqual(['8'])
})
