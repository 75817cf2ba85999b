import { httpClient, quiet } from '@/base/request/request'
import { families } from '@/config/families'

export interface CreatePaymentRequest {
  /** 1 WeChat, 2 Alipay */
  payMethod: 1 | 2
  /** the same id never makes a second payment */
  requestId: string
  terminal: 'app'
  orderId: string
  /** absent: all unpaid parts of the order */
  subOrderId?: string
}
/** What opens the outside cashier. */
export interface PayParams {
  url?: string
  path?: string
  forwardAppId?: string
  miniProgramUserName?: string
  miniProgramType?: number
}
export interface CreatePaymentResult {
  paymentNo: string
  payMethod?: number
  orderNo?: string
  payAmount?: number
  forwardAppId?: string
  payParams?: PayParams | null
}
export interface PaymentResult {
  paymentNo: string
  payStatus?: number
  orderNo?: string
  payAmount?: number
  failReason?: string
  payMethod?: number
}
export type PaymentStatus = 'PENDING' | 'SUCCESS' | 'FAILED' | 'REFUNDED'

/** ms: a buyer who is about to pay waits for it, and can decide himself when it does not come. */
const RESULT_PATIENCE = 10_000

export const paymentApi = {
  createPayment: (body: CreatePaymentRequest): Promise<CreatePaymentResult | null> =>
    httpClient.post(`${families.order}/createPayment`, body),
  queryPaymentResult: (paymentNo: string): Promise<PaymentResult> =>
    httpClient.get(`${families.order}/cashier/getPaymentResult`, { paymentNo }, { ...quiet, timeout: RESULT_PATIENCE }),
}

const finalStatuses: Record<number, PaymentStatus> = { 2: 'SUCCESS', 3: 'FAILED', 4: 'REFUNDED' }

/** Whatever is not final is still under way. */
export function toPaymentStatus(payStatus: unknown): PaymentStatus {
  return finalStatuses[Number(payStatus)] ?? 'PENDING'
}
