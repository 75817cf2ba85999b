/*
 * Turns the facts of an order into its row of buttons. The status picks a group with its own keys;
 * review goes before them and the invoice keys after. Conditions that fail leave false in the
 * list, and the last step drops those and looks up text and type for the rest. Nothing is sent or
 * changed here.
 */
import { hasAftersaleableItems } from '@/shared/aftersale/aftersales'
import { canApplyInvoice, getInvoiceApplyText, isInvoiceViewable } from '@/shared/invoice/invoiceRules'
import type { BuyerOrder, OrderItem } from '@/shared/order/orders'
import { getOrderActionGroup, normalizeOrderStatus } from '@/shared/order/orderStatus'
import { isPaidHere } from '@/shared/payment/pendingPayment'
import { getItemReviewEntry, HIDDEN_REVIEW_ENTRY, type ReviewEntryState } from '@/shared/review/reviewRules'

/**
 * The texts of review and applyInvoice depend on the order, so buildOrderActions supplies them;
 * the keys of this table are also the set of possible actions.
 */
const looks = {
  review: ['', 'default'],
  cancel: ['取消订单', 'default'],
  pay: ['立即支付', 'primary'],
  refund: ['申请退款', 'default'],
  remind: ['催发货', 'primary'],
  afterSale: ['售后', 'default'],
  logistics: ['查看物流', 'default'],
  confirm: ['确认收货', 'primary'],
  repurchase: ['再来一单', 'primary'],
  viewInvoice: ['查看发票', 'default'],
  applyInvoice: ['', 'primary'],
} as const

export type OrderActionKey = keyof typeof looks

/** One button of an order. */
export interface OrderAction {
  key: OrderActionKey
  text: string
  type: 'default' | 'primary'
  disabled?: boolean
}

/**
 * Delivery covers more than this one state: only 'SHIPPED' may be confirmed as received.
 */
export const isShippedOrder = (order: BuyerOrder): boolean => normalizeOrderStatus(order.orderStatus) === 'SHIPPED'

/** What an order offers to review: its one item, or a choice when there are several. */
export function getOrderReviewEntry(items: readonly OrderItem[]): ReviewEntryState {
  const entries = items.map((item) => getItemReviewEntry(item.canReview, item.reviewStatus))
  // An order without items falls back to the hidden entry, so the single-item return below also
  // covers the empty list.
  const [first = HIDDEN_REVIEW_ENTRY, ...others] = entries
  if (!others.length) return first
  // Example: kinds 'additional' and 'completed' give 'selection', since one item is still open.
  // With none open, the first entry stands for the order only if each is 'completed'.
  const isOpen = entries.some(({ kind }) => kind === 'submit' || kind === 'additional')
  if (isOpen) return { visible: true, text: '评价', disabled: false, kind: 'selection' }
  return entries.every(({ kind }) => kind === 'completed') ? first : HIDDEN_REVIEW_ENTRY
}

/** The buttons of an order, in display order. */
export function buildOrderActions(
  order: BuyerOrder,
  /** A closed invoice can be asked for again from the list only. */
  { hasTimeToPay = true, offersReapply = true } = {},
): OrderAction[] {
  const review = getOrderReviewEntry(order.items)
  const hasAftersale = hasAftersaleableItems(order.items)

  const group = getOrderActionGroup(order.orderStatus)
  // The status can still say unpaid after the buyer has paid on this device. Then neither cancel
  // nor pay is offered, and the group yields no buttons.
  const isDue = group === 'PENDING_PAY' && !isPaidHere(order)
  // The sequence inside each list is the display order. The record type makes a new group fail to
  // compile until it has a list here.
  const byGroup: Record<ReturnType<typeof getOrderActionGroup>, (OrderActionKey | false)[]> = {
    PENDING_PAY: [isDue && 'cancel', isDue && hasTimeToPay && 'pay'],
    PRE_SHIPMENT: [hasAftersale && 'refund', 'remind'],
    IN_DELIVERY: [hasAftersale && 'afterSale', 'logistics', isShippedOrder(order) && 'confirm'],
    COMPLETED: [hasAftersale && 'afterSale', 'repurchase'],
    CANCELLED_OR_CLOSED: ['repurchase'],
    '': [],
  }
  const texts: Partial<Record<OrderActionKey, string>> = {
    review: review.kind === 'completed' ? '查看评价' : review.text,
    applyInvoice: getInvoiceApplyText(order.invoiceStatus),
  }
  // Invoice status 4 is the closed one: with offersReapply false it loses its button even if the
  // order allows applying. Other statuses are untouched by that option.
  const canApply = canApplyInvoice(order.canInvoice) && (offersReapply || order.invoiceStatus !== 4)
  const keys = [
    review.visible && 'review',
    ...byGroup[group],
    isInvoiceViewable(order.invoiceStatus) && 'viewInvoice',
    canApply && 'applyInvoice',
  ] as const
  // An empty array makes flatMap drop a false key. A text made for this order goes before the one
  // in the table.
  return keys.flatMap((key) => (key ? { key, text: texts[key] ?? looks[key][0], type: looks[key][1] } : []))
}
