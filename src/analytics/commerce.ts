/*
 * Gives pages typed functions for recording the steps from a product to its payment.
 * `CommerceEvents` lists the properties that belong to each event, and `trackCommerceEvent` passes
 * them on to `analytics.track`. The more special functions first clean ids and prices and then go
 * through it as well. Reported payments are remembered by number, both in memory and in storage.
 */
import { timedId } from '@/base/uniqueId'
import { toNumberOrNull, toTrimmedId } from '@/base/values'
import { analytics } from './analytics'
import { load, save } from './quietStorage'

type Checkout = 'checkout_id' | 'item_count' | 'total_amount'
type Payment = 'checkout_id' | 'order_id' | 'payment_method' | 'amount'

/** The road from a product to a paid order: each event with its properties. */
interface CommerceEvents {
  product_click: 'product_id' | 'source_page'
  product_detail_view: 'product_id' | 'sku_id' | 'category_id' | 'price' | 'page_source'
  add_to_cart: 'product_id' | 'sku_id' | 'cart_item_id' | 'quantity' | 'price'
  cart_view: 'item_count' | 'total_amount'
  cart_checkout_click: Checkout
  order_submit_click: Checkout | 'product_ids' | 'sku_ids'
  order_submit_success: Checkout | 'product_ids' | 'sku_ids' | 'order_id'
  order_submit_fail: 'checkout_id' | 'total_amount' | 'fail_reason'
  payment_click: Payment
  payment_success: Payment | 'payment_no'
  payment_fail: Payment | 'payment_no' | 'fail_reason'
  payment_cancel: 'checkout_id' | 'order_id' | 'payment_method'
  payment_timeout: Payment
}
type CommerceValue = string | number | readonly string[] | null | undefined
/**
 * Properties are optional, but one that the event does not list is a type error: `quantity` fits
 * `add_to_cart` and not `cart_view`.
 */
export type CommerceProperties<E extends keyof CommerceEvents> = Partial<Record<CommerceEvents[E], CommerceValue>>

export const toEventText = toTrimmedId

export function toUniqueEventTexts(values: readonly unknown[] | null | undefined): string[] {
  // Trimmed before the `Set` compares them: ' 7', '7', null and 8 become '7' and '8'.
  return [...new Set((values ?? []).map(toEventText))].filter(Boolean)
}

/** Ties the events of one checkout together, from the cart to the payment's result. */
export function createCheckoutId(): string {
  return timedId('checkout')
}

/** Properties without a value are left out. */
export function trackCommerceEvent<E extends keyof CommerceEvents>(name: E, properties: CommerceProperties<E>): void {
  // The loose comparison drops null and undefined but keeps 0, so a total of 0 is still reported.
  const known = Object.entries<CommerceValue>(properties).filter(([, value]) => value != null)
  analytics.track(name, Object.fromEntries(known))
}

export function trackProductDetailView(view: CommerceProperties<'product_detail_view'>): void {
  trackCommerceEvent('product_detail_view', {
    product_id: toEventText(view.product_id),
    sku_id: toEventText(view.sku_id),
    category_id: toEventText(view.category_id),
    price: toNumberOrNull(view.price),
    page_source: view.page_source,
  })
}

export function trackPaymentFail(payment: CommerceProperties<'payment_fail'>): void {
  // `order_id` stands after the spread so that the cleaned id replaces the one passed in.
  trackCommerceEvent('payment_fail', { ...payment, order_id: toEventText(payment.order_id) })
}

const PAID_KEY = 'analytics_payment_success_nos'
const PAID_KEPT = 200
/**
 * Numbers met since this module was loaded; a repeat ends here without a look at the storage.
 */
const reported = new Set<string>()

/** A result page may be opened again, also after a restart: each payment counts once. */
export function trackPaymentSuccessOnce(payment: CommerceProperties<'payment_success'>): void {
  const paymentNo = toEventText(payment.payment_no)
  if (!paymentNo || reported.has(paymentNo)) return
  reported.add(paymentNo) // storage may be blocked
  const stored = load(PAID_KEY)
  // Storage may hold nothing or something else than a list; both count as no earlier payments.
  const earlier = Array.isArray(stored) ? toUniqueEventTexts(stored) : []
  if (earlier.includes(paymentNo)) return
  trackCommerceEvent('payment_success', { ...payment, order_id: toEventText(payment.order_id), payment_no: paymentNo })
  // Cuts from the front, so the newest 200 numbers stay and older ones are no longer recognised
  // after a restart.
  save(PAID_KEY, [...earlier, paymentNo].slice(-PAID_KEPT))
}
