import { computed, ref, shallowRef } from 'vue'
import { newestWins } from '@/base/lateAnswers'
import { showFailure } from '@/base/request/showError'
import { onPageShow } from '@/host/pages'
import { listCenterCoupons, type CouponRecord } from '@/shared/coupon/coupons'
import { buildCouponViewModel } from '@/shared/coupon/couponView'
import { useCouponClaims } from '@/shared/coupon/useCouponClaims'

/** The coupons that the buyer can claim, each with all its copies by one tap. */
export function useCouponCenter() {
  const coupons = shallowRef<CouponRecord[]>([])
  const isLoading = ref(false)
  const loadError = shallowRef<unknown>()
  const isRefreshing = ref(false)
  const expandedIds = ref(new Set<string>())

  const claims = useCouponClaims({
    reload: () => reload(),
    staleText: '数据刷新失败，请稍后下拉刷新或重新进入',
  })

  const loads = newestWins()
  async function loadCenterCoupons(): Promise<void> {
    const isNewest = loads.start()
    isLoading.value = true
    loadError.value = undefined
    try {
      for (let isStale = true; isStale && isNewest();) {
        const wasClaimed = claims.watchClaims()
        const answer = await listCenterCoupons()
        isStale = wasClaimed()
        if (isStale || !isNewest()) continue
        coupons.value = answer
        claims.startAfresh()
      }
    } catch (failure) {
      if (!isNewest()) return
      loadError.value = failure
      throw failure
    } finally {
      if (isNewest()) isLoading.value = false
    }
  }

  /** False: it failed, and the former list stands. */
  const reload = () =>
    loadCenterCoupons().then(
      () => true,
      () => false,
    )
  onPageShow(() => void reload())

  const entries = computed(() =>
    coupons.value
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
