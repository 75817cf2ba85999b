import type { PageQuery, ServerPage } from '@/base/lists/paging'
import { httpClient, quiet, type RequestOptions } from '@/base/request/request'
import { families } from '@/config/families'
import type {
  CheckoutPreview,
  CheckoutPreviewRequest,
  OrderSaga,
  SubmitOrderRequest,
  SubmitOrderResult,
} from './checkout'

export interface OrderItem {
  /** sent back as `orderItemId` */
  id: string
  subOrderId?: string
  skuId: string
  spuId?: string
  spuName?: string
  skuSpec?: string
  skuImage?: string
  unitPrice?: number
  quantity?: number
  shopName?: string
  packageId?: string
  packageNo?: string
  canAftersale?: number
  availableQuantity?: number
  /** a bit set: 1 refund only, 2 return and refund */
  supportedAftersaleTypes?: number
  canReview?: number
  /** 0 none, 1 reviewed, 2 reviewed again */
  reviewStatus?: number
}
export interface OrderPackage {
  id: string
  packageNo?: string
  packageStatusText?: string
  warehouseName?: string
  tempLayerText?: string
  deliveryMethodText?: string
  logisticsCompany?: string
  logisticsNo?: string
  shipTime?: string
  createdTime?: string
  /** what it holds, in one of three ways */
  items?: OrderItem[]
  itemIds?: string[]
  skuIds?: string[]
}
/** One shop's part of an order. `orderId` and `subOrderId` together address it. */
export interface BuyerOrder {
  id: string
  orderId: string
  subOrderId: string
  orderNo?: string
  subOrderNo?: string
  buyerId?: string
  buyerType?: number
  supplierId?: string
  supplierName?: string
  supplierLogo?: string
  shopId?: string
  shopName?: string
  shopLogo?: string
  orderStatus?: number | string
  orderStatusText?: string
  payStatus?: number
  /** while unpaid */
  payRemainingSeconds?: number | null
  totalAmount?: number
  freightAmount?: number
  couponAmount?: number
  activityAmount?: number
  actualPayAmount?: number
  paymentMethodText?: string
  payTypeText?: string
  deliveryMethodText?: string
  createdTime?: string
  updatedTime?: string
  payTime?: string
  paidTime?: string
  shipTime?: string
  cancelTime?: string
  receiverName?: string
  receiverPhone?: string
  receiverProvince?: string
  receiverCity?: string
  receiverDistrict?: string
  receiverAddress?: string
  invoiceStatus?: number
  canInvoice?: number
  items?: OrderItem[]
  packages?: OrderPackage[]
  aftersales?: { id: string; aftersaleNo?: string; aftersaleTypeText?: string; statusText?: string }[]
}
export interface OrderStatusTab {
  orderStatus: number | string
  orderStatusText: string
}
export interface OrderIds {
  orderId: string
  subOrderId?: string
}

export const orderApi = {
  checkoutPreview: (request: CheckoutPreviewRequest, options?: RequestOptions): Promise<CheckoutPreview> =>
    httpClient.post(`${families.order}/checkout/preview`, request, options),
  submitOrder: (request: SubmitOrderRequest, options?: RequestOptions): Promise<SubmitOrderResult | null> =>
    httpClient.post(`${families.order}/submitOrder`, request, options),
  getOrderSaga: (query: { orderId: string }): Promise<OrderSaga | null> =>
    httpClient.get(`${families.order}/getOrderSaga`, query, quiet),
  getBuyerOrderDetail: ({ orderId, subOrderId = '' }: OrderIds, options?: RequestOptions): Promise<BuyerOrder> =>
    httpClient.get(`${families.order}/orderDetail`, { orderId, subOrderId }, options),
  getList: (query: PageQuery & { orderStatus?: number | string }): Promise<ServerPage<BuyerOrder>> =>
    httpClient.post(`${families.order}/pageOrders`, query),
  getStatusList: (): Promise<OrderStatusTab[]> => httpClient.get(`${families.order}/orderStatusList`, undefined, quiet),
  cancelOrder: (body: OrderIds & { buyerId?: string; reason: string }): Promise<unknown> =>
    httpClient.post(`${families.order}/cancelOrder`, body),
  confirmReceipt: (body: OrderIds): Promise<unknown> => httpClient.post(`${families.order}/confirmReceipt`, body),
  /** true when the merchant was reminded */
  remindShipment: (body: OrderIds): Promise<unknown> => httpClient.post(`${families.order}/remindShipment`, body),
}

/** Shown while the server's own tabs are missing. */
export const DEFAULT_ORDER_TABS = [{ label: '全部', value: '', key: 'all' }]

/** Fit for an element's id. */
export function orderTabKey(status: string): string {
  return status ? `status-${status.replace(/[^\w-]/g, '-')}` : 'all'
}
