import { computed, ref, shallowRef } from 'vue'
import { usePullRefresh } from '@/base/lists/usePullRefresh'
import { usePagination } from '@/base/lists/usePagination'
import { openPage } from '@/base/navigation/router'
import { serverTime } from '@/base/request/serverTime'
import { onPageShow } from '@/host/pages'
import { toast } from '@/host/ui'
import { fetchUserCouponPage, type CouponRecord } from '@/shared/coupon/coupons'
import {
  buildCouponViewModel,
  couponEndText,
  couponStartText,
  isCouponNotStarted,
  type CouponViewModel,
} from '@/shared/coupon/couponView'
import { useUserCenter } from '../centre/useUserCenter'

export const COUPON_TABS = [
  { label: '待使用', status: 0, emptyText: '暂无待使用的优惠券' },
  { label: '已使用', status: 1, emptyText: '暂无已使用的优惠券' },
  { label: '已过期', status: 2, emptyText: '暂无已过期的优惠券' },
] as const
type CouponTab = (typeof COUPON_TABS)[number]

interface HeldCoupon {
  id: string
  couponId: string
  card: CouponViewModel
  state: 'pending' | 'unused' | 'used' | 'expired'
}

const PAGE_SIZE = 10

/** The coupons that the buyer holds. */
export function useUserCoupons() {
  const { compare } = useUserCenter()
  const tab = shallowRef<CouponTab>(COUPON_TABS[0])
  const expandedIds = ref(new Set<string>())
  /** when the list was last loaded: a coupon that has begun since then is drawn so after the next load */
  const now = ref(0)

  const { list, loading, error, hasMore, refresh, renew, loadMore, reset } = usePagination<CouponRecord>(
    async ({ page, size }) => {
      const { status } = tab.value
      const answer = await fetchUserCouponPage({ pageNum: page, pageSize: size, count: true, status })
      if (status === 0) compare({ couponCount: answer.total })
      return answer
    },
    { pageSize: PAGE_SIZE, immediate: false, getItemKey: ({ id }) => id, isOwn: true },
  )

  function toHeldCoupon(coupon: CouponRecord): HeldCoupon {
    const { status } = tab.value
    const isPending = status === 0 && isCouponNotStarted(coupon, now.value)
    const validityText = isPending ? couponStartText(coupon) : status === 0 ? couponEndText(coupon) : undefined
    return {
      id: coupon.id,
      couponId: coupon.couponId,
      card: buildCouponViewModel(coupon, { userCoupon: true, validityText }),
      state: isPending ? 'pending' : (['unused', 'used', 'expired'] as const)[status],
    }
  }

  async function reload(load = refresh): Promise<void> {
    await load()
    now.value = serverTime()
  }
  onPageShow(() => void reload(renew))

  return {
    tab,
    coupons: computed(() => list.value.map(toHeldCoupon).filter(({ id }) => id)),
    expandedIds,
    ...usePullRefresh(reload, () => ({ list, error })),
    isLoading: loading,
    error,
    hasMore,
    reload: () => reload(),
    loadMore,

    selectTab(selected: CouponTab): void {
      if (selected === tab.value) return
      tab.value = selected
      expandedIds.value.clear()
      reset()
      void reload()
    },

    toggleRule(id: string): void {
      if (!expandedIds.value.delete(id)) expandedIds.value.add(id)
    },

    useCoupon({ id, couponId }: HeldCoupon): void {
      if (couponId) void openPage('/pages/user/coupon-products', { id, couponId })
      else toast({ title: '优惠券信息异常' })
    },

    openCenter: () => void openPage('/pages/user/coupon-center'),
  }
}
