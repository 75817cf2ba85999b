import type { CouponRecord } from './coupons'

/** What a coupon takes off, as product cards say it too. */

/** At most two decimals, none that say nothing. */
export const formatCouponAmount = (amount = 0): string => String(Number(amount.toFixed(2)))

/** Its own id, else that of its template; "" for a record without both. */
export const couponKey = (coupon: CouponRecord): string => coupon.id || coupon.couponId

const isDiscount = (coupon: CouponRecord) => coupon.couponType === 2

/** The number shown large, and its unit: 元 or 折. */
export function couponValueOf(coupon: CouponRecord): { value: string; unit: string } {
  return isDiscount(coupon)
    ? { value: formatCouponAmount((coupon.discountRate ?? 0) * 10), unit: '折' }
    : { value: formatCouponAmount(coupon.discountAmount), unit: '元' }
}

/** For the small tag of a product card. */
export function couponSummaryText(coupon: CouponRecord | undefined): string {
  if (!coupon || !couponKey(coupon)) return ''
  if (coupon.couponDisplayDesc) return coupon.couponDisplayDesc
  const { value } = couponValueOf(coupon)
  const from = coupon.thresholdType === 1 ? `满${formatCouponAmount(coupon.minAmount)}` : ''
  if (isDiscount(coupon)) return from ? `${from}享${value}折` : `无门槛${value}折`
  return from ? `${from}-${value}` : `无门槛减${value}`
}
