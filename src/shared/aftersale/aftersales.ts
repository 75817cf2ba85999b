import { readCountedPage, type PageQuery, type PageResult } from '@/base/lists/paging'
import { list, number, numberOr, record, required, text, trimmedText, type Read, type Reader } from '@/base/records'
import { awaited, httpClient, quiet } from '@/base/request/request'
import { families } from '@/config/families'
import type { BuyerOrder, OrderItem } from '@/shared/order/orders'

export type AftersaleType = 'REFUND_ONLY' | 'RETURN_REFUND'
/** 1 by courier, 2 the buyer brings the goods back */
export type ReturnMethod = 1 | 2
export type AftersaleAction = 'cancel' | 'contact' | 'return' | 'home' | 'escalate'

const readReason = record({
  /** sent */
  val: text,
  /** shown */
  label: text,
})
export type AftersaleReason = Read<typeof readReason>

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
const readApplyResult = record({ aftersaleId: text, aftersaleNo: trimmedText })
export interface AftersaleApplyResult extends Read<typeof readApplyResult> {
  /** The case itself was looked at, so `aftersaleId` opens it. */
  isSeen?: boolean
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

const readItem = record({
  id: text,
  orderItemId: text,
  skuId: text,
  spuName: text,
  skuSpec: text,
  skuImage: text,
  unitPrice: numberOr(0),
  quantity: numberOr(0),
})

const rowFields = {
  id: text,
  aftersaleNo: text,
  aftersaleTypeText: text,
  statusText: text,
  items: list(readItem),
  refundAmount: numberOr(0),
  /** absent until money has come back */
  actualRefundAmount: number,
  createdTime: text,
}
export const readAftersaleListItem = record(rowFields)
/** One row of the list of cases. */
export type AftersaleListItem = Read<typeof readAftersaleListItem>

/** Milliseconds or a date-time text; "" for none. */
export type Deadline = number | string
const deadline: Reader<Deadline> = (value) => number(value) ?? text(value)

export const readAftersale = record({
  ...rowFields,
  refundNo: text,
  orderId: text,
  subOrderId: text,
  orderNo: text,
  /** 2 return with refund, else refund only */
  aftersaleType: number,
  status: number,
  /** 3: the refund failed */
  refundStatus: number,
  reason: text,
  reasonDesc: text,
  completedTime: text,
  closedTime: text,
  payTypeText: text,
  /** addresses */
  evidenceImages: list(text),
  negotiations: list(record({ content: text, createdTime: text })),
  supplierRejectReason: text,
  lastRefundError: text,
  reviewDeadline: deadline,
  returnDeadline: deadline,
  arbitrationDeadline: deadline,
  refundDeadline: deadline,
  receiveDeadline: deadline,
  inspectionDeadline: deadline,
  appealDeadline: deadline,
  /** all of it empty until a return is involved */
  returnInfo: record({
    returnAddress: text,
    returnContactName: text,
    returnContactPhone: text,
    returnMethod: number,
    carrierName: text,
    trackingNo: text,
    /** once the buyer has sent the goods */
    shippedTime: text,
  }),
})
export type Aftersale = Read<typeof readAftersale>

/** All quiet: an answer that was lost is no failure yet, and whoever sends tells of one in its own words. */
export const aftersaleApi = {
  async getAftersaleReasons(aftersaleType: AftersaleType): Promise<AftersaleReason[]> {
    const answer = await httpClient.get(`${families.aftersales}/reasons`, { aftersaleType }, quiet)
    return list(readReason)(answer).filter(({ val, label }) => val && label)
  },
  async calculateAftersaleRefundAmount(body: {
    subOrderId: string
    items: AftersaleItemQuantity[]
  }): Promise<{ refundAmount?: number }> {
    return record({ refundAmount: number })(
      await httpClient.query(`${families.aftersales}/calculateRefundAmount`, body, awaited),
    )
  },
  applyRefund: async (body: AftersaleApplyRequest): Promise<AftersaleApplyResult> =>
    readApplyResult(await httpClient.post(`${families.aftersales}/applyRefund`, body, quiet)),
  async getAftersalePage({ pageNum, pageSize }: PageQuery): Promise<PageResult<AftersaleListItem>> {
    const request = { pageNum, pageSize, count: true }
    const answer = await httpClient.query<object | null>(`${families.aftersales}/page`, request, quiet)
    return readCountedPage(answer, request, readAftersaleListItem)
  },
  async getAftersaleDetail(aftersaleId: string): Promise<Aftersale> {
    const answer = await httpClient.get(`${families.aftersales}/getDetail`, { aftersaleId }, quiet)
    const found = required(readAftersale)(answer)
    if (!found.id) throw new TypeError('the answer holds no case')
    return found
  },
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
export function getLatestNegotiationContent({ negotiations }: Pick<Aftersale, 'negotiations'>): string {
  const said = negotiations.filter(({ content }) => content)
  return said.reduce((latest, next) => (next.createdTime > latest.createdTime ? next : latest), said[0] ?? silence)
    .content
}
const silence = { content: '', createdTime: '' }

/** Of an order item; "" when it has none and can't be chosen. */
export const aftersaleItemId = ({ id }: Pick<OrderItem, 'id'>): string => id

/** A bit set: 1 refund only, 2 return and refund. */
export function supportedAftersaleTypesOf(item: Pick<OrderItem, 'supportedAftersaleTypes'>): number | undefined {
  return [0, 1, 2, 3].find((types) => types === item.supportedAftersaleTypes)
}

export function availableAftersaleQuantity(item: Pick<OrderItem, 'availableQuantity'>): number {
  const { availableQuantity = 0 } = item
  return Number.isInteger(availableQuantity) ? Math.max(0, availableQuantity) : 0
}

export function hasAftersaleableItems(items: OrderItem[]): boolean {
  return items.some(({ canAftersale, availableQuantity = 0 }) => canAftersale === 1 && availableQuantity > 0)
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
] as const

/** The order as the application sheet got it: later changes on the page don't reach it. */
export type AftersalesOrderSnapshot = Pick<BuyerOrder, (typeof snapshotFields)[number]> & { items: OrderItem[] }

export function buildAftersalesOrderSnapshot(order: BuyerOrder): AftersalesOrderSnapshot {
  const fields = Object.fromEntries(snapshotFields.map((name) => [name, order[name]])) as Pick<
    BuyerOrder,
    (typeof snapshotFields)[number]
  >
  return { ...fields, items: order.items.map((item) => ({ ...item })) }
}
