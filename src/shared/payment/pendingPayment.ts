import { readStorage, removeStorage, writeStorage } from '@/base/storage'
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

const KEY = 'pending_payment'
/** Payments that gave way to a newer one before anybody knew how they end. Only the cashier asks about them. */
const EARLIER_KEY = 'earlier_payments'
const EARLIER_KEPT = 20

/** Outlive a storage that is full, blocked or emptied. */
let held: PendingPayment | undefined
let heldEarlier: PendingPayment[] = []

const hasNumber = (value: unknown): value is PendingPayment =>
  typeof value === 'object' && value !== null && toTrimmedText((value as Partial<PendingPayment>).paymentNo) !== ''

function loadEarlier(): PendingPayment[] {
  const stored = readStorage(EARLIER_KEY)
  return Array.isArray(stored) ? stored.filter(hasNumber) : heldEarlier
}

function keepEarlier(payments: PendingPayment[]): void {
  heldEarlier = payments.slice(0, EARLIER_KEPT)
  if (payments.length) writeStorage(EARLIER_KEY, heldEarlier)
  else removeStorage(EARLIER_KEY)
}

/** Also for the one that was the newest before: it stays known until it has ended. */
export function savePendingPayment(payment: PendingPayment): void {
  keepEarlier(loadUnfinishedPayments().filter(({ paymentNo }) => paymentNo !== payment.paymentNo))
  held = payment
  writeStorage(KEY, payment)
}

export function loadPendingPayment(): PendingPayment | undefined {
  const stored = readStorage(KEY)
  if (hasNumber(stored)) held = stored
  return hasNumber(held) ? held : undefined
}

/** Every payment whose money may still be on its way, newest first. */
export function loadUnfinishedPayments(): PendingPayment[] {
  const newest = loadPendingPayment()
  const earlier = loadEarlier().filter(({ paymentNo }) => paymentNo !== newest?.paymentNo)
  return newest ? [newest, ...earlier] : earlier
}

/** With a number, only that payment is forgotten. */
export function clearPendingPayment(paymentNo?: string): void {
  forgetEarlierPayment(paymentNo)
  const pending = loadPendingPayment()
  if (paymentNo && pending && pending.paymentNo !== paymentNo) return
  held = undefined
  removeStorage(KEY)
}

/** Once it has ended, however it did. Without a number all of them. */
export function forgetEarlierPayment(ended?: string): void {
  const earlier = loadEarlier()
  const left = ended ? earlier.filter(({ paymentNo }) => paymentNo !== ended) : []
  if (left.length < earlier.length) keepEarlier(left)
}
