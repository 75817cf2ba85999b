/*
 * Offers the coupons of the shown product and keeps track of which ones are claimed and whose
 * rules are unfolded. The claiming itself is left to `useCouponClaims`, which gets the product's
 * refresh as its way to ask the server again.
 */
import { computed, reactive, watch, type Ref } from 'vue'
import { couponKey, couponSummaryText } from '@/shared/coupon/couponSummary'
import { useCouponClaims } from '@/shared/coupon/useCouponClaims'
import type { ProductDetail } from '@/shared/product/products'

/** The product's coupons to claim. `refresh` loads the product anew. */
export function useProductCoupons(product: Ref<ProductDetail | undefined>, refresh: () => Promise<boolean>) {
  const { receivingIds, claimedIds, doubtfulIds, claim, startAfresh } = useCouponClaims({
    reload: refresh,
    staleText: '数据刷新失败，请稍后重新进入或刷新页面',
  })
  // Fires when the ref receives another object, so also after a refresh of the same product.
  watch(product, startAfresh)

  const expandedRuleIds = reactive(new Set<string>())

  const coupons = computed(() =>
    (product.value?.claimableCoupons ?? []).filter((coupon) => {
      const id = couponKey(coupon)
      // A coupon without a key could not be told from others, and a doubtful one is hidden.
      return id && !doubtfulIds.has(id)
    }),
  )

  return {
    coupons,
    couponSummary: computed(() => couponSummaryText(coupons.value[0])),
    receivingIds,
    claimedIds,
    claim,
    expandedRuleIds,
    toggleCouponRule(id: string): void {
      // `delete` answers false when the id was not there, and then it is added.
      if (!expandedRuleIds.delete(id)) expandedRuleIds.add(id)
    },
  }
}
