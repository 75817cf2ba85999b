import { formatItemPrice } from '@/base/format'
import { toFiniteNumber, toText, toTrimmedText } from '@/base/values'
import { buildCouponViewModel, couponEndText, couponIdText, type CouponViewModel } from '@/shared/coupon/couponView'
import type { CheckoutPreview, PreviewCouponOption } from '@/shared/order/checkout'

export interface CheckoutCouponOption {
  id: string
  available: boolean
  unavailableReason: string
  selected: boolean
  mutexConfirmationRequired: boolean
  card: CouponViewModel
  /** as received */
  source: PreviewCouponOption
}

/** Some answers say only what the coupon saves here. */
function worthOf(option: PreviewCouponOption): PreviewCouponOption {
  const isKnown = option.discountAmount != null || option.discountRate != null
  return isKnown ? option : { ...option, couponType: 1, discountAmount: option.projectedCouponAmount }
}

const isSet = (flag: unknown) => Number(flag) === 1

export function buildCheckoutCouponOptions(preview: CheckoutPreview | undefined): CheckoutCouponOption[] {
  const chosen = toText(preview?.userCouponId)
  return (preview?.couponOptions ?? [])
    .map((option) => {
      const id = couponIdText(option.userCouponId)
      return {
        id,
        available: isSet(option.available),
        unavailableReason: toTrimmedText(option.unavailableReason),
        selected: (id !== '' && id === chosen) || isSet(option.selected),
        mutexConfirmationRequired: isSet(option.mutexConfirmationRequired),
        card: buildCouponViewModel(worthOf(option), {
          instanceId: option.userCouponId,
          userCoupon: true,
          validityText: couponEndText(option),
        }),
        source: option,
      }
    })
    .filter(({ id }) => id)
}

/** What the confirmation says in its coupon row. */
export interface CouponEntryState {
  badgeText: string
  valueText: string
  hasAvailableCoupons: boolean
  hasSelectedCoupon: boolean
}

export function buildCouponEntryState(preview: CheckoutPreview | undefined): CouponEntryState {
  const count = buildCheckoutCouponOptions(preview).filter((option) => option.available).length
  const row = (badgeText: string, valueText: string, hasSelectedCoupon = false) => ({
    badgeText,
    valueText,
    hasSelectedCoupon,
    hasAvailableCoupons: count > 0,
  })
  const saved = Math.max(0, toFiniteNumber(preview?.couponAmount))
  if (toText(preview?.userCouponId)) return row('已使用一张', `-${formatItemPrice(saved)}`, true)
  if (preview?.couponSelectionMode === 3) return row('', '未使用')
  return count ? row(`${count}张可以用`, '待使用优惠券') : row('', '无可用优惠券')
}
