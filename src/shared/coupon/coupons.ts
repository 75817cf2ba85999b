import { readCountedPage, type PageAnswer, type PageQuery, type PageResult } from '@/base/lists/paging'
import { httpClient, quiet } from '@/base/request/request'
import { families } from '@/config/families'

/** A coupon to claim or one that the buyer holds. */
export interface CouponRecord {
  /** of a held coupon: the held one, and `couponId` is its template */
  id: string
  couponId: string
  couponName?: string
  /** 1 amount, 2 discount */
  couponType?: number
  discountAmount?: number
  /** a fraction: 0.85 is 8.5 折 */
  discountRate?: number
  /** 0 none, 1 from `minAmount` */
  thresholdType?: number
  thresholdDesc?: string
  minAmount?: number
  /** 1 shop, 2 categories, 3 products */
  scopeType?: number
  scopeDesc?: string
  /** 1 a period, 2 days from the claim, 3 days from the day after */
  validityType?: number
  validDays?: number
  validStart?: string
  validEnd?: string
  /** the server's own words, shown in place of a text made here */
  validityDesc?: string
  couponDisplayDesc?: string
  description?: string
  claimableCount?: number
  claimedCount?: number
  /** of a held coupon: 0 unused, 1 used, 2 expired */
  status?: number
}
export interface CouponClaimResult {
  couponId: string
  claimedCount: number
}

export function listCenterCoupons(): Promise<CouponRecord[]> {
  return httpClient.get(`${families.coupon}/coupon-center/list`, undefined, quiet)
}

/** Claims every copy still open to the buyer; the answer says how many were handed out. */
export function claimCoupon(id: string): Promise<CouponClaimResult> {
  return httpClient.post(`${families.coupon}/coupon-center/claim?id=${encodeURIComponent(id)}`, undefined, quiet)
}

export function getUserCoupon(id: string): Promise<CouponRecord> {
  return httpClient.get(`${families.coupon}/user-coupon/getById`, { id }, quiet)
}

export async function fetchUserCouponPage(query: PageQuery & { status?: number }): Promise<PageResult<CouponRecord>> {
  const path = `${families.coupon}/user-coupon/findByPage`
  return readCountedPage(await httpClient.get<PageAnswer<CouponRecord>>(path, query, quiet), query, (coupon) => coupon)
}
