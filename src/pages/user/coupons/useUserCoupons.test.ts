import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { inPage, memoryStorage, replaceHost } from '@/host/testing'
import { COUPON_TABS, useUserCoupons } from './useUserCoupons'

const coupons = [
  { id: '1', couponId: 't1', validStart: '2026-05-02 00:00:00', validEnd: '2026-05-09 23:59:59' },
  { id: '2', couponId: '' },
  { id: '' },
]
/** the server's time; the phone's clock is a month behind */
let now: number
const BEHIND = 30 * 86_400_000
let asked: unknown[]
let said: string[]
let opened: string[]
let undo = () => {}

beforeEach(() => {
  now = new Date(2026, 4, 1).getTime()
  asked = []
  said = []
  opened = []
  undo = replaceHost({
    storage: memoryStorage({ token: 'a.b', user_info: { userId: '7', userType: 1 } }),
    clock: { now: () => now - BEHIND },
    network: { networkType: async () => ({ networkType: 'wifi' }) },
    pages: {
      push: async ({ url }) => {
        opened.push(url)
        return { opened: true }
      },
    },
    ui: { toast: ({ title }) => void said.push(title) },
    http: {
      request: async ({ data }) => {
        asked.push((data as { status: number }).status)
        return {
          statusCode: 200,
          data: { code: '0', data: { list: coupons, total: 3 } },
          header: { date: new Date(now).toUTCString() },
        }
      },
    },
  })
  setActivePinia(createPinia())
})
afterEach(() => undo())

const openPage = async () => {
  const { result, emit } = inPage(useUserCoupons)
  await expect.poll(() => result.coupons.value.length).toBe(2)
  return { ...result, emit }
}

test('a coupon can be used from the first load after its start on', async () => {
  const { coupons: shown, emit, useCoupon } = await openPage()
  const first = () => [shown.value[0]?.state, shown.value[0]?.card.validityText]
  await expect.poll(first).toEqual(['pending', '2026-05-02 00:00 可用'])
  now += 86_400_000
  expect(first()[0]).toBe('pending')
  emit('show')
  await expect.poll(first).toEqual(['unused', '2026-05-09 23:59 到期'])

  shown.value.forEach(useCoupon)
  expect([opened, said]).toEqual([['/pages/user/coupon-products?id=1&couponId=t1'], ['优惠券信息异常']])
})

test('another tab begins anew, the current one stays', async () => {
  const { coupons: shown, selectTab, toggleRule, expandedIds } = await openPage()
  toggleRule('1')
  selectTab(COUPON_TABS[0])
  expect([asked, expandedIds.value.size]).toEqual([[0], 1])
  selectTab(COUPON_TABS[2])
  expect([shown.value.length, expandedIds.value.size]).toEqual([0, 0])
  await expect.poll(() => shown.value[0]?.state).toBe('expired')
  expect(asked).toEqual([0, 2])
})
