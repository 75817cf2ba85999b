/*
 * Turns an order and one of its parts into the flat record that a reader gets, with amounts in
 * yuan instead of cents. What isn't held in the order is gathered by the part's id from
 * aftersales, invoices and reviews, and by their ids from shop and buyer. Several such records can
 * then be joined into one, which is why the sums go back to cents on the way.
 */
import { ofPart as aftersalesOf } from '../families/aftersale'
import { ofPart as invoiceOf } from '../families/invoice'
import { buyer } from '../families/login'
import type { Order, OrderItem, Part } from '../families/order'
import { ofPart as reviewsOf } from '../families/review'
import { shop } from '../families/shop'
import { clock, SECOND } from '../kit'
import { toCents, toYuan } from '../money'

export const statusTexts = {
  0: '待支付',
  1: '待接单',
  2: '已接单/待备货',
  3: '备货中',
  4: '称重中',
  5: '待发货',
  6: '部分发货',
  7: '已发货',
  8: '已完成',
  10: '已取消',
  11: '已关闭',
}
export const methods = { 0: '', 1: '微信支付', 2: '支付宝' }

/**
 * Works out what the buyer may still do with one item, from the part's status and the pieces
 * already in aftersales.
 */
function itemOf(part: Part, item: OrderItem) {
  // Each aftersale that is found counts, whatever its status: of 5 pieces with 1 and 2 in
  // aftersales, 2 remain.
  const taken = aftersalesOf(part.id)
    .flatMap((one) => one.items)
    .filter((one) => one.orderItemId === item.id)
  const availableQuantity = item.quantity - taken.reduce((sum, one) => sum + one.quantity, 0)
  // Statuses 1 to 8 run from paid to completed, so unpaid, cancelled and closed parts are out.
  const canAftersale = part.status >= 1 && part.status <= 8 && availableQuantity > 0
  // Goods not yet in a package, and frozen ones, can only be refunded: they get 1 as supported
  // types, others 3, which is 1 + 2.
  const isReturnable = !!item.packageNo && !item.isFrozen
  const reviewStatus = reviewsOf(part.id).get(item.id) ?? 0
  return {
    id: item.id,
    subOrderId: part.id,
    skuId: item.skuId,
    spuId: item.spuId,
    spuName: item.spuName,
    skuSpec: item.skuSpec,
    skuImage: item.skuImage,
    unitPrice: toYuan(item.unitPrice),
    quantity: item.quantity,
    packageNo: item.packageNo,
    canAftersale: Number(canAftersale),
    availableQuantity: part.status >= 1 && part.status <= 8 ? availableQuantity : 0,
    /** a bit set: 1 refund, 2 return */
    supportedAftersaleTypes: canAftersale ? (isReturnable ? 3 : 1) : 0,
    canReview: Number(part.status === 8),
    reviewStatus,
  }
}

/**
 * The remaining seconds are null unless the part awaits payment; they round up and stop at 0, so
 * 90.2 seconds read as 91. An invoice can be asked for once the part is completed and the invoice
 * status is 0 or 4.
 */
export function recordOf(order: Order, part: Part) {
  // If the shop isn't found, its fields become empty strings and the record is still made.
  const of = shop(part.shopId)
  const invoiceStatus = invoiceOf(part.id)
  const { receiver } = order
  return {
    id: part.id,
    orderId: order.id,
    subOrderId: part.id,
    orderNo: order.orderNo,
    subOrderNo: part.subOrderNo,
    buyerId: order.buyerId,
    buyerType: buyer(order.buyerId)?.userType ?? 2,
    supplierId: of?.supplierId ?? '',
    supplierName: of?.shopName ?? '',
    supplierLogo: of?.shopLogo ?? '',
    shopId: part.shopId,
    shopName: of?.shopName ?? '',
    shopLogo: of?.shopLogo ?? '',
    orderStatus: part.status,
    orderStatusText: statusTexts[part.status],
    payStatus: part.payTime ? 2 : 0,
    payRemainingSeconds: part.status === 0 ? Math.max(0, Math.ceil((order.payUntil - clock.now()) / SECOND)) : null,
    totalAmount: toYuan(part.goods),
    freightAmount: toYuan(part.freight),
    couponAmount: toYuan(part.coupon),
    activityAmount: toYuan(part.activity),
    actualPayAmount: toYuan(part.payable),
    paymentMethodText: methods[part.payMethod],
    deliveryMethodText: part.items.some((one) => one.isFrozen) ? '冷链配送' : '快递配送',
    createdTime: order.createdTime,
    updatedTime: part.updatedTime,
    payTime: part.payTime,
    shipTime: part.shipTime,
    cancelTime: part.cancelTime,
    receiverName: receiver.receiverName,
    receiverPhone: receiver.receiverPhone,
    receiverProvince: receiver.province,
    receiverCity: receiver.city,
    receiverDistrict: receiver.district,
    receiverAddress: `${receiver.detailAddress}${receiver.houseNumber}`,
    remark: order.remark,
    invoiceStatus,
    canInvoice: Number(part.status === 8 && (invoiceStatus === 0 || invoiceStatus === 4)),
    items: part.items.map((item) => itemOf(part, item)),
    packages: part.packages,
    aftersales: aftersalesOf(part.id).map(({ items: _, ...one }) => one),
  }
}
type OrderRecord = ReturnType<typeof recordOf>

/**
 * The fields that joined adds up. An amount missing from this list would keep the first part's
 * value.
 */
const amounts = ['totalAmount', 'freightAmount', 'couponAmount', 'activityAmount', 'actualPayAmount'] as const

/** Several parts as one record: lists joined, amounts summed, everything else of the first. */
export function joined([first, ...others]: [OrderRecord, ...OrderRecord[]]): OrderRecord {
  // Adds in cents, since 0.1 + 0.2 yuan would give 0.30000000000000004, while 10 + 20 cents give
  // 0.3. A single record comes back as it is.
  return others.reduce(
    (sum, one) => ({
      ...sum,
      ...Object.fromEntries(amounts.map((key) => [key, toYuan(toCents(sum[key]) + toCents(one[key]))])),
      items: [...sum.items, ...one.items],
      packages: [...sum.packages, ...one.packages],
      aftersales: [...sum.aftersales, ...one.aftersales],
    }),
    first,
  )
}
