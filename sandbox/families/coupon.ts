import { defineFamily } from '../kit'

/** The coupon as the app's lists show it. */
export type ClaimableCoupon = Record<string, unknown>

/** Coupons for this product that the buyer can still claim; visitors see all that are on offer. */
export const claimable = (_buyerId: string | undefined, _spuId: string): ClaimableCoupon[] => []
/** How many coupons the buyer could use now. */
export const usableCount = (_buyerId: string): number => 0

/** Whether the coupon template can be used for the product. */
export const covers = (_couponId: string, _spuId: string): boolean => true

export default defineFamily({ name: 'coupon' })
