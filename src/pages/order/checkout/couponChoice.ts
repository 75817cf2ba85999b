/*
 * Turns the server's checkout preview into the coupon cards of the sheet and the one coupon row of
 * the confirmation. Both are computed afresh from the preview and hold no state, so they follow
 * whichever price was applied last. The row counts its coupons through the same list that the
 * sheet shows.
 */
import { formatItemPrice } from '@/base/format'
import { buildCouponViewModel, couponEndText, type CouponViewModel } from '@/shared/coupon/couponView'
import type { CheckoutPreview, PreviewCouponOption } from '@/shared/order/checkout'

export interface CheckoutCouponOption {
  id: string
  available: boolean
  unavailableReason: string
  selected: boolean
  mutexConfirmationRequired: boolean
  card: CouponViewModel
  source: PreviewCouponOption
}

/** Some answers say only what the coupon saves here. */
function worthOf(option: PreviewCouponOption): PreviewCouponOption {
  // Zero counts as known, as only undefined means that the field is absent.
  const isKnown = option.discountAmount !== undefined || option.discountRate !== undefined
  // The copy poses as a coupon of type 1 whose amount is the projected saving; the option itself
  // stays unchanged for source.
  return isKnown ? option : { ...option, couponType: 1, discountAmount: option.projectedCouponAmount }
}

export function buildCheckoutCouponOptions(preview: CheckoutPreview | undefined): CheckoutCouponOption[] {
  // No preview gives an empty list. Options without a userCouponId are left out, as they could not
  // be picked by id.
  return (preview?.couponOptions ?? [])
    .filter(({ userCouponId }) => userCouponId)
    .map((option) => ({
      id: option.userCouponId,
      available: option.available,
      unavailableReason: option.unavailableReason,
      selected: option.userCouponId === preview?.userCouponId || option.selected,
      mutexConfirmationRequired: option.mutexConfirmationRequired,
      card: buildCouponViewModel(worthOf(option), {
        instanceId: option.userCouponId,
        userCoupon: true,
        validityText: couponEndText(option),
      }),
      source: option,
    }))
}

/** What the confirmation says in its coupon row. */
export interface CouponEntryState {
  badgeText: string
  valueText: string
  hasAvailableCoupons: boolean
  hasSelectedCoupon: boolean
}

export function buildCouponEntryState(preview: CheckoutPreview | undefined): CouponEntryState {
  // Options that can't be used stay in the sheet but don't count: five options with three
  // available give 3张可以用.
  const count = buildCheckoutCouponOptions(preview).filter((option) => option.available).length
  const row = (badgeText: string, valueText: string, hasSelectedCoupon = false) => ({
    badgeText,
    valueText,
    hasSelectedCoupon,
    hasAvailableCoupons: count > 0,
  })
  // A coupon in use goes before the count. Mode 3 is the buyer's choice of none, so it reads 未使用
  // even when coupons are available.
  if (preview?.userCouponId) return row('已使用一张', `-${formatItemPrice(preview.couponAmount)}`, true)
  if (preview?.couponSelectionMode === 3) return row('', '未使用')
  return count ? row(`${count}张可以用`, '待使用优惠券') : row('', '无可用优惠券')
}
