import { computed, ref } from 'vue'
import { parseDate } from '@/base/format'
import { newestWins } from '@/base/lateAnswers'
import { useCursorList } from '@/base/lists/useCursorList'
import { locationKey } from '@/base/place/region'
import { serverTime } from '@/base/request/serverTime'
import { useAnswer } from '@/base/useAnswer'
import { useCountdown } from '@/base/useCountdown'
import { onPageLoad, onPageShow } from '@/host/pages'
import { useProductLocation } from '@/shared/address/useProductLocation'
import { requestCouponProductsPage } from '@/shared/coupon/couponProducts'
import { getUserCoupon, type CouponRecord } from '@/shared/coupon/coupons'
import { couponValueOf } from '@/shared/coupon/couponSummary'
import { couponThresholdText } from '@/shared/coupon/couponView'
import type { ProductSummary } from '@/shared/product/products'

const PAGE_SIZE = 20

/** "instance": a coupon that the buyer holds; "template": a coupon as such. */
export type CouponProductsMode = 'instance' | 'template' | 'invalid'

export function parseCouponProductsRoute(query: Record<string, string>) {
  const couponId = query.couponId?.trim() ?? ''
  const id = query.id?.trim() ?? ''
  const mode: CouponProductsMode = !couponId || ('id' in query && !id) ? 'invalid' : id ? 'instance' : 'template'
  return { mode, couponId, id }
}

/** ms; 0 when the coupon has no end or none that can be read */
function endTimeOf(coupon: CouponRecord | undefined): number {
  const end = coupon?.validEnd ? parseDate(coupon.validEnd).getTime() : 0
  return Number.isFinite(end) ? end : 0
}

/** The products that one coupon applies to. */
export function useCouponProducts() {
  const route = ref(parseCouponProductsRoute({}))
  const keyword = ref('')
  const appliedKeyword = ref('')
  const isRefreshing = ref(false)
  /** flips to bring the list back to its top */
  const top = ref(0)

  // --- the coupon that the buyer holds

  const {
    value: coupon,
    loading: isCouponLoading,
    failure: couponFailure,
    reload: loadCoupon,
    reset: resetCoupon,
  } = useAnswer(
    async () => {
      const { id, couponId } = route.value
      const held = await getUserCoupon(id)
      if (held.id !== id || held.couponId !== couponId) throw new Error('优惠券详情与跳转参数不一致')
      return held
    },
    { logText: '[本券适用商品] 优惠券详情加载失败:' },
  )
  const endTime = computed(() => endTimeOf(coupon.value))
  const { isFinished, formattedTime } = useCountdown(endTime)

  const unavailableText = computed(() => {
    if (route.value.mode === 'invalid') return '优惠券参数错误'
    if (!coupon.value) return ''
    const isOver = endTime.value > 0 && isFinished.value && endTime.value <= serverTime()
    return coupon.value.status !== 0 || isOver ? '该优惠券已不可使用' : ''
  })

  const summary = computed(
    () =>
      coupon.value && {
        ...couponValueOf(coupon.value),
        threshold: couponThresholdText(coupon.value),
        timeLeft: !endTime.value ? '时间未知' : isFinished.value ? '已结束' : formattedTime.value,
      },
  )

  // --- its products

  const { productLocation, initCurrentAddressFromLocation } = useProductLocation({
    onLatePlace: () => void (isOpen() && !products.isCurrent() && products.renew()),
  })
  const isLocating = ref(false)
  const products = useCursorList<ProductSummary>(
    (cursor) =>
      requestCouponProductsPage({
        couponId: route.value.couponId,
        pageSize: PAGE_SIZE,
        cursor,
        keyword: appliedKeyword.value,
        ...productLocation.value,
      }),
    {
      getKey: () => `${appliedKeyword.value} ${locationKey(productLocation.value)}`,
      logText: '[本券适用商品] 加载失败:',
    },
  )

  const isOpen = () =>
    !unavailableText.value && (route.value.mode === 'template' || (coupon.value && !isCouponLoading.value))

  const productLoads = newestWins()
  async function loadProducts(): Promise<void> {
    const isNewest = productLoads.start()
    products.reset()
    isLocating.value = true
    await initCurrentAddressFromLocation()
    if (!isNewest()) return
    isLocating.value = false
    if (!isOpen()) return
    do await products.reload()
    while (isNewest() && !products.isCurrent()) // the buyer's place has changed meanwhile
  }

  async function loadCouponInstance(): Promise<void> {
    productLoads.cancel()
    products.reset()
    isLocating.value = false
    resetCoupon()
    if ((await loadCoupon()) && isOpen()) await loadProducts()
  }

  async function reload(): Promise<void> {
    if (route.value.mode === 'instance') await loadCouponInstance()
    else if (route.value.mode === 'template') await loadProducts()
  }

  const isLoading = computed(() => isCouponLoading.value || isLocating.value || products.loading.value)

  onPageLoad((query) => {
    route.value = parseCouponProductsRoute(query)
    void reload()
  })
  onPageShow(() => {
    const isFirstComing = isLoading.value && !products.list.value.length
    if (isOpen() && !isFirstComing && !products.isCurrent()) void loadProducts() // the buyer's address has changed
  })

  return {
    keyword,
    appliedKeyword,
    isRefreshing,
    top,
    summary,
    hasCouponFailed: computed(() => couponFailure.value !== undefined),
    unavailableText,
    products,
    isLoading,
    loadCouponInstance,
    loadProducts,

    search(): void {
      const text = keyword.value.trim()
      if (text === appliedKeyword.value) return
      appliedKeyword.value = text
      top.value = 1 - top.value
      if (isOpen()) void loadProducts()
    },
    async loadMore(): Promise<void> {
      if (isOpen() && products.list.value.length) await products.loadMore()
    },
    async pullDown(): Promise<void> {
      isRefreshing.value = true
      await reload()
      isRefreshing.value = false
    },
  }
}
