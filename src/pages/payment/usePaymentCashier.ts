/*
 * Runs the page where the buyer picks a way to pay and hands an order to another app. Page load
 * fixes the target and reads the order; each later reading goes through takeOrder, which refreshes
 * order, deadline and isTimeout together and drops a created payment when the amount changed.
 * handlePay asks mayPay first, then creates the payment, opens the other app and moves on to the
 * result page. Payment and requestId belong together: both survive a failed try, so that a second
 * tap continues the same payment, and both are cleared by forgetPayment.
 */
import { computed, ref, shallowRef, watch } from 'vue'
import { createCheckoutId, toEventText, trackCommerceEvent, trackPaymentFail } from '@/analytics'
import { pad2 } from '@/base/format'
import { newestWins, oneAtATime } from '@/base/lateAnswers'
import { goBack, replacePage } from '@/base/navigation/router'
import { useOwnPage } from '@/base/navigation/useOwnPage'
import { readInTime } from '@/base/request/behind'
import { isSilent } from '@/base/request/droppedError'
import { awaited, quiet } from '@/base/request/request'
import { useCountdown } from '@/base/useCountdown'
import { steadyNow } from '@/host/clock'
import { log } from '@/host/log'
import { networkType } from '@/host/network'
import { onPageLoad, onPageShow } from '@/host/pages'
import { toast } from '@/host/ui'
import { orderApi, type BuyerOrder } from '@/shared/order/orders'
import { returnToOrders } from '@/shared/order/showOrders'
import { forgetOrder } from '@/shared/order/submissions'
import { resumePendingPayment } from '@/shared/payment/paymentResume'
import type { CreatePaymentResult, PaymentResult } from '@/shared/payment/payments'
import { isPaidHere } from '@/shared/payment/pendingPayment'
import { tellOutcome } from './paymentOutcome'
import {
  closedTextOf,
  createPayment,
  createPaymentRequestId,
  mayPay,
  openOutsideCashier,
  ORDER_PAID_TEXT,
  type PaymentOrder,
} from './startPayment'

export type PaymentChannel = 'WECHAT' | 'ALIPAY'

const PAYMENT_CHANNELS: readonly { label: string; value: PaymentChannel; icon: string }[] = [
  { label: '微信', value: 'WECHAT', icon: '/static/pages/payment/wechat.svg' },
  { label: '支付宝', value: 'ALIPAY', icon: '/static/pages/payment/alipay.svg' },
]
const PAY_METHOD_CODE = { WECHAT: 1, ALIPAY: 2 } as const

/** Without decimals that say nothing. */
export const formatAmount = (amount: number): string => String(Number(amount.toFixed(2)))

/** What a failed payment tells the buyer. */
function failureText(failure: unknown): string {
  // Object() turns null or undefined into an empty object, so that taking the fields apart cannot
  // throw.
  const { message, errMsg } = Object(failure) as { message?: unknown; errMsg?: unknown }
  // An Error is read by its message first, any other value by its errMsg first. Empty or
  // non-string texts are passed over, so { errMsg: '', message: 'x' } gives 'x'.
  const texts = failure instanceof Error ? [message, errMsg] : [errMsg, message]
  return texts.find((text): text is string => typeof text === 'string' && text !== '') ?? '支付失败'
}

async function isOffline(): Promise<boolean> {
  // A failed query counts as online: not knowing the network must not keep the buyer from paying.
  const network = await networkType().catch(() => undefined)
  return network?.networkType === 'none'
}

export function usePaymentCashier() {
  const page = useOwnPage()
  const order = shallowRef<BuyerOrder>()
  const payment = shallowRef<CreatePaymentResult | PaymentResult>()
  const selectedMethod = ref<PaymentChannel>('ALIPAY')
  const isLoading = ref(false)
  const loadFailure = shallowRef<unknown>()
  const isPaying = ref(false)
  const isTimeout = ref(false)
  /** The page's address names no order: another try would not find one. */
  const isMisled = ref(false)

  // Replaced once, on page load. An empty orderId there ends in isMisled and the order is never
  // read.
  let target: PaymentOrder = { orderId: '', subOrderId: '', paymentTarget: 'ORDER', checkoutId: '' }
  /** only carried along */
  let trace = {}
  // Empty means that the next try makes a new id. Otherwise the id is sent again, so that a
  // repeated try asks for the same payment.
  let requestId = ''

  // The payment's own amount goes before the order's, since that is what would be charged. 0
  // stands for "not known yet", and handlePay refuses it.
  const payAmount = computed(() => payment.value?.payAmount ?? order.value?.actualPayAmount ?? 0)

  /** ms on the steady clock, 0 for none */
  const deadline = ref(0)
  const { days, hours, minutes, seconds, isFinished } = useCountdown(deadline, steadyNow)
  // Days and hours are folded into the minutes: 1 day, 2 hours and 5 minutes show as 1440 + 120 +
  // 5 = 1565 minutes.
  const countdownDisplayText = computed(
    () => `${pad2(days.value * 1440 + hours.value * 60 + minutes.value)}:${pad2(seconds.value)}`,
  )

  onPageLoad((query) => {
    const { orderId = '', subOrderId = '', traceId, sourceType, sourceId } = query
    const paymentTarget = query.paymentTarget === 'SUB_ORDER' ? 'SUB_ORDER' : 'ORDER'
    target = { orderId, subOrderId, paymentTarget, checkoutId: query.checkoutId || createCheckoutId() }
    trace = { traceId, sourceType, sourceId }
    if (!orderId || (paymentTarget === 'SUB_ORDER' && !subOrderId)) {
      isMisled.value = true
      toast({ title: '参数错误' })
      page.later(1500, () => void goBack())
      return
    }
    void loadOrder()
  })

  /** Another amount or another way to pay is another payment. */
  function forgetPayment(): void {
    payment.value = undefined
    requestId = ''
  }

  const readings = newestWins()
  // Several callers may read at the same time. Each gets its own answer back, but only the newest
  // reading may change the page's state, so a slow old answer cannot bring back an old amount or
  // deadline.
  async function takeOrder(options = quiet): Promise<BuyerOrder> {
    const isNewest = readings.start()
    const answer = await orderApi.getBuyerOrderDetail(target, options)
    if (!isNewest()) return answer
    if (answer.actualPayAmount !== order.value?.actualPayAmount) forgetPayment()
    order.value = answer
    if (closedText.value) forgetOrder(target.orderId)
    // Missing or negative seconds count as no time left. With 90 seconds the deadline lies 90000
    // ms ahead and the display starts at 01:30; with 0 there is no deadline and isTimeout is set.
    const left = answer.payRemainingSeconds ?? 0
    deadline.value = left > 0 ? steadyNow() + left * 1000 : 0
    isTimeout.value = left <= 0
    return answer
  }

  async function loadOrder(): Promise<void> {
    if (isLoading.value) return
    isLoading.value = true
    try {
      await readInTime(takeOrder) // this page may follow the order's making at once
    } catch (failure) {
      log('error', '[Payment] 获取订单支付信息失败:', failure)
      loadFailure.value = failure
    } finally {
      isLoading.value = false
    }
  }

  // The order's own status speaks first. An order that still looks unpaid is also closed when
  // isPaidHere knows of its payment, so it cannot be paid again from this page.
  const closedText = computed(
    () => closedTextOf(order.value) || (order.value && isPaidHere(target) ? ORDER_PAID_TEXT : ''),
  )

  const eventProperties = () => ({
    checkout_id: target.checkoutId,
    order_id: toEventText(target.orderId),
    payment_method: PAY_METHOD_CODE[selectedMethod.value],
    amount: payAmount.value,
  })

  /** Whether there is time left, the server knows: the phone may have slept, and the order may be paid by now. */
  const checkTime = oneAtATime(async () => {
    if (isLoading.value || !order.value) return
    // Both are read before the request, because takeOrder rewrites isTimeout and the deadline
    // behind isFinished.
    const wasTimeout = isTimeout.value
    const isCountedDown = isFinished.value
    try {
      await takeOrder()
    } catch (failure) {
      log('warn', '[Payment] 获取订单支付信息失败:', failure)
      // Without an answer the finished countdown decides; if it was still running, the time is
      // taken to go on.
      if (isCountedDown) isTimeout.value = true
    }
    // an order whose time is up is cancelled; one that is cancelled earlier has not run out of time
    const hasOtherEnd = isCountedDown ? closedText.value === ORDER_PAID_TEXT : closedText.value !== ''
    // The event and the toast come just when the page turns from running to timed out, not on each
    // later return to it.
    if (wasTimeout || !isTimeout.value || hasOtherEnd || !page.isOnTop()) return
    trackCommerceEvent('payment_timeout', eventProperties())
    toast({ title: '支付超时，请重新下单' })
  })
  watch(isFinished, (finished) => finished && !isTimeout.value && void checkTime())
  onPageShow(() => void checkTime())

  function handleMethodChange(value: PaymentChannel): void {
    // Locked while paying: a change would call forgetPayment and take the request id from under
    // the running pay().
    if (isPaying.value || value === selectedMethod.value) return
    selectedMethod.value = value
    forgetPayment()
  }

  async function handlePay(): Promise<void> {
    if (isLoading.value || isPaying.value || isTimeout.value || closedText.value) return
    if (payAmount.value <= 0) return toast({ title: '支付金额异常，请稍后重试' })
    isPaying.value = true
    if (await isOffline()) toast({ title: '网络不可用，请检查网络连接' })
    else await pay()
    isPaying.value = false
  }

  async function pay(): Promise<void> {
    trackCommerceEvent('payment_click', eventProperties())
    // Kept before mayPay, which reads the order again and may change payAmount. It is compared
    // below, before the other app opens.
    const shownAmount = payAmount.value
    const method = PAY_METHOD_CODE[selectedMethod.value]
    try {
      const answer = await mayPay(target, page, () => takeOrder(awaited))
      // An object is a payment that is under way or paid already. It takes the place of a new one,
      // and the result page opens for it.
      if (typeof answer === 'object') {
        payment.value = answer
        await openPaymentResult('pending')
        return void resumePendingPayment() // no other app was opened, so no return from it will ask
      }
      // Covers false and 'closed'. isTimeout is checked again because the reading inside mayPay
      // may just have set it.
      if (answer !== true || isTimeout.value) return // the page says why
      const request = (requestId ||= createPaymentRequestId())
      const created = await createPayment(target, method, request)
      const isForAmount = request === requestId // else the order has changed meanwhile
      if (isForAmount) payment.value = created
      // The buyer has left: no other app may open now. The button leads to this same payment again.
      if (!page.isInSight()) return
      // If the buyer tapped at 20 and the created payment says 25, nothing opens. The page now
      // shows 25, and the next tap starts from that amount with the same request id.
      if (!isForAmount || payAmount.value !== shownAmount) return toast({ title: '支付金额已变动，请确认后再支付' })
      await openOutsideCashier(target, method, request, created)
      await openPaymentResult('pending')
    } catch (failure) {
      log('error', '[Payment] 支付失败:', failure)
      // The order is read again before the failure is reported; if it turns out closed, the page
      // stays and shows closedText.
      if (isSilent(failure) || (await isClosedNow())) return
      const reason = failureText(failure)
      const { amount, ...cancelled } = eventProperties()
      // The wording alone separates a cancelled payment from a failed one. That matters for the
      // events; both go on to the result page as 'failed'.
      if (/取消|cancel/i.test(reason)) trackCommerceEvent('payment_cancel', cancelled)
      else {
        const details = { payment_no: payment.value?.paymentNo, fail_reason: reason.slice(0, 120) }
        trackPaymentFail({ ...cancelled, amount, ...details })
      }
      await openPaymentResult('failed', reason)
    }
  }

  /** The server takes no money for an order that was paid in another window: that is no failed payment. */
  async function isClosedNow(): Promise<boolean> {
    // When this reading fails too, closedText still answers from the last order known.
    await takeOrder(awaited).catch((failure: unknown) => log('error', '[Payment] 获取订单支付信息失败:', failure))
    return closedText.value !== ''
  }

  async function openPaymentResult(status: 'pending' | 'failed', reason?: string): Promise<void> {
    if (!page.isOnTop()) return
    const paymentNo = payment.value?.paymentNo
    // Must come before replacePage, since the result page takes the outcome while it loads. A
    // failure before any payment was created is kept under an empty payment number, and the result
    // page looks it up the same way.
    tellOutcome(target, paymentNo, { status, amount: payAmount.value, reason })
    await replacePage('/pages/payment/result', {
      ...target,
      ...trace,
      paymentNo,
      orderNo: payment.value?.orderNo || order.value?.orderNo,
      payMethod: payment.value?.payMethod ?? PAY_METHOD_CODE[selectedMethod.value],
    })
  }

  return {
    paymentMethods: PAYMENT_CHANNELS,
    selectedMethod,
    payAmount,
    isMisled,
    /** the order could not be loaded */
    isFailed: computed(() => !isLoading.value && !order.value && !isMisled.value),
    loadFailure,
    countdownDisplayText,
    isLoading,
    isPaying,
    isTimeout,
    closedText,
    openOrders: () => returnToOrders(''),
    formatAmount,
    loadOrder,
    handleMethodChange,
    handlePay,
  }
}
