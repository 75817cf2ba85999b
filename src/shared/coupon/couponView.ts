import { formatDateTime, parseDate } from '@/base/format'
import { serverTime } from '@/base/request/serverTime'
import type { CouponClaimResult, CouponRecord } from './coupons'
import { couponKey, couponValueOf, formatCouponAmount } from './couponSummary'

/** What a coupon card shows, whatever record the coupon came in. */
export interface CouponViewModel {
  id: string
  name: string
  /** the number shown large, in `unit` 元 or 折 */
  value: string
  unit: string
  thresholdText: string
  scopeText: string
  validityText: string
  description: string
  claimableCount: number
}

export function couponThresholdText(coupon: CouponRecord): string {
  const { thresholdDesc, thresholdType, minAmount } = coupon
  if (thresholdDesc) return thresholdDesc
  if (thresholdType === 0) return '无门槛'
  return thresholdType === 1 && minAmount !== undefined ? `满${formatCouponAmount(minAmount)}可使用` : ''
}

const scopeTexts: Record<number, string> = { 1: '全场通用', 2: '指定品类', 3: '指定商品' }

export function couponScopeText(coupon: CouponRecord): string {
  return coupon.scopeDesc || (scopeTexts[coupon.scopeType ?? 0] ?? '')
}

/** "YYYY-MM-DD HH:mm:ss" when the text is such a moment and exists, else "". */
export function normalizeCouponDateTime(text: string): string {
  const [, date = '', time = ''] = /^(\d{4}-\d\d-\d\d)[ T](\d\d:\d\d:\d\d)$/.exec(text) ?? []
  const moment = `${date} ${time}`
  return date && formatDateTime(moment) === moment ? moment : ''
}

export function couponDatePart(text: string): string {
  return /^(\d{4}-\d\d-\d\d)(?=$|[ T])/.exec(text)?.[1] ?? ''
}

export const couponMinuteText = (text: string): string => normalizeCouponDateTime(text).slice(0, 16)

/** `now` is in ms. */
export function isCouponNotStarted(coupon: CouponRecord, now = serverTime()): boolean {
  const start = normalizeCouponDateTime(coupon.validStart)
  return start !== '' && now < parseDate(start).getTime()
}

export function couponStartText(coupon: CouponRecord): string {
  const start = couponMinuteText(coupon.validStart)
  return start && `${start} 可用`
}

export function couponEndText(coupon: CouponRecord): string {
  const end = couponMinuteText(coupon.validEnd)
  if (end) return `${end} 到期`
  const day = couponDatePart(coupon.validEnd)
  return day && `有效期至${day}`
}

export function couponPeriodText(coupon: CouponRecord): string {
  const start = couponDatePart(coupon.validStart)
  const end = couponDatePart(coupon.validEnd)
  if (!end) return ''
  return start ? `${start}至${end}有效` : `有效期至${end}`
}

export function formatCouponValidity(coupon: CouponRecord, now = serverTime()): string {
  const { validityType, validDays, validityDesc } = coupon
  if (validityType === 1) {
    if (isCouponNotStarted(coupon, now)) return couponStartText(coupon)
    return normalizeCouponDateTime(coupon.validEnd) ? couponEndText(coupon) : couponPeriodText(coupon) || validityDesc
  }
  if (validDays && validityType === 2) return `领取后${validDays}天有效`
  if (validDays && validityType === 3) return `领取后次日${validDays}天有效`
  return validityDesc
}

/** Whether the answer of a claim says that this coupon was handed out, and all copies of it. */
export function isCouponClaimConfirmed(claimed: CouponClaimResult, couponId: string, count: number): boolean {
  return couponId !== '' && count > 0 && claimed.couponId === couponId && claimed.claimedCount === count
}

export interface CouponViewOptions {
  /** the id of the held coupon */
  instanceId?: string
  /** shown as it stands, even when empty */
  validityText?: string
  /** a coupon that the buyer holds: its period counts, not the rule it was issued by */
  userCoupon?: boolean
  /** ms */
  now?: number
}

export function buildCouponViewModel(coupon: CouponRecord, options: CouponViewOptions = {}): CouponViewModel {
  const { instanceId, userCoupon, now } = options
  return {
    id: instanceId || couponKey(coupon),
    name: coupon.couponName || '优惠券',
    ...couponValueOf(coupon),
    thresholdText: couponThresholdText(coupon),
    scopeText: couponScopeText(coupon),
    validityText: options.validityText ?? (userCoupon ? couponPeriodText(coupon) : formatCouponValidity(coupon, now)),
    description: coupon.description,
    claimableCount: coupon.claimableCount,
  }
}
