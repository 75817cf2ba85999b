import { forgetWithBuyer } from '@/base/login/buyerMemory'
import type { PaymentOrder } from './startPayment'

/** The cashier's last word on a payment. */
export interface PaymentOutcome {
  status: 'pending' | 'failed'
  amount: number
  reason?: string
}

const outcomes = new Map<string, PaymentOutcome>()
forgetWithBuyer(() => outcomes.clear())

const keyOf = ({ orderId, subOrderId }: PaymentOrder, paymentNo = '') => [orderId, subOrderId, paymentNo].join(' ')

/**
 * For the result page that opens next. Its address only names the payment: anybody can write one, and it must not tell
 * the buyer that he has paid, or how much.
 */
export function tellOutcome(order: PaymentOrder, paymentNo: string | undefined, outcome: PaymentOutcome): void {
  outcomes.set(keyOf(order, paymentNo), outcome)
}

/** Once: the page that opens again later asks the server. */
export function takeOutcome(order: PaymentOrder, paymentNo: string): PaymentOutcome | undefined {
  const outcome = outcomes.get(keyOf(order, paymentNo))
  outcomes.delete(keyOf(order, paymentNo))
  return outcome
}
