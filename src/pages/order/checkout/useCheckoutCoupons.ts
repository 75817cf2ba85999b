/*
 * Runs the coupon sheet of the checkout. Opening it copies the applied coupon into a draft, taps
 * change only the draft, and confirming asks the server for a trial price. The choice is applied
 * through the shared price object only if that trial is still its newest offer. Closing the sheet
 * during a trial drops it, and a price question that the trial displaced is asked again.
 */
import { computed, ref } from 'vue'
import { isHandledAuthError } from '@/base/login/authError'
import { newestWins } from '@/base/lateAnswers'
import type { OwnPage } from '@/base/navigation/useOwnPage'
import { errorMessageOf } from '@/base/request/showError'
import { modal, toast } from '@/host/ui'
import { buildCheckoutCouponOptions, buildCouponEntryState } from './couponChoice'
import type { CheckoutPrice } from './useCheckoutPrice'

const PRICING_FAILED = '优惠金额计算失败，请稍后重试'

function tellFailure(failure: unknown): void {
  if (isHandledAuthError(failure)) return
  const text = errorMessageOf(failure, PRICING_FAILED)
  // The bare 请求失败 says nothing about coupons, so the text for a failed calculation takes its
  // place.
  toast({ title: text === '请求失败' ? PRICING_FAILED : text })
}

/**
 * A dialog that fails counts as a no, so the buyer never leaves the group deal without having
 * confirmed it.
 */
async function agreesToLeaveGroup(): Promise<boolean> {
  const { confirm } = await modal({
    title: '优惠券与活动互斥',
    content: '拼团商品使用优惠券后将退出拼团活动，不再享受拼团价格及差价退还，本次订单按普通价格结算。确认继续？',
    cancelText: '取消',
    confirmText: '确认',
  }).catch(() => ({ confirm: false }))
  return confirm
}

/** The buyer drafts a choice in the sheet; the server says what it saves before it counts. */
export function useCheckoutCoupons(
  page: OwnPage,
  price: CheckoutPrice,
  o: { isFree: () => boolean; onApplied: () => void },
) {
  const draftUserCouponId = ref('')
  const showCouponPopup = ref(false)
  const isCouponPreviewing = ref(false)
  const canSelectCoupon = computed(() => o.isFree() && !isCouponPreviewing.value)

  function handleSelectCoupon(): void {
    if (!canSelectCoupon.value) return
    // The draft starts from the applied coupon each time, so a choice that was not confirmed is
    // forgotten on reopening.
    draftUserCouponId.value = price.selectedCouponId.value
    showCouponPopup.value = true
  }

  /** A second tap on the drafted coupon drops it. */
  function handleCouponSelect(id: string): void {
    if (canSelectCoupon.value) draftUserCouponId.value = draftUserCouponId.value === id ? '' : id
  }

  async function priceDraft(): Promise<boolean> {
    // An empty draft is a choice too: it is priced as mode 3, no coupon, while a picked one goes
    // as mode 2 with its id.
    const userCouponId = draftUserCouponId.value
    const answer = await price.previewCheckout({
      trial: userCouponId ? { couponSelectionMode: 2, userCouponId } : { couponSelectionMode: 3 },
      onError: tellFailure,
    })
    // No answer means the trial failed, was overtaken, or found goods that can't be delivered. The
    // price code deals with telling the buyer.
    if (!answer || !page.isOnTop()) return false
    if (answer.mutexConfirmationRequired && !(await agreesToLeaveGroup())) return false
    // Another price may have been asked for while the dialog was open; acceptTrial then refuses
    // this answer and returns false.
    return price.acceptTrial(answer)
  }

  const trials = newestWins()

  /** A trial may have taken the place of the question for the price itself. */
  function renewPrice(): void {
    // A trial makes the answer to an earlier price question stale, which would leave previewReady
    // false with nothing on its way. No new question is needed if one is running or the address is
    // already known to be unavailable.
    if (!price.previewReady.value && !price.isPricing.value && !price.isUnavailable.value) void price.previewCheckout()
  }

  async function handleConfirmCoupon(): Promise<void> {
    if (!canSelectCoupon.value) return
    const isNewest = trials.start()
    // This also turns canSelectCoupon false, so the draft can't change and a second confirm is
    // ignored until the trial ends.
    isCouponPreviewing.value = true
    const isApplied = await priceDraft()
    if (!isNewest()) return // he has closed the sheet
    isCouponPreviewing.value = false
    if (isApplied) {
      o.onApplied()
      showCouponPopup.value = false
    } else renewPrice()
  }

  function handleCloseCouponPopup(): void {
    showCouponPopup.value = false
    if (!isCouponPreviewing.value) return
    // Starting a new turn makes the waiting handleConfirmCoupon stale, so it returns without
    // touching the flags or calling onApplied.
    trials.start()
    isCouponPreviewing.value = false
    // Must come before renewPrice: it clears isPricing, and while that is set renewPrice would ask
    // for nothing.
    price.dropTrial()
    renewPrice()
  }

  return {
    couponOptions: computed(() => buildCheckoutCouponOptions(price.preview.value)),
    couponEntryState: computed(() => buildCouponEntryState(price.preview.value)),
    draftUserCouponId,
    showCouponPopup,
    isCouponPreviewing,
    canSelectCoupon,
    handleSelectCoupon,
    handleCloseCouponPopup,
    handleCouponSelect,
    handleConfirmCoupon,
  }
}
