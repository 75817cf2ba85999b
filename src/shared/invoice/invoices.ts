import { readCountedPage, type PageQuery, type PageResult } from '@/base/lists/paging'
import {
  list,
  number,
  numberOr,
  oneOf,
  optional,
  orNull,
  record,
  required,
  text,
  trimmedText,
  type Read,
  type Reader,
} from '@/base/records'
import { awaited, httpClient, quiet, type RequestOptions } from '@/base/request/request'
import { families } from '@/config/families'
import { readOrder } from '@/shared/order/orders'

/** 1 a person, 2 a company */
export type InvoiceTitleType = 1 | 2
/** 1 ordinary, 2 special */
export type InvoiceType = 1 | 2

const readTitle = record({
  invoiceId: text,
  title: trimmedText,
  titleType: oneOf(1, 2),
  invoiceType: oneOf(1, 2),
  taxNo: trimmedText,
  /** the registered ones; the application names them `registeredAddress` and `registeredPhone` */
  address: trimmedText,
  phone: trimmedText,
  bankName: trimmedText,
  bankAccount: trimmedText,
})
export type InvoiceTitle = Read<typeof readTitle>
/** A title as it is saved: without the texts that its kind doesn't have. */
export interface InvoiceTitleRequest {
  titleType: InvoiceTitleType
  invoiceType: InvoiceType
  title: string
  taxNo?: string
  address?: string
  phone?: string
  bankName?: string
  bankAccount?: string
}

const asSent: Reader<unknown> = (value) => value

const readApplication = record({
  id: text,
  subOrderId: text,
  shopName: trimmedText,
  supplierName: trimmedText,
  /** 0 none, 1 applied, 2 under way, 3 issued, 4 closed */
  invoiceStatus: numberOr(0),
  invoiceStatusText: trimmedText,
  productImage: text,
  productName: trimmedText,
  productQuantity: numberOr(0),
  invoiceAmount: number,
  title: trimmedText,
  titleType: oneOf(1, 2),
  titleTypeText: trimmedText,
  invoiceType: oneOf(1, 2),
  invoiceTypeText: trimmedText,
  taxNo: trimmedText,
  registeredAddress: trimmedText,
  registeredPhone: trimmedText,
  bankName: trimmedText,
  bankAccount: trimmedText,
  invoiceContent: trimmedText,
  userEmail: trimmedText,
  applyTime: trimmedText,
  issuedTime: trimmedText,
  closeReason: trimmedText,
  remark: trimmedText,
  /** 1 when another one is allowed: only the number says so, and only where it is absent the order's counts */
  canInvoice: optional((value) => (value === 1 ? 1 : 0)),
  /** the issued files, in several forms */
  invoiceFile: asSent,
})
export type InvoiceApplication = Read<typeof readApplication>

/** What the invoice may state. Without its code or its name it can't be chosen. */
const readContents: Reader<{ code: string; name: string }[]> = (value) =>
  list(record({ code: text, name: trimmedText }))(value).filter(({ code, name }) => code && name)

const readSetting = record({
  invoiceAmount: numberOr(0),
  subOrderNo: trimmedText,
  invoiceContents: readContents,
  /** 0: this order gets no invoice */
  invoiceEnabled: number,
})
export type InvoiceSetting = Read<typeof readSetting>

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

const readDetail = record({ application: orNull(readApplication), order: orNull(readOrder) })
export type InvoiceDetail = Read<typeof readDetail>

// All quiet: the page tells of a load that failed, and of what the buyer sends nobody knows yet whether it arrived.

export async function listInvoiceTitles(): Promise<InvoiceTitle[]> {
  return list(readTitle)(await httpClient.get(`${families.invoiceTitles}/list`, undefined, quiet))
}

export async function getInvoiceTitle(invoiceId: string, options: RequestOptions = quiet): Promise<InvoiceTitle> {
  return required(readTitle)(await httpClient.get(`${families.invoiceTitles}/getById`, { invoiceId }, options))
}

export function addInvoiceTitle(body: InvoiceTitleRequest): Promise<unknown> {
  return httpClient.post(`${families.invoiceTitles}/add`, body, quiet)
}

export function updateInvoiceTitle(body: InvoiceTitleRequest & { invoiceId: string }): Promise<unknown> {
  return httpClient.post(`${families.invoiceTitles}/update`, body, quiet)
}

export function deleteInvoiceTitle(invoiceId: string): Promise<unknown> {
  return httpClient.post(`${families.invoiceTitles}/delete`, { invoiceId }, quiet)
}

/** `keyword` finds shop, product and order number. */
export async function findInvoicePage(
  query: PageQuery & { invoiceStatus?: number; keyword?: string },
): Promise<PageResult<InvoiceApplication>> {
  const body = { ...query, keyword: query.keyword || undefined }
  const answer = await httpClient.query<object | null>(`${families.invoice}/findByPage`, body, quiet)
  return readCountedPage(answer, query, readApplication)
}

export async function getInvoiceSetting(subOrderId: string): Promise<InvoiceSetting> {
  return required(readSetting)(await httpClient.get(`${families.invoice}/setting`, { subOrderId }, quiet))
}

export async function submitInvoiceApplication(body: InvoiceApplyRequest): Promise<{ id: string }> {
  return record({ id: text })(await httpClient.post(`${families.invoice}/apply`, body, quiet))
}

export function cancelInvoice(body: { subOrderId: string; cancelReason: string }): Promise<unknown> {
  return httpClient.post(`${families.invoice}/cancel`, body, quiet)
}

/** Without an application's id: the newest one of the order. */
export async function getInvoiceDetail(subOrderId: string, invoiceId?: string): Promise<InvoiceDetail> {
  const query = { subOrderId, invoice_id: invoiceId || undefined }
  return required(readDetail)(await httpClient.get(`${families.invoice}/detail`, query, quiet))
}

export function sendInvoiceEmail(body: { subOrderId: string; email: string }): Promise<unknown> {
  return httpClient.post(`${families.invoice}/sendEmail`, body, awaited)
}
