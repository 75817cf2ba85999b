import { listOf, type PageQuery, type ServerPage } from '@/base/lists/paging'
import { httpClient, quiet, type RequestOptions } from '@/base/request/request'
import { families } from '@/config/families'
import type { BuyerOrder } from '@/shared/order/orders'

/** 1 a person, 2 a company */
export type InvoiceTitleType = 1 | 2
/** 1 ordinary, 2 special */
export type InvoiceType = 1 | 2

export interface InvoiceTitle {
  invoiceId: string
  title: string
  titleType: InvoiceTitleType
  invoiceType?: InvoiceType
  taxNo?: string
  /** the registered ones; the application names them `registeredAddress` and `registeredPhone` */
  address?: string
  phone?: string
  bankName?: string
  bankAccount?: string
}
export interface InvoiceApplication {
  id: string
  subOrderId: string
  shopName?: string
  supplierName?: string
  /** 0 none, 1 applied, 2 under way, 3 issued, 4 closed */
  invoiceStatus?: number
  invoiceStatusText?: string
  productImage?: string
  productName?: string
  productQuantity?: number
  invoiceAmount?: number
  title?: string
  titleType?: InvoiceTitleType
  titleTypeText?: string
  invoiceType?: InvoiceType
  invoiceTypeText?: string
  taxNo?: string
  registeredAddress?: string
  registeredPhone?: string
  bankName?: string
  bankAccount?: string
  invoiceContent?: string
  userEmail?: string
  applyTime?: string
  issuedTime?: string
  closeReason?: string
  remark?: string
  canInvoice?: number
  /** the issued files, in several forms */
  invoiceFile?: unknown
}
export interface InvoiceSetting {
  invoiceAmount?: number
  subOrderNo?: string
  invoiceContents?: { code: string; name: string }[]
  /** 0: this order gets no invoice */
  invoiceEnabled?: number
}
export interface InvoiceApplyRequest {
  subOrderId: string
  titleType: InvoiceTitleType
  invoiceType?: InvoiceType
  invoiceContentCode: string
  invoiceContent: string
  title: string
  taxNo?: string
  registeredAddress?: string
  registeredPhone?: string
  bankName?: string
  bankAccount?: string
  userEmail: string
}
export interface InvoiceDetail {
  application: InvoiceApplication | null
  order: BuyerOrder | null
}

// What the buyer sends is quiet: while nobody knows whether it arrived, the caller looks before it speaks of a failure.

export async function listInvoiceTitles(options?: RequestOptions): Promise<InvoiceTitle[]> {
  return listOf(await httpClient.get<InvoiceTitle[] | null>(`${families.invoiceTitles}/list`, undefined, options))
}

export function getInvoiceTitle(invoiceId: string): Promise<InvoiceTitle> {
  return httpClient.get(`${families.invoiceTitles}/getById`, { invoiceId })
}

export function addInvoiceTitle(body: Omit<InvoiceTitle, 'invoiceId'>): Promise<unknown> {
  return httpClient.post(`${families.invoiceTitles}/add`, body, quiet)
}

export function updateInvoiceTitle(body: InvoiceTitle): Promise<unknown> {
  return httpClient.post(`${families.invoiceTitles}/update`, body, quiet)
}

export function deleteInvoiceTitle(invoiceId: string): Promise<unknown> {
  return httpClient.post(`${families.invoiceTitles}/delete`, { invoiceId }, quiet)
}

/** `keyword` finds shop, product and order number. */
export function findInvoicePage(
  query: PageQuery & { invoiceStatus?: number; keyword?: string },
): Promise<ServerPage<InvoiceApplication>> {
  return httpClient.post(`${families.invoice}/findByPage`, { ...query, keyword: query.keyword || undefined })
}

export function getInvoiceSetting(subOrderId: string): Promise<InvoiceSetting> {
  return httpClient.get(`${families.invoice}/setting`, { subOrderId })
}

export function submitInvoiceApplication(body: InvoiceApplyRequest): Promise<{ id?: string }> {
  return httpClient.post(`${families.invoice}/apply`, body, quiet)
}

export function cancelInvoice(body: { subOrderId: string; cancelReason: string }): Promise<unknown> {
  return httpClient.post(`${families.invoice}/cancel`, body, quiet)
}

/** Without an application's id: the newest one of the order. */
export function getInvoiceDetail(
  subOrderId: string,
  invoiceId?: string,
  options?: RequestOptions,
): Promise<InvoiceDetail> {
  const query = { subOrderId, invoice_id: invoiceId || undefined }
  return httpClient.get(`${families.invoice}/detail`, query, options)
}

export function sendInvoiceEmail(body: { subOrderId: string; email: string }): Promise<unknown> {
  return httpClient.post(`${families.invoice}/sendEmail`, body)
}
