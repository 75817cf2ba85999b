import { number, oneOf, record, required, text, trimmedText, type Read } from '@/base/records'
import { awaited, httpClient, quiet } from '@/base/request/request'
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
export const readCreatedPayment = record({
  paymentNo: trimmedText,
  payMethod: oneOf(1, 2),
  orderNo: text,
  payAmount: number,
  forwardAppId: text,
  /** what opens the outside cashier */
  payParams: record({
    url: text,
    path: text,
    forwardAppId: text,
    miniProgramUserName: text,
    /** release, test or preview version */
    miniProgramType: oneOf(0, 1, 2),
  }),
})
export type CreatePaymentResult = Read<typeof readCreatedPayment>

/** What the server may say of a payment. */
export const PROCESSING = 1
export const PAID = 2

const readResult = record({
  paymentNo: trimmedText,
  /** 0 unpaid, 1 under way, 2 paid, 3 failed, 4 refunded; absent when the server can't say */
  payStatus: oneOf(0, 1, 2, 3, 4),
  orderNo: text,
  payAmount: number,
  failReason: trimmedText,
  payMethod: oneOf(1, 2),
})
export type PaymentResult = Read<typeof readResult>
export const noPaymentResult = readResult({})

export type PaymentStatus = 'PENDING' | 'SUCCESS' | 'FAILED' | 'REFUNDED'

/** ms: a buyer who is about to pay waits for it, and can decide himself when it does not come. */
const RESULT_PATIENCE = 10_000

export const paymentApi = {
  createPayment: async (body: CreatePaymentRequest): Promise<CreatePaymentResult> =>
    readCreatedPayment(await httpClient.post(`${families.order}/createPayment`, body, awaited)),
  async queryPaymentResult(paymentNo: string): Promise<PaymentResult> {
    const options = { ...quiet, timeout: RESULT_PATIENCE }
    return required(readResult)(
      await httpClient.get(`${families.order}/cashier/getPaymentResult`, { paymentNo }, options),
    )
  },
}

const finalStatuses: Record<number, PaymentStatus> = { 2: 'SUCCESS', 3: 'FAILED', 4: 'REFUNDED' }

/** Whatever is not final is still under way. */
export function toPaymentStatus(payStatus: number | undefined): PaymentStatus {
  return (payStatus !== undefined && finalStatuses[payStatus]) || 'PENDING'
}
