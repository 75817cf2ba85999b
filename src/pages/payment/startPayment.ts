import { isHandledAuthError } from '@/base/login/authError'
import { UnansweredError } from '@/base/request/request'
import { toTrimmedId } from '@/base/values'
import { now, random } from '@/host/clock'
import { launchAppCashier, type AppCashierProvider } from '@/shared/payment/appCashier'
import { paymentApi, type CreatePaymentResult, type PaymentResult } from '@/shared/payment/payments'
import { clearPendingPayment, loadPendingPayment, savePendingPayment } from '@/shared/payment/pendingPayment'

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

const PROCESSING = 1
const PAID = 2

/**
 * An earlier payment for the same order whose money may be on its way: another one would take it twice. While the server
 * can't be reached it counts as such; one that the server refuses to tell of must not block the order for good.
 */
export async function findPaymentUnderWay(order: PaymentOrder): Promise<PaymentResult | undefined> {
  const pending = loadPendingPayment()
  if (pending?.orderId !== order.orderId) return undefined
  if (pending.subOrderId && order.subOrderId && pending.subOrderId !== order.subOrderId) return undefined
  const { paymentNo } = pending
  try {
    const result = await paymentApi.queryPaymentResult(paymentNo)
    return [PROCESSING, PAID].includes(Number(result.payStatus)) ? { ...result, paymentNo } : undefined
  } catch (failure) {
    if (isHandledAuthError(failure)) throw failure
    return failure instanceof UnansweredError ? { paymentNo } : undefined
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
  const paymentNo = toTrimmedId(payment?.paymentNo)
  if (!paymentNo) throw new Error('创建支付单成功，但未返回支付单号')
  return { ...payment, paymentNo }
}

/**
 * Opens the other app for the payment. The phone may end this app meanwhile, so the payment is stored first; when the
 * other app does not open, an earlier payment may still be under way and is the one to ask about again.
 */
export async function openOutsideCashier(
  { orderId, subOrderId, checkoutId }: PaymentOrder,
  payMethod: PayMethod,
  requestId: string,
  payment: CreatePaymentResult,
): Promise<void> {
  const { paymentNo } = payment
  const provider: AppCashierProvider = payMethod === 2 ? 'ALIPAY_MINI_PROGRAM' : 'WECHAT_MINI_PROGRAM'
  const earlier = loadPendingPayment()
  savePendingPayment({
    ...{ paymentNo, checkoutId, orderId, requestId, provider, createdAt: now() },
    ...(subOrderId && { subOrderId }),
  })
  try {
    await launchAppCashier(provider, payment)
  } catch (failure) {
    clearPendingPayment(paymentNo)
    if (earlier) savePendingPayment(earlier)
    throw failure
  }
}
