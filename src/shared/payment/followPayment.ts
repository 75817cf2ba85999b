import { sameAccount } from '@/base/lateAnswers'
import { isHandledAuthError } from '@/base/login/authError'
import { after } from '@/host/clock'
import { log } from '@/host/log'
import { paymentApi, type PaymentResult } from './payments'

/** ms: when a buyer is back from the other app, the phone's network is often still waking. */
const ASKED_AFTER = [0, 1000, 3000, 7000]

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
        const result = isOpen() ? await paymentApi.queryPaymentResult(paymentNo) : undefined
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
