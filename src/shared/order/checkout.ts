import { IMAGE_PLACEHOLDER_PATH } from '@/base/media/assets'
import { resolveCdnUrl } from '@/base/media/cdn'
import { toFiniteNumber, toText } from '@/base/values'
import type { CouponRecord } from '@/shared/coupon/coupons'

export interface CheckoutLine {
  skuId: string
  quantity: number
}
/** 1 the server chooses, 2 the given coupon, 3 no coupon */
export type CouponSelectionMode = 1 | 2 | 3

export interface CouponSelection {
  couponSelectionMode?: CouponSelectionMode
  userCouponId?: string
}
/** 1 lines of the cart, 2 lines to buy now or again */
export type CheckoutSource = { source: 1; cartItemIds: string[] } | { source: 2; items: CheckoutLine[] }

export type CheckoutPreviewRequest = CheckoutSource & CouponSelection & { addressId?: string; remark?: string }

export interface CheckoutItem {
  /** of the cart line */
  id?: string
  skuId: string
  spuId?: string
  productName?: string
  specName?: string
  mainImage?: string
  unitPrice?: number
  quantity?: number
}
/** What one shop delivers. */
export interface CheckoutGroup {
  supplierId?: string
  shopId?: string
  shopName?: string
  supplierName?: string
  shopLogo?: string
  supplierLogo?: string
  available?: boolean
  unavailableReasons?: string[]
  items?: CheckoutItem[]
}
export interface PreviewCouponOption extends CouponRecord {
  userCouponId: string
  available?: number
  unavailableReason?: string
  selected?: number
  mutexConfirmationRequired?: number
  /** what the server expects it to save */
  projectedCouponAmount?: number
}
export interface CheckoutPreview {
  available?: boolean
  fulfillmentMessage?: string
  unavailableItems?: { skuId?: string; unavailableReason?: string }[]
  groups?: CheckoutGroup[]
  couponOptions?: PreviewCouponOption[]
  couponSelectionMode?: CouponSelectionMode
  userCouponId?: string
  mutexConfirmationRequired?: number
  promotionQuoteToken?: string
  itemAmount?: number
  freightAmount?: number
  activityAmount?: number
  couponAmount?: number
  payableAmount?: number
}
export type SubmitOrderRequest = CheckoutPreviewRequest & {
  promotionQuoteToken?: string
  /** the same id never makes a second order */
  requestId: string
  expectedAmount: number
}
export interface SubmitOrderResult {
  orderId: string
  failureMessage?: string
  needPayment?: number | string | null
}
export interface OrderSaga {
  orderId?: string
  /** "COMPLETED" once the order exists */
  sagaStatus?: string
  failureMessage?: string
}

/** A chosen coupon goes along only in mode 2, and mode 2 needs one. */
export function buildCouponSelectionParams(mode: unknown, userCouponId?: string | null): CouponSelection {
  if (mode === 2) return userCouponId ? { couponSelectionMode: 2, userCouponId } : {}
  return mode === 1 || mode === 3 ? { couponSelectionMode: mode } : {}
}

const orPlaceholder = (key: string | undefined) => resolveCdnUrl(key) || IMAGE_PLACEHOLDER_PATH
const notNegative = (value: unknown) => Math.max(0, toFiniteNumber(value))

/** How the confirmation reads the shops and lines of a preview. */
export const orderConfirmAccessors = {
  getGroupItems: (group: CheckoutGroup) => group.items ?? [],
  /** also the key of the shop's remark */
  getGroupSupplierId: (group: CheckoutGroup) => toText(group.supplierId || group.shopId),
  getGroupSupplierName: (group: CheckoutGroup) => group.shopName || group.supplierName || '店铺',
  getGroupSupplierLogo: (group: CheckoutGroup) => orPlaceholder(group.shopLogo || group.supplierLogo),
  getCartItemId: (item: CheckoutItem) => toText(item.id),
  getCartItemImage: (item: CheckoutItem) => orPlaceholder(item.mainImage),
  getCartItemName: (item: CheckoutItem) => item.productName || '商品',
  getCartItemSpec: (item: CheckoutItem) => item.specName ?? '',
  getCartItemPrice: (item: CheckoutItem) => notNegative(item.unitPrice),
  getCartItemQuantity: (item: CheckoutItem) => notNegative(item.quantity),
}
