import { IMAGE_PLACEHOLDER_PATH } from '@/base/media/packedPictures'
import { resolveCdnUrl } from '@/base/media/cdn'
import { flag, list, notNegative, number, oneOf, record, required, text, trimmedText, type Read } from '@/base/records'
import { couponFields, couponIdText } from '@/shared/coupon/coupons'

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

const readItem = record({
  /** of the cart line */
  id: text,
  skuId: text,
  spuId: text,
  productName: trimmedText,
  specName: trimmedText,
  mainImage: text,
  unitPrice: notNegative,
  quantity: notNegative,
})
export type CheckoutItem = Read<typeof readItem>

/** Only what the server calls unavailable is: some answers say nothing of it. */
const unlessFalse = (value: unknown): boolean => value !== false

const readGroup = record({
  supplierId: text,
  shopId: text,
  shopName: trimmedText,
  supplierName: trimmedText,
  shopLogo: text,
  supplierLogo: text,
  available: unlessFalse,
  unavailableReasons: list(trimmedText),
  items: list(readItem),
})
/** What one shop delivers. */
export type CheckoutGroup = Read<typeof readGroup>

const readCouponOption = record({
  ...couponFields,
  userCouponId: couponIdText,
  available: flag,
  unavailableReason: trimmedText,
  selected: flag,
  mutexConfirmationRequired: flag,
  /** what the server expects it to save */
  projectedCouponAmount: number,
})
export type PreviewCouponOption = Read<typeof readCouponOption>

export const readPreview = required(
  record({
    available: unlessFalse,
    fulfillmentMessage: trimmedText,
    unavailableItems: list(record({ skuId: text, unavailableReason: trimmedText })),
    groups: list(readGroup),
    couponOptions: list(readCouponOption),
    couponSelectionMode: oneOf(1, 2, 3),
    userCouponId: couponIdText,
    mutexConfirmationRequired: flag,
    promotionQuoteToken: text,
    itemAmount: notNegative,
    freightAmount: notNegative,
    activityAmount: notNegative,
    couponAmount: notNegative,
    payableAmount: notNegative,
  }),
)
export type CheckoutPreview = Read<typeof readPreview>

export type SubmitOrderRequest = CheckoutPreviewRequest & {
  promotionQuoteToken?: string
  /** the same id never makes a second order */
  requestId: string
  expectedAmount: number
}
export const readSubmitResult = record({
  orderId: text,
  failureMessage: trimmedText,
  /** An order whose payment nobody mentions has to be paid; 0 and an empty value say that it is paid for. */
  needPayment: (value) => value === undefined || Number(value) !== 0,
})
export type SubmitOrderResult = Read<typeof readSubmitResult>

export const readSaga = record({
  orderId: text,
  /** "COMPLETED" once the order exists */
  sagaStatus: text,
  failureMessage: trimmedText,
})
export type OrderSaga = Read<typeof readSaga>

/** A chosen coupon goes along only in mode 2, and mode 2 needs one. */
export function buildCouponSelectionParams(mode?: CouponSelectionMode, userCouponId?: string): CouponSelection {
  if (mode === 2) return userCouponId ? { couponSelectionMode: 2, userCouponId } : {}
  return mode === 1 || mode === 3 ? { couponSelectionMode: mode } : {}
}

const orPlaceholder = (key: string) => resolveCdnUrl(key) || IMAGE_PLACEHOLDER_PATH

/** How the confirmation shows the shops and lines of a preview. */
export const orderConfirmAccessors = {
  getGroupItems: (group: CheckoutGroup) => group.items,
  getGroupSupplierId: (group: CheckoutGroup) => group.supplierId || group.shopId,
  /** Tells the groups apart, and their remarks: a supplier may have several shops. */
  getGroupKey: (group: CheckoutGroup) => group.shopId || group.supplierId,
  getGroupSupplierName: (group: CheckoutGroup) => group.shopName || group.supplierName || '店铺',
  getGroupSupplierLogo: (group: CheckoutGroup) => orPlaceholder(group.shopLogo || group.supplierLogo),
  getCartItemId: (item: CheckoutItem) => item.id,
  getCartItemImage: (item: CheckoutItem) => orPlaceholder(item.mainImage),
  getCartItemName: (item: CheckoutItem) => item.productName || '商品',
  getCartItemSpec: (item: CheckoutItem) => item.specName,
  getCartItemPrice: (item: CheckoutItem) => item.unitPrice,
  getCartItemQuantity: (item: CheckoutItem) => item.quantity,
}
