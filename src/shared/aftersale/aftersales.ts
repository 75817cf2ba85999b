import type { PageQuery, ServerPage } from '@/base/lists/paging'
import { httpClient, quiet } from '@/base/request/request'
import { families } from '@/config/families'
import type { BuyerOrder, OrderItem } from '@/shared/order/orders'

export type AftersaleType = 'REFUND_ONLY' | 'RETURN_REFUND'
/** 1 by courier, 2 the buyer brings the goods back */
export type ReturnMethod = 1 | 2
export type AftersaleAction = 'cancel' | 'contact' | 'return' | 'home' | 'escalate'

export interface AftersaleReason {
  /** sent */
  val: string
  /** shown */
  label: string
}
export interface AftersaleItemQuantity {
  orderItemId: string
  quantity: number
}
export interface AftersaleApplyRequest {
  subOrderId: string
  items: AftersaleItemQuantity[]
  aftersaleType: AftersaleType
  /** a reason's `val` */
  reason: string
  reasonDesc: string
  /** object keys */
  evidenceUrls: string[]
}
export interface AftersaleApplyResult {
  aftersaleId?: string
  aftersaleNo?: string
}
export interface ReturnShipmentRequest {
  aftersaleId: string
  returnMethod: ReturnMethod
  logisticsCompanyId?: string
  trackingNo?: string
  remark: string
  /** addresses */
  evidenceUrls: string[]
}
export interface AftersaleItem {
  id: string
  orderItemId: string
  skuId?: string
  spuName?: string
  skuSpec?: string
  skuImage?: string
  unitPrice?: number
  quantity?: number
}
export interface ReturnInfo {
  returnAddress?: string
  returnContactName?: string
  returnContactPhone?: string
  returnMethod?: number
  carrierName?: string
  trackingNo?: string
  shippedTime?: string
}
/** One row of the list of cases. */
export interface AftersaleListItem {
  id: string
  aftersaleNo?: string
  aftersaleTypeText?: string
  statusText?: string
  items?: AftersaleItem[]
  refundAmount?: number
  actualRefundAmount?: number | null
  createdTime?: string
}
/** Milliseconds or a date-time text. */
export type Deadline = number | string | null

export interface Aftersale extends AftersaleListItem {
  refundNo?: string
  orderId?: string
  subOrderId?: string
  orderNo?: string
  /** 2 return with refund, else refund only */
  aftersaleType?: number
  status?: number
  /** 3: the refund failed */
  refundStatus?: number
  reason?: string
  reasonDesc?: string
  completedTime?: string
  closedTime?: string
  payTypeText?: string
  /** addresses */
  evidenceImages?: string[]
  negotiations?: { content?: string; createdTime?: string }[]
  supplierRejectReason?: string
  lastRefundError?: string
  reviewDeadline?: Deadline
  returnDeadline?: Deadline
  arbitrationDeadline?: Deadline
  refundDeadline?: Deadline
  receiveDeadline?: Deadline
  inspectionDeadline?: Deadline
  appealDeadline?: Deadline
  returnInfo?: ReturnInfo | null
}

/** All quiet: an answer that was lost is no failure yet, and whoever sends tells of one in its own words. */
export const aftersaleApi = {
  getAftersaleReasons: (aftersaleType: AftersaleType): Promise<AftersaleReason[]> =>
    httpClient.get(`${families.aftersales}/reasons`, { aftersaleType }, quiet),
  calculateAftersaleRefundAmount: (body: {
    subOrderId: string
    items: AftersaleItemQuantity[]
  }): Promise<{ refundAmount: number }> => httpClient.post(`${families.aftersales}/calculateRefundAmount`, body, quiet),
  applyRefund: (body: AftersaleApplyRequest): Promise<AftersaleApplyResult> =>
    httpClient.post(`${families.aftersales}/applyRefund`, body, quiet),
  getAftersalePage: ({ pageNum, pageSize }: PageQuery): Promise<ServerPage<AftersaleListItem>> =>
    httpClient.post(`${families.aftersales}/page`, { pageNum, pageSize, count: true }, quiet),
  getAftersaleDetail: (aftersaleId: string): Promise<Aftersale> =>
    httpClient.get(`${families.aftersales}/getDetail`, { aftersaleId }, quiet),
  handleAftersale: (body: { aftersaleId: string; action: 'CANCEL' | 'ESCALATE' }): Promise<unknown> =>
    httpClient.post(`${families.aftersales}/handle`, body, quiet),
  submitReturnShipment: (body: ReturnShipmentRequest): Promise<unknown> =>
    httpClient.post(`${families.aftersales}/return-shipment`, body, quiet),
}

/** Titles of a request that the merchant refused, by status. */
export const AFTERSALE_REJECT_TITLES: Readonly<Record<number, string>> = {
  9: '商家拒绝退款',
  10: '商家拒绝退货',
  11: '商家拒绝确认收货',
}

/** Buttons of a case by status, in display order. A status that is not here offers "contact" and "home". */
export const AFTERSALE_STATUS_ACTIONS: Readonly<Record<number, readonly AftersaleAction[]>> = {
  0: ['cancel', 'contact'],
  1: ['cancel', 'contact', 'return'],
  2: ['cancel', 'contact'],
  3: ['contact', 'home'],
  4: ['home'],
  5: ['home'],
  6: ['cancel', 'contact'],
  7: ['contact'],
  8: ['contact'],
  9: ['cancel', 'contact', 'escalate'],
  10: ['cancel', 'contact', 'escalate'],
  11: ['contact', 'escalate'],
}

/** The newest message that says something. */
export function getLatestNegotiationContent(aftersale: Pick<Aftersale, 'negotiations'>): string {
  const said = (aftersale.negotiations ?? []).filter(({ content }) => content)
  const timeOf = (message: { createdTime?: string }) => message.createdTime ?? ''
  return said.reduce((latest, next) => (timeOf(next) > timeOf(latest) ? next : latest), said[0] ?? {}).content ?? ''
}

/** Of an order item; "" when it has none and can't be chosen. */
export function aftersaleItemId(item: { id?: unknown }): string {
  return String(item.id ?? '')
}

/** A bit set: 1 refund only, 2 return and refund. */
export function supportedAftersaleTypesOf(item: Pick<OrderItem, 'supportedAftersaleTypes'>): number | undefined {
  const types = Number(item.supportedAftersaleTypes ?? NaN)
  return Number.isInteger(types) && types >= 0 && types <= 3 ? types : undefined
}

export function availableAftersaleQuantity(item: Pick<OrderItem, 'availableQuantity'>): number {
  const quantity = Number(item.availableQuantity)
  return Number.isInteger(quantity) && quantity > 0 ? quantity : 0
}

export function hasAftersaleableItems(items: OrderItem[] | null | undefined): boolean {
  return (items ?? []).some((item) => item.canAftersale === 1 && Number(item.availableQuantity) > 0)
}

const snapshotFields = [
  'id',
  'orderId',
  'subOrderId',
  'orderNo',
  'buyerId',
  'buyerType',
  'supplierId',
  'supplierName',
  'supplierLogo',
  'shopId',
  'shopName',
  'shopLogo',
  'orderStatus',
  'orderStatusText',
  'payStatus',
  'actualPayAmount',
  'aftersales',
] as const

/** The order as the application sheet got it: later changes on the page don't reach it. */
export type AftersalesOrderSnapshot = Pick<BuyerOrder, (typeof snapshotFields)[number]> & { items: OrderItem[] }

export function buildAftersalesOrderSnapshot(order: BuyerOrder): AftersalesOrderSnapshot {
  const fields = Object.fromEntries(snapshotFields.map((name) => [name, order[name]])) as Pick<
    BuyerOrder,
    (typeof snapshotFields)[number]
  >
  return { ...fields, items: (order.items ?? []).map((item) => ({ ...item })) }
}
