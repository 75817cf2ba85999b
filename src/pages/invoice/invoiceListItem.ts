/*
 * Maps one application to the ready texts of a list row, with a fallback for what the record
 * leaves empty.
 */
import { formatInvoiceAmount, getInvoiceTypeText, INVOICE_STATUS_TEXT, textOrDash } from '@/shared/invoice/invoiceRules'
import type { InvoiceApplication } from '@/shared/invoice/invoices'
import { normalizeReviewImage } from '@/shared/review/reviewRules'

/** An application as the invoice centre shows it. */
export interface InvoiceListItemView {
  /**
   * Without an id and a sub-order the position is used, such as "0" for the first row, so such a
   * key follows the place and not the application.
   */
  key: string
  raw: InvoiceApplication
  shopName: string
  /**
   * The server's own text comes before the one looked up by status.
   */
  statusText: string
  productImage: string
  productName: string
  /**
   * A negative quantity is shown as 0.
   */
  productCountText: string
  amountText: string
  title: string
  invoiceTypeText: string
  /**
   * The time of issue, or of the application while there is none.
   */
  invoiceTime: string
}

export function toInvoiceListItem(raw: InvoiceApplication, index: number): InvoiceListItemView {
  return {
    key: raw.id || raw.subOrderId || String(index),
    raw,
    shopName: textOrDash(raw.shopName, textOrDash(raw.supplierName)),
    statusText: textOrDash(raw.invoiceStatusText, INVOICE_STATUS_TEXT[raw.invoiceStatus] ?? ''),
    productImage: normalizeReviewImage(raw.productImage),
    productName: textOrDash(raw.productName),
    productCountText: `共${Math.max(0, raw.productQuantity)}件商品`,
    amountText: formatInvoiceAmount(raw.invoiceAmount),
    title: textOrDash(raw.title),
    invoiceTypeText: textOrDash(raw.invoiceTypeText, getInvoiceTypeText(raw.invoiceType)),
    invoiceTime: textOrDash(raw.issuedTime, textOrDash(raw.applyTime)),
  }
}
