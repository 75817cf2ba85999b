import { forgetWithLogin } from '@/base/login/buyerMemory'
import { isSessionValid } from '@/base/login/session'
import { renewPageInSight } from '@/base/navigation/renewal'
import { untilShown } from '@/base/request/behind'
import { quiet } from '@/base/request/request'
import { log } from '@/host/log'
import { notifyOrderDataChanged } from '@/shared/order/orderData'
import { orderApi } from '@/shared/order/orders'
import { isPastPayment } from '@/shared/order/orderStatus'
import { followPayment } from './followPayment'
import { noPaymentResult, PROCESSING, toPaymentStatus, type PaymentResult, type PaymentStatus } from './payments'
import { clearPendingPayment, keepAsPaid, loadPendingPayment, type PendingPayment } from './pendingPayment'

/** What the server said about the payment when the buyer came back from the other app. */
export interface PaymentResumeResult {
  paymentNo: string
  /** "UNKNOWN": it said nothing, however often it was asked */
  status: PaymentStatus | 'UNKNOWN'
  result?: PaymentResult
}

/** Told when the server is asked, and of every answer; a result page adds itself while it is open. */
export const paymentResultListeners = new Set<(answer: PaymentResumeResult) => void>()

/** For result pages that load after the answer. */
const answers = new Map<string, PaymentResumeResult>()

export function takePaymentAnswer(paymentNo: string): PaymentResumeResult | undefined {
  const answer = answers.get(paymentNo)
  answers.delete(paymentNo)
  return answer
}

/** Whether the platform has marked the order as paid. Then its payment is no longer remembered. */
export async function isOrderMarked({ paymentNo, orderId, subOrderId }: PendingPayment): Promise<boolean> {
  const { orderStatus } = await orderApi.getBuyerOrderDetail({ orderId, subOrderId }, quiet)
  const isMarked = isPastPayment(orderStatus)
  if (isMarked) clearPendingPayment(paymentNo)
  return isMarked
}

let marking = Promise.resolve()

/** The order of the last payment reads as paid, or nobody waits for that any longer. */
export const orderMarked = (): Promise<void> => marking

/** After a payment that was paid, or paid back. Who hears of it twice settles it once. */
export function settlePayment(paymentNo: string, isPaid: boolean): void {
  const payment = isPaid ? keepAsPaid(paymentNo) : undefined
  if (payment?.isPaid) return
  if (!payment && paymentNo) clearPendingPayment(paymentNo)
  notifyOrderDataChanged()
  if (!payment) return
  let looks = 0
  const look = () => {
    looks++
    return isOrderMarked(payment)
  }
  marking = untilShown(look).then(() => {
    if (looks > 1) renewPageInSight() // it may show the order as unpaid
  })
}

let running: Promise<PaymentStatus | undefined> | undefined
/** Counts the times that the app went to the background. */
let absences = 0

/** Asks how the payment in the other app has ended; whoever asks meanwhile shares the answer. */
export function resumePendingPayment(): Promise<PaymentStatus | undefined> {
  if (running) return running
  const run = askForPending().finally(() => {
    if (running === run) running = undefined
  })
  running = run
  return run
}

async function askForPending(): Promise<PaymentStatus | undefined> {
  const pending = loadPendingPayment()
  // without a login the question would only raise the login prompt, at every return
  if (!pending || !isSessionValid()) return undefined
  const { paymentNo } = pending
  const asked = absences
  const isWanted = () => asked === absences
  log('info', '[Payment] 回跳查询支付结果:', paymentNo)
  // he may have paid, and the server may not know the payment itself yet
  tell({ paymentNo, status: 'PENDING', result: { ...noPaymentResult, payStatus: PROCESSING } })
  let status: PaymentStatus | undefined
  const isKnown = await followPayment({
    paymentNo,
    isWanted,
    take(result) {
      status = toPaymentStatus(result.payStatus)
      tell({ paymentNo, status, result })
      if (status === 'SUCCESS' || status === 'REFUNDED') settlePayment(paymentNo, status === 'SUCCESS')
      return status !== 'PENDING'
    },
  })
  if (!isKnown && isWanted()) {
    log('warn', '[Payment] 回 App 查询待支付单失败:', paymentNo)
    tell({ paymentNo, status: 'UNKNOWN' })
  }
  return status
}

function tell(answer: PaymentResumeResult): void {
  answers.set(answer.paymentNo, answer)
  for (const listener of [...paymentResultListeners]) {
    try {
      listener(answer)
    } catch (failure) {
      log('warn', '[Payment] 更新回跳支付结果失败:', failure)
    }
  }
}

/** The app goes to the background: an answer still on its way belongs to the time before. */
export function invalidatePaymentResume(): void {
  absences++
  answers.clear()
  running = undefined
}

forgetWithLogin(invalidatePaymentResume) // the next buyer neither waits for this answer nor reads it
