import { computed, ref } from 'vue'
import { showFailure } from '@/base/request/showError'
import { useAnswer } from '@/base/useAnswer'
import { onPageShow } from '@/host/pages'
import { listCenterCoupons } from '@/shared/coupon/coupons'
import { buildCouponViewModel } from '@/shared/coupon/couponView'
import { useCouponClaims } from '@/shared/coupon/useCouponClaims'

/** The coupons that the buyer can claim, each with all its copies by one tap. */
export function useCouponCenter() {
  const isRefreshing = ref(false)
  const expandedIds = ref(new Set<string>())

  const claims = useCouponClaims({
    reload: () => reload(),
    staleText: '数据刷新失败，请稍后下拉刷新或重新进入',
  })

  const {
    value: coupons,
    loading: isLoading,
    failure: loadError,
    reload: load,
  } = useAnswer(
    async () => {
      for (;;) {
        const wasClaimed = claims.watchClaims()
        const answer = await listCenterCoupons()
        if (!wasClaimed()) return answer
      }
    },
    { logText: '[CouponCenter] 获取可领优惠券失败:', taken: claims.startAfresh },
  )

  /** False: it failed, and the former list stands. */
  async function reload(): Promise<boolean> {
    await load()
    return isLoading.value || loadError.value === undefined // a newer load may have taken its place
  }
  onPageShow(() => void reload())

  const entries = computed(() =>
    (coupons.value ?? [])
      .map((coupon) => ({ id: coupon.id, coupon, card: buildCouponViewModel(coupon) }))
      .filter(({ id }) => id && !claims.doubtfulIds.has(id)),
  )

  return {
    entries,
    isLoading,
    loadError,
    isRefreshing,
    expandedIds,
    receivingIds: claims.receivingIds,
    claimedIds: claims.claimedIds,
    totalClaimableCount: computed(() =>
      entries.value
        .filter(({ id }) => !claims.claimedIds.has(id))
        .reduce((sum, { coupon }) => sum + coupon.claimableCount, 0),
    ),
    claim: claims.claim,
    reload,

    async pullDown(): Promise<void> {
      isRefreshing.value = true
      if (!(await reload())) showFailure(loadError.value, '刷新失败，请稍后重试')
      isRefreshing.value = false
    },

    toggleRule(id: string): void {
      if (!expandedIds.value.delete(id)) expandedIds.value.add(id)
    },
  }
}
