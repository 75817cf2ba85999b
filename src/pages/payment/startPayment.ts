import { isHandledAuthError } from '@/base/login/authError'
import type { OwnPage } from '@/base/navigation/useOwnPage'
import { now, random } from '@/host/clock'
import { log } from '@/host/log'
import { modal } from '@/host/ui'
import type { BuyerOrder } from '@/shared/order/orders'
import { getOrderActionGroup, getOrderStatusText, isPastPayment } from '@/shared/order/orderStatus'
import { launchAppCashier, type AppCashierProvider } from '@/shared/payment/appCashier'
import { askForPayment } from '@/shared/payment/followPayment'
import { isOrderMarked } from '@/shared/payment/paymentResume'
import {
  noPaymentResult,
  PAID,
  paymentApi,
  PROCESSING,
  type CreatePaymentResult,
  type PaymentResult,
} from '@/shared/payment/payments'
import {
  clearPendingPayment,
  loadPendingPayment,
  loadUnfinishedPayments,
  savePendingPayment,
  type PendingPayment,
} from '@/shared/payment/pendingPayment'

/** The whole order, or one shop's part of it. */
export type PaymentTarget = 'ORDER' | 'SUB_ORDER'
/** 1 WeChat, 2 Alipay */
export type PayMethod = 1 | 2

export interface PaymentOrder {
  orderId: string
  subOrderId: string
  paymentTarget: PaymentTarget
  checkoutId: string
}

/** At most 32 characters. */
export function createPaymentRequestId(): string {
  return `pay${now().toString(36)}${random().toString(36).slice(2, 12)}`.slice(0, 32)
}

export const ORDER_PAID_TEXT = '订单已支付'

/** An order that was paid or cancelled meanwhile, perhaps elsewhere, has not run out of time. "" while it can be paid. */
export function closedTextOf(order: BuyerOrder | undefined): string {
  if (!isPastPayment(order?.orderStatus)) return ''
  const isCancelled = getOrderActionGroup(order?.orderStatus) === 'CANCELLED_OR_CLOSED'
  return isCancelled ? `订单${getOrderStatusText(order?.orderStatus)}` : ORDER_PAID_TEXT
}

/** Undefined without an answer: an error says nothing about the money, whoever it comes from. */
async function heard<T>(question: Promise<T>): Promise<T | undefined> {
  try {
    return await question
  } catch (failure) {
    if (isHandledAuthError(failure)) throw failure
    log('warn', '[Payment] 支付前查询失败:', failure)
    return undefined
  }
}

async function askAbout({ paymentNo, isPaid }: PendingPayment): Promise<PaymentResult | undefined> {
  if (isPaid) return { ...noPaymentResult, paymentNo, payStatus: PAID }
  const result = await heard(askForPayment(paymentNo))
  if (result?.payStatus === undefined) return undefined
  // the newest one's end is for the page that waits for it
  if (result.payStatus > PAID && paymentNo !== loadPendingPayment()?.paymentNo) clearPendingPayment(paymentNo)
  return { ...result, paymentNo }
}

const isFor =
  ({ orderId, subOrderId }: PaymentOrder) =>
  (payment: PendingPayment): boolean =>
    payment.orderId === orderId && (!payment.subOrderId || !subOrderId || payment.subOrderId === subOrderId)

/**
 * Whether this order may be paid now. Its money may be on its way already, and another payment would take it twice:
 * then that one is the answer. "closed" when it was paid or cancelled elsewhere: this phone knows only its own payments,
 * so the order is read each time. Where nobody can say, the buyer decides; false when he goes neither way.
 */
export async function mayPay(
  order: PaymentOrder,
  page: OwnPage,
  readOrder: () => Promise<BuyerOrder>,
): Promise<boolean | 'closed' | PaymentResult> {
  const known = () => loadUnfinishedPayments().filter(isFor(order))
  for (;;) {
    await Promise.all(known().map((one) => one.isPaid && heard(isOrderMarked(one)))) // else it counts no longer
    const payments = known()
    const [current, answers] = await Promise.all([heard(readOrder()), Promise.all(payments.map(askAbout))])
    const underWay = answers.find((answer) => answer?.payStatus === PROCESSING || answer?.payStatus === PAID)
    if (underWay) return underWay
    if (closedTextOf(current)) return 'closed'
    if (current && answers.every(Boolean)) return true
    if (!page.isOnTop()) return false
    const { confirm, cancel } = await modal({
      title: '支付结果未知',
      content: '暂时查不到这笔订单是否已付款。如果已经付过款，请不要重复支付。',
      confirmText: '重新查询',
      cancelText: '继续支付',
    })
    if (!confirm) return cancel
  }
}

export async function createPayment(
  { orderId, subOrderId, paymentTarget }: PaymentOrder,
  payMethod: PayMethod,
  requestId: string,
): Promise<CreatePaymentResult> {
  const isPart = paymentTarget === 'SUB_ORDER'
  if (isPart && !subOrderId) throw new Error('缺少子订单 ID')
  if (!orderId) throw new Error('缺少订单 ID')
  const request = { payMethod, requestId, terminal: 'app', orderId, ...(isPart && { subOrderId }) } as const
  const payment = await paymentApi.createPayment(request)
  if (!payment.paymentNo) throw new Error('创建支付单成功，但未返回支付单号')
  return payment
}

/** Opens the other app for the payment. The phone may end this app meanwhile, so the payment is stored first. */
export async function openOutsideCashier(
  { orderId, subOrderId, checkoutId }: PaymentOrder,
  payMethod: PayMethod,
  requestId: string,
  payment: CreatePaymentResult,
): Promise<void> {
  const { paymentNo } = payment
  const provider: AppCashierProvider = payMethod === 2 ? 'ALIPAY_MINI_PROGRAM' : 'WECHAT_MINI_PROGRAM'
  const undo = savePendingPayment({
    paymentNo,
    checkoutId,
    orderId,
    requestId,
    provider,
    createdAt: now(),
    ...(subOrderId && { subOrderId }),
  })
  try {
    await launchAppCashier(provider, payment)
  } catch (failure) {
    undo()
    throw failure
  }
}
