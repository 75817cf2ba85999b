import { unansweredRecords } from '@/base/request/unanswered'
import { PENDING_PAYMENT_KEY } from '@/base/storageKeys'
import { toTrimmedText } from '@/base/values'
import type { AppCashierProvider } from './appCashier'

/** A payment that another app was opened for. It is on the phone because the phone may end this app meanwhile. */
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
  /** A newer one has ended since: only the cashier still asks about this one. */
  isLeftBehind?: boolean
  /** Its money has come. It is kept until the order reads as paid too, since others would take the money again. */
  isPaid?: boolean
}

const payments = unansweredRecords<PendingPayment>({
  key: PENDING_PAYMENT_KEY,
  idOf: ({ paymentNo }) => toTrimmedText(paymentNo),
  most: 20,
})

/** Every payment whose money may still be on its way, newest first. */
export const loadUnfinishedPayments = payments.all

/** The one to ask about when the buyer comes back from the other app. */
export function loadPendingPayment(): PendingPayment | undefined {
  const newest = payments.all().find(({ isPaid }) => !isPaid)
  return newest?.isLeftBehind ? undefined : newest
}

/** Before the other app is opened. The answer undoes it, for when that app does not open. */
export function savePendingPayment(payment: PendingPayment): () => void {
  const known = payments.all().find(({ paymentNo }) => paymentNo === payment.paymentNo)
  payments.keep(payment)
  return () => (known ? payments.keep(known) : payments.forget(payment.paymentNo))
}

/** No older one takes its place. */
function end(change: () => void): void {
  const pending = loadPendingPayment()
  change()
  const next = loadPendingPayment()
  if (next && next.paymentNo !== pending?.paymentNo) payments.change(next.paymentNo, { isLeftBehind: true })
}

/** Once nothing more is to come of it. */
export function clearPendingPayment(paymentNo = loadPendingPayment()?.paymentNo): void {
  if (paymentNo) end(() => payments.forget(paymentNo))
}

/** The buyer has paid this order or its part, and the platform may still call it unpaid. */
export const isPaidHere = ({ orderId, subOrderId }: Pick<PendingPayment, 'orderId' | 'subOrderId'>): boolean =>
  payments
    .all()
    .some((one) => one.isPaid && one.orderId === orderId && (!one.subOrderId || one.subOrderId === subOrderId))

/** Once its money has come. Answers the payment, unless this phone doesn't know it. */
export function keepAsPaid(paymentNo: string): PendingPayment | undefined {
  const payment = payments.all().find((one) => one.paymentNo === paymentNo)
  if (payment && !payment.isPaid) end(() => payments.change(paymentNo, { isPaid: true }))
  return payment
}
