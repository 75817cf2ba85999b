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

/** Outlives a storage that is full, blocked or emptied. */
let held: PendingPayment | undefined

const hasNumber = (value: unknown): value is PendingPayment =>
  typeof value === 'object' && value !== null && toTrimmedText((value as Partial<PendingPayment>).paymentNo) !== ''

export function savePendingPayment(payment: PendingPayment): void {
  held = payment
  writeStorage(KEY, payment)
}

export function loadPendingPayment(): PendingPayment | undefined {
  const stored = readStorage(KEY)
  if (hasNumber(stored)) held = stored
  return hasNumber(held) ? held : undefined
}

/** With a number, only that payment is forgotten. */
export function clearPendingPayment(paymentNo?: string): void {
  const pending = loadPendingPayment()
  if (paymentNo && pending && pending.paymentNo !== paymentNo) return
  held = undefined
  removeStorage(KEY)
}
