import { forgetWithLogin } from '@/base/login/buyerMemory'
import { isSessionValid } from '@/base/login/session'
import { log } from '@/host/log'
import { notifyOrderDataChanged } from '@/shared/order/orderData'
import { followPayment } from './followPayment'
import { toPaymentStatus, type PaymentResult, type PaymentStatus } from './payments'
import { clearPendingPayment, loadPendingPayment } from './pendingPayment'

/** What the server said about the payment when the buyer came back from the other app. */
export interface PaymentResumeResult {
  paymentNo: string
  /** "UNKNOWN": it said nothing, however often it was asked */
  status: PaymentStatus | 'UNKNOWN'
  result?: PaymentResult
}

/** Told of every answer; a result page adds itself while it is open. */
export const paymentResultListeners = new Set<(answer: PaymentResumeResult) => void>()

/** For result pages that load after the answer. */
const answers = new Map<string, PaymentResumeResult>()

export function takePaymentAnswer(paymentNo: string): PaymentResumeResult | undefined {
  const answer = answers.get(paymentNo)
  answers.delete(paymentNo)
  return answer
}

/** After a payment that has ended: orders and the buyer's own page show it. */
export function settlePayment(paymentNo: string): void {
  if (paymentNo) clearPendingPayment(paymentNo)
  notifyOrderDataChanged()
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
  let status: PaymentStatus | undefined
  const isKnown = await followPayment({
    paymentNo,
    isWanted,
    take(result) {
      status = toPaymentStatus(result.payStatus)
      tell({ paymentNo, status, result })
      if (status === 'SUCCESS' || status === 'REFUNDED') settlePayment(paymentNo)
      return true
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
