import { reactive } from 'vue'
import { everyRecord } from '@/base/lists/everyRecord'
import { invalidatePageRefresh } from '@/base/navigation/refreshGate'
import { USER_PAGE } from '@/base/pagePath'
import { mayHaveMoved, sendChange } from '@/base/request/sendChange'
import { showError } from '@/base/request/showError'
import { toast } from '@/host/ui'
import { claimCoupon, fetchUserCouponPage, type CouponClaimResult, type CouponRecord } from './coupons'
import { couponKey } from './couponSummary'
import { isCouponClaimConfirmed } from './couponView'

/**
 * Among the buyer's coupons all copies of a claim must be, beside those that were there before: some of these may be used
 * or have run out.
 */
async function findClaimed(coupon: CouponRecord, count: number): Promise<CouponClaimResult | undefined> {
  const couponId = couponKey(coupon)
  const ofStatus = (status: number) => everyRecord((page) => fetchUserCouponPage({ ...page, status }))
  const lists = await Promise.all([0, 1, 2].map(ofStatus))
  const held = lists.flat().filter((one) => one.couponId === couponId).length
  const isClaimed = held >= count + coupon.claimedCount
  return isClaimed ? { couponId, claimedCount: count } : undefined
}

/** Claims coupons of a list. `reload` asks for the list anew, for when the server did not confirm a claim. */
export function useCouponClaims({ reload, staleText }: { reload: () => Promise<boolean>; staleText: string }) {
  const receivingIds = reactive(new Set<string>())
  const claimedIds = reactive(new Set<string>())
  /** the server did not say that it had handed them out */
  const doubtfulIds = reactive(new Set<string>())
  let settled = 0

  async function claim(coupon: CouponRecord): Promise<void> {
    const id = couponKey(coupon)
    if (!id || receivingIds.has(id) || claimedIds.has(id)) return
    const count = coupon.claimableCount
    receivingIds.add(id)
    try {
      let claimed: CouponClaimResult | undefined
      await sendChange({
        of: `coupon ${id}`,
        to: `${coupon.claimedCount} + ${count}`,
        send: async () => void (claimed = await claimCoupon(id)),
        async isDone() {
          const found = await findClaimed(coupon, count)
          claimed ??= found
          return found !== undefined
        },
      })
      settled++
      invalidatePageRefresh(USER_PAGE) // it counts them
      if (claimed && isCouponClaimConfirmed(claimed, id, count)) {
        claimedIds.add(id)
        toast({ title: '领取成功', icon: 'success' })
        return
      }
      doubtfulIds.add(id)
      if (!(await reload())) toast({ title: staleText })
    } catch (failure) {
      showError(failure, '领取失败，请稍后重试')
      if (mayHaveMoved(failure)) void reload() // another phone may have claimed it
    } finally {
      receivingIds.delete(id)
    }
  }

  return {
    receivingIds,
    claimedIds,
    doubtfulIds,
    claim,
    /** Take it before asking for the list: it says whether a claim has come between, which the answer may not know. */
    watchClaims(): () => boolean {
      const before = settled
      return () => settled > before
    },
    /** A new list says by itself what is open. */
    startAfresh(): void {
      claimedIds.clear()
      doubtfulIds.clear()
    },
  }
}
