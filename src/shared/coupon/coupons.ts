import { readCountedPage, type PageAnswer, type PageQuery, type PageResult } from '@/base/lists/paging'
import { list, number, record, required, trimmedText, type Read, type Reader } from '@/base/records'
import { httpClient, quiet } from '@/base/request/request'
import { families } from '@/config/families'

export const couponIdText: Reader<string> = trimmedText

export const positiveIntegerOrZero: Reader<number> = (value) => {
  const count = number(value) ?? 0
  return Number.isInteger(count) && count > 0 ? count : 0
}

/** Of every coupon, whichever answer it comes in. */
export const couponFields = {
  /** of a held coupon: the held one, and `couponId` is its template */
  id: couponIdText,
  couponId: couponIdText,
  couponName: trimmedText,
  /** 1 amount, 2 discount */
  couponType: number,
  discountAmount: number,
  /** a fraction: 0.85 is 8.5 折 */
  discountRate: number,
  /** 0 none, 1 from `minAmount` */
  thresholdType: number,
  thresholdDesc: trimmedText,
  minAmount: number,
  /** 1 shop, 2 categories, 3 products */
  scopeType: number,
  scopeDesc: trimmedText,
  /** 1 a period, 2 days from the claim, 3 days from the day after */
  validityType: number,
  validDays: positiveIntegerOrZero,
  validStart: trimmedText,
  validEnd: trimmedText,
  /** the server's own words, shown in place of a text made here */
  validityDesc: trimmedText,
  couponDisplayDesc: trimmedText,
  description: trimmedText,
  claimableCount: positiveIntegerOrZero,
  claimedCount: positiveIntegerOrZero,
  /** of a held coupon: 0 unused, 1 used, 2 expired */
  status: number,
}
export const readCoupon = record(couponFields)
/** A coupon to claim or one that the buyer holds. */
export type CouponRecord = Read<typeof readCoupon>

const readClaimResult = record({ couponId: couponIdText, claimedCount: positiveIntegerOrZero })
export type CouponClaimResult = Read<typeof readClaimResult>

export async function listCenterCoupons(): Promise<CouponRecord[]> {
  return list(readCoupon)(await httpClient.get(`${families.coupon}/coupon-center/list`, undefined, quiet))
}

/** Claims every copy still open to the buyer; the answer says how many were handed out. */
export async function claimCoupon(id: string): Promise<CouponClaimResult> {
  const path = `${families.coupon}/coupon-center/claim?id=${encodeURIComponent(id)}`
  return readClaimResult(await httpClient.post(path, undefined, quiet))
}

export async function getUserCoupon(id: string): Promise<CouponRecord> {
  return required(readCoupon)(await httpClient.get(`${families.coupon}/user-coupon/getById`, { id }, quiet))
}

export async function fetchUserCouponPage(query: PageQuery & { status?: number }): Promise<PageResult<CouponRecord>> {
  const path = `${families.coupon}/user-coupon/findByPage`
  return readCountedPage(await httpClient.get<PageAnswer<unknown>>(path, query, quiet), query, readCoupon)
}
