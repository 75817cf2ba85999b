import { sameAccount } from '@/base/lateAnswers'
import { isHandledAuthError } from '@/base/login/authError'
import { saysNotThere } from '@/base/request/notThere'
import { onAppShow } from '@/host/appLife'
import { after, now, steadyNow, timeSince } from '@/host/clock'
import { log } from '@/host/log'
import { noPaymentResult, PAID, paymentApi, PROCESSING, type PaymentResult } from './payments'
import { loadUnfinishedPayments } from './pendingPayment'

/**
 * ms: when a buyer is back from the other app, the phone's network is often still waking, and the platform hears of his
 * money some seconds after him.
 */
const ASKED_AFTER = [0, 1000, 3000, 7000]
const KNOWN_AFTER = Math.max(...ASKED_AFTER)

/** ms: a phone tells of one return twice, by the app's state and by the link that has brought it back. */
const SAME_RETURN = 1000

/** A start may be a return too: phones end the apps that nobody looks at. */
let back = { at: steadyNow(), time: now() }
onAppShow(() => {
  if (timeSince(back.time) >= SAME_RETURN) back = { at: steadyNow(), time: now() }
})

/**
 * How a payment stands. Right after the buyer's return "unpaid" only says that nobody knows yet, and so does "not there".
 * Each return may be one from the cashier: who has put off paying finds his way back to it without this app.
 */
export async function askForPayment(paymentNo: string): Promise<PaymentResult> {
  const isEarly = () => steadyNow() - back.at < KNOWN_AFTER
  const result = await paymentApi.queryPaymentResult(paymentNo).catch((failure: unknown): PaymentResult => {
    if (!isEarly() || !saysNotThere(failure)) throw failure
    return { ...noPaymentResult, paymentNo, payStatus: PROCESSING }
  })
  const { payStatus } = result
  if (payStatus === undefined || payStatus > PROCESSING) return result
  const known = loadUnfinishedPayments().find((one) => one.paymentNo === paymentNo)
  if (known?.isPaid) return { ...result, payStatus: PAID } // an older copy of the records has answered
  return known && isEarly() ? { ...result, payStatus: PROCESSING } : result
}

interface Questions {
  paymentNo: string
  /** no more than the first question */
  once?: boolean
  /** False: nobody asks any more, and no answer counts. */
  isWanted: () => boolean
  /** Whether this answer ends the questions. */
  take: (result: PaymentResult) => boolean
}

/**
 * Asks the server how a payment stands. A question that hangs holds up no other. False when the server never said: an
 * error, a refusal and an answer without a status tell nothing about the money.
 */
export function followPayment({ paymentNo, once, isWanted, take }: Questions): Promise<boolean> {
  const isSameAccount = sameAccount()
  const times = once ? [0] : ASKED_AFTER
  return new Promise((resolve) => {
    let left = times.length
    let newestHeard = -1
    let isOver = false
    const isOpen = () => !isOver && isWanted() && isSameAccount()
    const end = () => {
      isOver = true
      resolve(newestHeard >= 0)
    }

    async function ask(index: number): Promise<void> {
      try {
        const result = isOpen() ? await askForPayment(paymentNo) : undefined
        if (result?.payStatus !== undefined && index > newestHeard && isOpen()) {
          newestHeard = index
          if (take(result)) end()
        }
      } catch (failure) {
        log('warn', '[Payment] 查询支付状态失败:', failure)
        if (isHandledAuthError(failure)) end()
      }
      if (--left === 0) end()
    }
    times.forEach((ms, index) => (ms ? after(ms, () => void ask(index)) : void ask(index)))
  })
}
