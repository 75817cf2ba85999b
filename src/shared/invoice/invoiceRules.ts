import { resolveCatalogImageUrl } from '@/base/media/cdn'
import type { InvoiceType } from './invoices'

/** Where the server sent no text of its own. */
export const INVOICE_STATUS_TEXT: Readonly<Record<number, string>> = {
  0: '未开票',
  1: '开票申请中',
  2: '开票中',
  3: '已开票',
  4: '已关闭',
}

/** The tabs of the invoice centre; the last one shows the saved titles. */
export const INVOICE_CENTER_TABS = [
  { key: 'issued', label: '已开票', status: 3 },
  { key: 'processing', label: '申请中', status: 1 },
  { key: 'closed', label: '已关闭', status: 4 },
  { key: 'titles', label: '发票抬头' },
] as const
export type InvoiceCenterTab = (typeof INVOICE_CENTER_TABS)[number]
export const INVOICE_STATUS_TABS = INVOICE_CENTER_TABS.filter((tab) => 'status' in tab)

export const canApplyInvoice = (canInvoice: number | undefined): boolean => canInvoice === 1

export const isInvoiceViewable = (invoiceStatus: number | undefined): boolean =>
  invoiceStatus === 1 || invoiceStatus === 2 || invoiceStatus === 3

export const getInvoiceApplyText = (invoiceStatus: number | undefined): string =>
  invoiceStatus === 4 ? '重新申请开票' : '申请开票'

export function getInvoiceTypeText(invoiceType: InvoiceType | undefined): string {
  return invoiceType ? { 1: '增值税普通发票', 2: '增值税专用发票' }[invoiceType] : '-'
}

export function textOrDash(text: string | undefined, fallback = '-'): string {
  return text || fallback
}

/** At most two decimals and no closing zeros. */
export function formatInvoiceAmount(amount: number | undefined): string {
  return amount === undefined ? '-' : String(Number(amount.toFixed(2)))
}

export const invoiceFormRules = {
  /** "" when there is a text */
  requiredText: (text: string, message: string): string => (text.trim() ? '' : message),
  invoiceTypes: [1, 2] as InvoiceType[],
}

/** One file of an issued invoice. */
export interface InvoiceFile {
  name: string
  url: string
  type: 'image' | 'document'
}

/** A file's extension, without its dot. */
export const isPicture = (extension: string): boolean => /^(png|jpe?g|gif|webp|bmp)$/i.test(extension)

/** Files also come from addresses like "/download?file=a.png": what ends in any part of the address counts. */
export function invoiceFileType(url: string): InvoiceFile['type'] {
  const endings = url.split(/[?#]/).map((part) => /\.(\w+)$/.exec(part)?.[1] ?? '')
  return endings.some(isPicture) ? 'image' : 'document'
}

export function toInvoiceFile(path: string, index: number, name?: string): InvoiceFile {
  const url = resolveCatalogImageUrl(path)
  return { name: name?.trim() || `电子发票${index + 1}`, url, type: invoiceFileType(url) }
}
