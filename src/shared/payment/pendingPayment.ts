import { unansweredRecords } from '@/base/request/unanswered'
import { EARLIER_PAYMENTS_KEY, PENDING_PAYMENT_KEY } from '@/base/storageKeys'
import { toTrimmedText } from '@/base/values'
import type { AppCashierProvider } from './appCashier'

/** The payment that another app was opened for. It is on the phone because the phone may end this app meanwhile. */
export interface PendingPayment {
  paymentNo: string
  checkoutId: string
  orderId: string
  subOrderId?: string
  /** of its creation */
  requestId: string
  provider: AppCashierProvider
  /** ms */
  createdAt: number
}

const idOf = ({ paymentNo }: Partial<PendingPayment>) => toTrimmedText(paymentNo)
const newest = unansweredRecords({ key: PENDING_PAYMENT_KEY, idOf, most: 1 })
/** Payments that gave way to a newer one before anybody knew how they end. Only the cashier asks about them. */
const earlier = unansweredRecords({ key: EARLIER_PAYMENTS_KEY, idOf, most: 20 })

export const loadPendingPayment = (): PendingPayment | undefined => newest.all()[0]

/** Also for the one that was the newest before: it stays known until it has ended. */
export function savePendingPayment(payment: PendingPayment): void {
  const before = loadPendingPayment()
  if (before && before.paymentNo !== payment.paymentNo) earlier.keep(before)
  newest.keep(payment)
  earlier.forget(payment.paymentNo)
}

/** Every payment whose money may still be on its way, newest first. */
export function loadUnfinishedPayments(): PendingPayment[] {
  const payments = newest.all()
  return [...payments, ...earlier.all().filter(({ paymentNo }) => paymentNo !== payments[0]?.paymentNo)]
}

/** With a number, only that payment is forgotten. */
export function clearPendingPayment(paymentNo?: string): void {
  forgetEarlierPayment(paymentNo)
  for (const payment of paymentNo ? [{ paymentNo }] : newest.all()) newest.forget(payment.paymentNo)
}

/** Once it has ended, however it did. Without a number all of them. */
export function forgetEarlierPayment(ended?: string): void {
  for (const payment of ended ? [{ paymentNo: ended }] : earlier.all()) earlier.forget(payment.paymentNo)
}
