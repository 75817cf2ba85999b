import { beforeEach, expect, test } from 'vitest'
import { lost, useBackend } from '@/base/request/testing'
import { inPage } from '@/host/testing'
import { readCoupon } from '@/shared/coupon/coupons'
import { useCouponCenter } from './useCouponCenter'

const { backend, countOf } = useBackend()
const coupon = readCoupon({ id: '5', couponId: '5', couponName: '满减券', claimableCount: 3 })
let offered: object[]

beforeEach(() => {
  offered = [coupon, { id: '6', claimableCount: 1 }, { id: '', claimableCount: 9 }]
  backend.answers = { list: () => offered, claim: () => ({ couponId: '5', claimedCount: 3 }) }
})

const openCenter = async () => {
  const { result } = inPage(useCouponCenter)
  await expect.poll(() => result.entries.value.length).toBe(2)
  return result
}

test('two quick taps claim all copies once', async () => {
  const { claim, claimedIds, receivingIds, totalClaimableCount } = await openCenter()
  expect(totalClaimableCount.value).toBe(4)
  const taps = [claim(coupon), claim(coupon)]
  expect(receivingIds.has('5')).toBe(true)
  await Promise.all(taps)
  await claim(coupon)
  expect([countOf('/claim'), totalClaimableCount.value, backend.toasts]).toEqual([1, 1, ['领取成功']])
  expect([claimedIds.has('5'), receivingIds.size]).toEqual([true, 0])
})

test('a list that was asked for before a claim does not offer the coupon again', async () => {
  const { claim, reload, entries } = await openCenter()
  const before = offered
  let answer = (_: unknown) => {}
  backend.answers.list = () => new Promise((resolve) => (answer = resolve))
  const reloading = reload()
  await expect.poll(() => countOf('/list')).toBe(2)
  await claim(coupon)
  backend.answers.list = () => offered.slice(1)
  answer(before)
  await reloading
  expect([entries.value.map(({ id }) => id), countOf('/list')]).toEqual([['6'], 3])
})

test('a coupon whose claim is not confirmed goes until the list has been read again', async () => {
  const { claim, entries, reload } = await openCenter()
  const ids = () => entries.value.map(({ id }) => id)
  backend.answers.claim = () => ({ couponId: '5', claimedCount: 1 })
  backend.answers.list = lost
  await claim(coupon)
  expect([ids(), backend.toasts]).toEqual([['6'], ['数据刷新失败，请稍后下拉刷新或重新进入']])
  backend.answers.list = () => [{ ...coupon, claimableCount: 2 }]
  await reload()
  expect(ids()).toEqual(['5'])
})

test('a coupon that another phone has claimed is offered no longer once the server refuses it', async () => {
  const { claim, entries } = await openCenter()
  backend.answers.claim = () => new Error('优惠券已领完')
  offered = offered.slice(1)
  await claim(coupon)
  await expect.poll(() => entries.value.map(({ id }) => id)).toEqual(['6'])
  expect(backend.toasts).toEqual(['优惠券已领完'])
})

test('when the answer to a claim is lost, the coupons that the buyer holds tell', async () => {
  const { claim, claimedIds } = await openCenter()
  const coupon = readCoupon({ id: '5', claimableCount: 3, claimedCount: 1 })
  let held = 0
  backend.answers.claim = lost
  backend.answers.findByPage = ({ data }) => {
    const count = [held, 1, 0][(data as { status: number }).status] ?? 0 // the earlier one is used
    return { list: Array(count).fill({ id: '1', couponId: '5' }), total: count }
  }
  await claim(coupon)
  expect(claimedIds.has('5')).toBe(false)
  held = 3 // it arrived late, and there are no more
  backend.answers.claim = () => new Error('已领完')
  await claim(coupon)
  expect([claimedIds.has('5'), countOf('/claim'), backend.toasts.slice(-1)]).toEqual([true, 2, ['领取成功']])
})
