import { invalidatePageRefresh } from '@/base/navigation/refreshGate'

let generation = 0

/** Told of every change; whoever adds one removes it when it goes away. */
export const orderDataListeners = new Set<() => void>()

/** A list loaded under another generation shows orders as they were. */
export const getOrderDataGeneration = (): number => generation

/** After everything that changes an order as the buyer sees it: payments, after-sales, invoices and reviews too. */
export function notifyOrderDataChanged(): void {
  generation++
  orderDataListeners.forEach((listener) => listener())
  invalidatePageRefresh('/pages/order/list')
  invalidatePageRefresh('/pages/assistant/index') // what was paid or refunded waits there to be noted
}
