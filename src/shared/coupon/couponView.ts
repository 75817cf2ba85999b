import { formatDateTime, parseDate } from '@/base/format'
import { toNumberOrNull, toText, toTrimmedText } from '@/base/values'
import { now as currentTime } from '@/host/clock'
import type { CouponClaimResult, CouponRecord } from './coupons'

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

type Coupon = Partial<CouponRecord>

export function couponIdText(value: unknown): string {
  return typeof value === 'number' && Number.isFinite(value) ? String(value) : toTrimmedText(value)
}

export function positiveIntegerOrZero(value: unknown): number {
  const number = toNumberOrNull(value) ?? 0
  return Number.isInteger(number) && number > 0 ? number : 0
}

/** At most two decimals, none that say nothing. */
export function formatCouponAmount(value: unknown): string {
  return String(Number((toNumberOrNull(value) ?? 0).toFixed(2)))
}

/** Its own id, else that of its template; "" for a record without both. */
export const couponKey = (coupon: Coupon): string => couponIdText(coupon.id) || couponIdText(coupon.couponId)

const isDiscount = (coupon: Coupon) => Number(coupon.couponType) === 2

export function couponValueOf(coupon: Coupon): Pick<CouponViewModel, 'value' | 'unit'> {
  return isDiscount(coupon)
    ? { value: formatCouponAmount((toNumberOrNull(coupon.discountRate) ?? 0) * 10), unit: '折' }
    : { value: formatCouponAmount(coupon.discountAmount), unit: '元' }
}

export function couponThresholdText(coupon: Coupon): string {
  const told = toTrimmedText(coupon.thresholdDesc)
  if (told) return told
  const type = toNumberOrNull(coupon.thresholdType)
  if (type === 0) return '无门槛'
  const hasAmount = type === 1 && toNumberOrNull(coupon.minAmount) !== null
  return hasAmount ? `满${formatCouponAmount(coupon.minAmount)}可使用` : ''
}

const scopeTexts: Record<number, string> = { 1: '全场通用', 2: '指定品类', 3: '指定商品' }

export function couponScopeText(coupon: Coupon): string {
  return toTrimmedText(coupon.scopeDesc) || (scopeTexts[Number(coupon.scopeType)] ?? '')
}

/** "YYYY-MM-DD HH:mm:ss" when the text is such a moment and exists, else "". */
export function normalizeCouponDateTime(value: unknown): string {
  const [, date = '', time = ''] = /^(\d{4}-\d\d-\d\d)[ T](\d\d:\d\d:\d\d)$/.exec(toTrimmedText(value)) ?? []
  const text = `${date} ${time}`
  return date && formatDateTime(text) === text ? text : ''
}

export function couponDatePart(value: unknown): string {
  return /^(\d{4}-\d\d-\d\d)(?=$|[ T])/.exec(toTrimmedText(value))?.[1] ?? ''
}

export const couponMinuteText = (value: unknown): string => normalizeCouponDateTime(value).slice(0, 16)

/** `now` is in ms. */
export function isCouponNotStarted(coupon: Coupon, now = currentTime()): boolean {
  const start = normalizeCouponDateTime(coupon.validStart)
  return start !== '' && now < parseDate(start).getTime()
}

export function couponStartText(coupon: Coupon): string {
  const start = couponMinuteText(coupon.validStart)
  return start && `${start} 可用`
}

export function couponEndText(coupon: Coupon): string {
  const end = couponMinuteText(coupon.validEnd)
  if (end) return `${end} 到期`
  const day = couponDatePart(coupon.validEnd)
  return day && `有效期至${day}`
}

export function couponPeriodText(coupon: Coupon): string {
  const start = couponDatePart(coupon.validStart)
  const end = couponDatePart(coupon.validEnd)
  if (!end) return ''
  return start ? `${start}至${end}有效` : `有效期至${end}`
}

export function formatCouponValidity(coupon: Coupon, now = currentTime()): string {
  const type = Number(coupon.validityType)
  const days = positiveIntegerOrZero(coupon.validDays)
  const told = toTrimmedText(coupon.validityDesc)
  if (type === 1) {
    if (isCouponNotStarted(coupon, now)) return couponStartText(coupon)
    return normalizeCouponDateTime(coupon.validEnd) ? couponEndText(coupon) : couponPeriodText(coupon) || told
  }
  if (days && type === 2) return `领取后${days}天有效`
  if (days && type === 3) return `领取后次日${days}天有效`
  return told
}

/** For the small tag of a product card. */
export function couponSummaryText(coupon: Coupon | null | undefined): string {
  if (!coupon || !couponKey(coupon)) return ''
  const told = toTrimmedText(coupon.couponDisplayDesc)
  if (told) return told
  const { value } = couponValueOf(coupon)
  const from = Number(coupon.thresholdType) === 1 ? `满${formatCouponAmount(coupon.minAmount)}` : ''
  if (isDiscount(coupon)) return from ? `${from}享${value}折` : `无门槛${value}折`
  return from ? `${from}-${value}` : `无门槛减${value}`
}

/** Whether the answer of a claim says that this coupon was handed out, and all copies of it. */
export function isCouponClaimConfirmed(
  claimed: Partial<CouponClaimResult> | null | undefined,
  couponId: string,
  count: number,
): boolean {
  if (!claimed || !couponId || !positiveIntegerOrZero(count)) return false
  return couponIdText(claimed.couponId) === couponId && positiveIntegerOrZero(claimed.claimedCount) === count
}

export interface CouponViewOptions {
  /** the id of the held coupon */
  instanceId?: unknown
  /** shown as it stands, even when empty */
  validityText?: string
  /** a coupon that the buyer holds: its period counts, not the rule it was issued by */
  userCoupon?: boolean
  /** ms */
  now?: number
}

export function buildCouponViewModel(coupon: Coupon, options: CouponViewOptions = {}): CouponViewModel {
  const { instanceId, userCoupon, now } = options
  return {
    id: couponIdText(instanceId ?? coupon.id ?? coupon.couponId),
    name: toText(coupon.couponName).trim() || '优惠券',
    ...couponValueOf(coupon),
    thresholdText: couponThresholdText(coupon),
    scopeText: couponScopeText(coupon),
    validityText: options.validityText ?? (userCoupon ? couponPeriodText(coupon) : formatCouponValidity(coupon, now)),
    description: toTrimmedText(coupon.description),
    claimableCount: positiveIntegerOrZero(coupon.claimableCount),
  }
}
