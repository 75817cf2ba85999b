import { computed, reactive, watch, type Ref } from 'vue'
import { sameBuyer } from '@/base/lateAnswers'
import { showError } from '@/base/request/showError'
import { toast } from '@/host/ui'
import { claimCoupon, type CouponRecord } from '@/shared/coupon/coupons'
import { couponKey, couponSummaryText, isCouponClaimConfirmed, positiveIntegerOrZero } from '@/shared/coupon/couponView'
import type { ProductDetail } from '@/shared/product/products'

/** The product's coupons to claim. `refresh` loads the product anew. */
export function useProductCoupons(product: Ref<ProductDetail | undefined>, refresh: () => Promise<boolean>) {
  const receivingIds = reactive(new Set<string>())
  const claimedIds = reactive(new Set<string>())
  /** the server did not say that it had handed them out */
  const doubtfulIds = reactive(new Set<string>())

  watch(product, () => {
    claimedIds.clear()
    doubtfulIds.clear()
  })

  const coupons = computed(() =>
    (product.value?.claimableCoupons ?? []).filter((coupon) => {
      const id = couponKey(coupon)
      return id && !doubtfulIds.has(id)
    }),
  )

  async function claim(coupon: CouponRecord) {
    const id = couponKey(coupon)
    if (!id || receivingIds.has(id) || claimedIds.has(id)) return
    const isSameBuyer = sameBuyer()
    receivingIds.add(id)
    try {
      const claimed = await claimCoupon(id)
      if (!isSameBuyer()) return
      if (isCouponClaimConfirmed(claimed, id, positiveIntegerOrZero(coupon.claimableCount))) {
        claimedIds.add(id)
        toast({ title: '领取成功', icon: 'success' })
        return
      }
      doubtfulIds.add(id)
      if (!(await refresh())) toast({ title: '数据刷新失败，请稍后重新进入或刷新页面' })
    } catch (failure) {
      showError(failure, '领取失败，请稍后重试')
    } finally {
      receivingIds.delete(id)
    }
  }

  return {
    coupons,
    couponSummary: computed(() => couponSummaryText(coupons.value[0])),
    receivingIds,
    claimedIds,
    claim,
  }
}
