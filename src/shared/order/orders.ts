/*
 * Sends the requests about orders and turns the answers into typed records. The readers come
 * first, and the types are derived from them, so a field added to a reader shows up in its type
 * too. In `orderApi` a call that fetches data passes the raw answer through a reader, while
 * cancelling, confirming receipt and reminding hand it back unread.
 */
import { pageOf, type PageQuery, type ServerPage } from '@/base/lists/paging'
import { list, number, numberOr, record, required, strictNumber, text, trimmedText, type Read } from '@/base/records'
import { awaited, httpClient, quiet, type RequestOptions } from '@/base/request/request'
import { families } from '@/config/families'
import {
  readPreview,
  readSaga,
  readSubmitResult,
  type CheckoutPreview,
  type CheckoutPreviewRequest,
  type OrderSaga,
  type SubmitOrderRequest,
  type SubmitOrderResult,
} from './checkout'

/**
 * An amount that was not sent stays undefined instead of turning into 0, while a missing quantity
 * is 0. The rights to after-sales and review are read strictly: true or "1" gives undefined, so
 * only a real number can grant them.
 */
export const readOrderItem = record({
  /** sent back as `orderItemId` */
  id: text,
  subOrderId: text,
  skuId: text,
  spuId: text,
  spuName: trimmedText,
  skuSpec: trimmedText,
  skuImage: trimmedText,
  unitPrice: number,
  quantity: numberOr(0),
  shopName: trimmedText,
  packageId: text,
  packageNo: trimmedText,
  canAftersale: strictNumber,
  availableQuantity: number,
  /** a bit set: 1 refund only, 2 return and refund */
  supportedAftersaleTypes: number,
  canReview: strictNumber,
  /** 0 none, 1 reviewed, 2 reviewed again */
  reviewStatus: strictNumber,
})
export type OrderItem = Read<typeof readOrderItem>

/**
 * A list that was not sent becomes an empty one, and null entries are dropped: `[8, null]` in
 * `itemIds` gives `['8']`. Whoever looks for the contents has to see which of the three lists is
 * filled.
 */
const readPackage = record({
  id: text,
  packageNo: trimmedText,
  packageStatusText: trimmedText,
  warehouseName: text,
  tempLayerText: text,
  deliveryMethodText: text,
  logisticsCompany: text,
  logisticsNo: text,
  shipTime: text,
  createdTime: text,
  /** what it holds, in one of three ways */
  items: list(readOrderItem),
  itemIds: list(text),
  skuIds: list(text),
})
export type OrderPackage = Read<typeof readPackage>
/** For goods that are in none yet. */
export const noPackage = readPackage({})

/**
 * Ids and the status become text even when sent as numbers, so status 0 is "0", which is not falsy
 * and which `normalizeOrderStatus` understands. `payRemainingSeconds` is undefined when it was not
 * sent; that must not be taken for a countdown at 0.
 */
export const readOrder = record({
  id: text,
  orderId: text,
  subOrderId: text,
  orderNo: text,
  subOrderNo: text,
  buyerId: text,
  buyerType: number,
  supplierId: text,
  supplierName: trimmedText,
  supplierLogo: trimmedText,
  shopId: trimmedText,
  shopName: trimmedText,
  shopLogo: trimmedText,
  /** its code or its name */
  orderStatus: trimmedText,
  orderStatusText: trimmedText,
  payStatus: number,
  /** while unpaid */
  payRemainingSeconds: number,
  totalAmount: number,
  freightAmount: number,
  couponAmount: number,
  activityAmount: number,
  actualPayAmount: number,
  paymentMethodText: trimmedText,
  payTypeText: trimmedText,
  deliveryMethodText: text,
  createdTime: text,
  updatedTime: text,
  payTime: text,
  paidTime: text,
  shipTime: text,
  cancelTime: text,
  receiverName: text,
  receiverPhone: text,
  receiverProvince: text,
  receiverCity: text,
  receiverDistrict: text,
  receiverAddress: text,
  invoiceStatus: number,
  canInvoice: strictNumber,
  items: list(readOrderItem),
  packages: list(readPackage),
  aftersales: list(record({ id: text, aftersaleNo: trimmedText, aftersaleTypeText: text, statusText: text })),
})
/** One shop's part of an order. `orderId` and `subOrderId` together address it. */
export type BuyerOrder = Read<typeof readOrder>

/** Its status is a code or a name; "" stands for all orders. */
const readStatusTab = record({ orderStatus: trimmedText, orderStatusText: trimmedText })

/**
 * Without `subOrderId` the whole order is meant. Only the detail request fills in "" for it; the
 * other calls send the body as they get it.
 */
export interface OrderIds {
  orderId: string
  subOrderId?: string
}

export const orderApi = {
  checkoutPreview: async (request: CheckoutPreviewRequest, options?: RequestOptions): Promise<CheckoutPreview> =>
    readPreview(await httpClient.query(`${families.order}/checkout/preview`, request, options)),
  submitOrder: async (request: SubmitOrderRequest): Promise<SubmitOrderResult> =>
    readSubmitResult(await httpClient.post(`${families.order}/submitOrder`, request, awaited)),
  getOrderSaga: async (query: { orderId: string }): Promise<OrderSaga> =>
    readSaga(await httpClient.get(`${families.order}/getOrderSaga`, query, awaited)),
  // `required` rejects an answer without a record, so a page gets a failure to show and not an
  // order with blank fields.
  getBuyerOrderDetail: async ({ orderId, subOrderId = '' }: OrderIds, options?: RequestOptions): Promise<BuyerOrder> =>
    required(readOrder)(await httpClient.get(`${families.order}/orderDetail`, { orderId, subOrderId }, options)),
  // Empty rows are left out but counted: `[null, {…}]` gives one order and `leftOut` 1. The length
  // of `list` can therefore be less than the number of rows sent.
  getList: async (query: PageQuery & { orderStatus?: string }): Promise<ServerPage<BuyerOrder>> =>
    pageOf(readOrder)(await httpClient.query(`${families.order}/pageOrders`, query, quiet)),
  getStatusList: async () =>
    list(readStatusTab)(await httpClient.get(`${families.order}/orderStatusList`, undefined, quiet)),
  // Nothing here tells the lists of the change: the caller has to call `notifyOrderDataChanged`
  // once this has succeeded. The same goes for `confirmReceipt`.
  cancelOrder: (body: OrderIds & { buyerId?: string; reason: string }): Promise<unknown> =>
    httpClient.post(`${families.order}/cancelOrder`, body, quiet),
  confirmReceipt: (body: OrderIds): Promise<unknown> =>
    httpClient.post(`${families.order}/confirmReceipt`, body, quiet),
  remindShipment: (body: OrderIds): Promise<unknown> => httpClient.post(`${families.order}/remindShipment`, body),
}

/** Shown while the server's own tabs are missing. */
export const DEFAULT_ORDER_TABS = [{ label: '全部', value: '', key: 'all' }]

/** Fit for an element's id. */
export function orderTabKey(status: string): string {
  // Letters, digits, "_" and "-" stay, and each other character becomes "-": "a b/c_d" gives
  // "status-a-b-c_d". The prefix keeps a status called "all" apart from the tab for all orders.
  return status ? `status-${status.replace(/[^\w-]/g, '-')}` : 'all'
}
