/*
 * Shows how one payment stands and lets the buyer ask again, pay again or leave. Answers come from
 * the cashier's stored outcome, from the resume listeners after a return from the other app, or
 * from polling; the server's ones all go through applyPaymentResult, which updates the state and
 * reports the end. While the stored pending payment is this page's own, the page waits for the
 * resume instead of polling. Paying again turns the same page over to the new payment by changing
 * paymentNo, so late answers are checked against that number.
 */
import { computed, ref } from 'vue'
import { createCheckoutId, toEventText, trackPaymentFail, trackPaymentSuccessOnce } from '@/analytics'
import { replacePage } from '@/base/navigation/router'
import { switchTabPage } from '@/base/navigation/tabPages'
import { useOwnPage } from '@/base/navigation/useOwnPage'
import { HOME_PAGE } from '@/base/pagePath'
import { oneOf } from '@/base/records'
import { isSilent } from '@/base/request/droppedError'
import { awaited, quiet } from '@/base/request/request'
import { showErrorToast } from '@/base/request/showError'
import { log } from '@/host/log'
import { onPageHide, onPageLoad, onPageShow, onPageUnload } from '@/host/pages'
import { orderApi, type BuyerOrder } from '@/shared/order/orders'
import { returnToOrders } from '@/shared/order/showOrders'
import { forgetOrder } from '@/shared/order/submissions'
import { followPayment } from '@/shared/payment/followPayment'
import {
  orderMarked,
  paymentResultListeners,
  resumePendingPayment,
  settlePayment,
  takePaymentAnswer,
  type PaymentResumeResult,
} from '@/shared/payment/paymentResume'
import { PROCESSING, toPaymentStatus, type PaymentResult, type PaymentStatus } from '@/shared/payment/payments'
import { loadPendingPayment } from '@/shared/payment/pendingPayment'
import { takeOutcome } from './paymentOutcome'
import { decodePaymentReason, DEFAULT_PAYMENT_FAIL_TEXT } from './paymentReason'
import {
  closedTextOf,
  createPayment,
  createPaymentRequestId,
  mayPay,
  openOutsideCashier,
  type PaymentOrder,
  type PayMethod,
} from './startPayment'

type PayStatus = NonNullable<PaymentResult['payStatus']>
const FAILED = 3
/**
 * The position is the status number: FAILED, 3, picks 'failed'. Reordering the names would show
 * the wrong view, while `satisfies` checks that no status goes without one.
 */
const VIEWS = ['waiting', 'pending', 'success', 'failed', 'refunded'] as const satisfies Record<PayStatus, string>

/** How a payment has ended, or how far it is, and the ways on from there. */
export function usePaymentResult() {
  const page = useOwnPage()
  /** The server's last answer; "unknown" when it was asked and did not say. None while the buyer is in the other app. */
  const payStatus = ref<PayStatus | 'unknown'>()
  const amount = ref(0)
  const reason = ref('')
  // No answer yet looks the same as PROCESSING, so the buyer sees a payment under way while he is
  // in the other app.
  const view = computed(() => {
    const answer = payStatus.value ?? PROCESSING
    return answer === 'unknown' ? answer : VIEWS[answer]
  })
  const isPolling = ref(false)
  const isRepaying = ref(false)
  const isOpeningOrders = ref(false)

  let order: PaymentOrder = { orderId: '', subOrderId: '', paymentTarget: 'ORDER', checkoutId: '' }
  let trace = {}
  let orderNo = ''
  let paymentNo = ''
  let payMethod: PayMethod | undefined
  let repayRequestId = ''
  /** what the order cost when it was read before a payment */
  let orderAmount: number | undefined
  /** another app was opened for this payment: the return to this one brings the answer */
  let isAppCashierFlow = false
  // Stays true once set. The pending record may be gone by the next show, and this flag then still
  // keeps onPageShow from starting its own polling beside the resume.
  let isWaitingForResume = false
  let wasHidden = false
  let isOpen = true
  let isFailureReported = false

  const eventProperties = () => ({
    checkout_id: order.checkoutId,
    order_id: toEventText(order.orderId),
    payment_no: paymentNo,
    payment_method: payMethod ?? 0,
    amount: amount.value,
  })

  // The stored pending payment may be a newer one for something else; it counts here only if the
  // numbers match.
  const ownPending = () => {
    const pending = loadPendingPayment()
    return pending && pending.paymentNo === paymentNo ? pending : undefined
  }

  // Fields that the answer leaves out keep their known values, except status and reason, which are
  // replaced each time.
  function applyPaymentResult(result: PaymentResult): PaymentStatus {
    orderNo = result.orderNo || orderNo
    amount.value = result.payAmount ?? amount.value
    payMethod = result.payMethod ?? payMethod
    payStatus.value = result.payStatus
    reason.value = decodePaymentReason(result.failReason)
    const outcome = toPaymentStatus(result.payStatus)
    // Success and refund are settled here, a failure is not. The second argument tells the two
    // apart.
    if (outcome === 'SUCCESS' || outcome === 'REFUNDED') settlePayment(paymentNo, outcome === 'SUCCESS')
    if (outcome === 'SUCCESS') {
      forgetOrder(order.orderId)
      trackPaymentSuccessOnce({ ...eventProperties(), payment_no: paymentNo || result.paymentNo })
    }
    if (outcome === 'FAILED') {
      reason.value ||= DEFAULT_PAYMENT_FAIL_TEXT
      // The same failure can arrive by polling and by the resume, so the flag lets it be reported
      // once.
      if (!isFailureReported) trackPaymentFail({ ...eventProperties(), fail_reason: reason.value.slice(0, 120) })
      isFailureReported = true
    }
    return outcome
  }

  // 'unknown' is no number and so never an end: polling and later answers stay possible.
  const hasEnded = () => typeof payStatus.value === 'number' && payStatus.value > PROCESSING

  /** Whatever was known before may have changed since: the buyer was in the other app. */
  function showUnknown(): void {
    if (!hasEnded()) payStatus.value = 'unknown'
  }

  // Takes an answer only for the payment shown. Success and refund are final here, while a failure
  // may still be overruled by another end, though not by an answer that is merely PENDING.
  const onResume = ({ result, ...answer }: PaymentResumeResult) => {
    const isSettled = view.value === 'success' || view.value === 'refunded' // "重新查询" was faster
    const isOlder = answer.status === 'PENDING' && hasEnded()
    if (!paymentNo || answer.paymentNo !== paymentNo || isSettled || isOlder) return
    if (result) applyPaymentResult(result)
    else showUnknown()
  }

  onPageLoad((query) => {
    const { orderId = '', subOrderId = '', traceId, sourceType, sourceId } = query
    orderNo = query.orderNo ?? ''
    paymentNo = query.paymentNo ?? ''
    payMethod = oneOf(1, 2)(query.payMethod)
    trace = { traceId, sourceType, sourceId }
    // Needs paymentNo from above, as ownPending compares against it.
    const pending = ownPending()
    isAppCashierFlow = pending !== undefined
    order = {
      orderId,
      subOrderId,
      paymentTarget: query.paymentTarget === 'SUB_ORDER' ? 'SUB_ORDER' : 'ORDER',
      checkoutId: query.checkoutId || pending?.checkoutId || createCheckoutId(),
    }
    const outcome = takeOutcome(order, paymentNo)
    if (!outcome && !paymentNo) return backToCashier() // only there it can be seen how far this order is
    const hasFailed = outcome?.status === 'failed'
    // FAILED counts as an end, so the polling that onPageShow starts returns at once and the
    // cashier's reason stays on the page.
    if (hasFailed) payStatus.value = FAILED
    amount.value = outcome?.amount ?? 0
    reason.value = decodePaymentReason(outcome?.reason, hasFailed ? DEFAULT_PAYMENT_FAIL_TEXT : '')

    paymentResultListeners.add(onResume)
    // An answer may be there before the page loads. It goes through onResume too, under the same
    // checks as a later one.
    const answer = takePaymentAnswer(paymentNo)
    if (answer) onResume(answer)
  })

  // With its own pending payment the page waits, and asks for the resume only after it has been
  // hidden: on the first show the buyer has not come back from anywhere yet. Without one, and with
  // no resume awaited, it polls.
  onPageShow(() => {
    if (ownPending()) {
      isAppCashierFlow = true
      isWaitingForResume = true
      if (wasHidden) void resumePendingPayment()
    } else if (!isWaitingForResume) {
      void pollPaymentResult(true)
    }
    wasHidden = false
  })
  onPageHide(() => (wasHidden = true))
  // The listener set outlives the page, so onResume has to be taken out; isOpen makes a polling
  // still under way unwanted.
  onPageUnload(() => {
    isOpen = false
    paymentResultListeners.delete(onResume)
  })

  /** Asks until the payment has ended; `full` gives it some time for that. */
  async function pollPaymentResult(full: boolean): Promise<void> {
    if (!paymentNo || isPolling.value || hasEnded()) return
    isPolling.value = true
    const asked = paymentNo
    // paymentNo can change while the question runs, because repay may switch to another payment.
    // The old one's answer is then no longer wanted.
    const isWanted = () => isOpen && asked === paymentNo
    const take = (result: PaymentResult) => applyPaymentResult(result) !== 'PENDING'
    const isKnown = await followPayment({ paymentNo, once: !full, isWanted, take })
    if (!isKnown && isWanted()) showUnknown()
    isPolling.value = false
  }

  async function retryPayment(): Promise<void> {
    if (isRepaying.value) return
    const pending = ownPending()
    // If neither address nor answers named the method, the stored provider gives it: 2 for Alipay,
    // 1 otherwise.
    const method = payMethod ?? (pending && (pending.provider === 'ALIPAY_MINI_PROGRAM' ? 2 : 1))
    const isKnown = order.orderId && method && (order.paymentTarget === 'ORDER' || order.subOrderId)
    // Paying again from here needs a payment that went through the other app and a known method
    // and order. Otherwise the buyer chooses anew at the cashier.
    if (!isAppCashierFlow || !method || !isKnown) return backToCashier()
    isRepaying.value = true
    try {
      await repay(method)
    } catch (failure) {
      log('error', '[Payment] 重新发起支付失败:', failure)
      const isClosed = !isSilent(failure) && (await isOrderClosed())
      if (isClosed) backToCashier()
      else if (page.isOnTop()) showErrorToast(failure, '无法调起支付，请稍后重试')
    }
    isRepaying.value = false
  }

  /** Paid in another window, say: the cashier tells the buyer. */
  const isOrderClosed = () =>
    orderApi.getBuyerOrderDetail(order, quiet).then(
      (now) => closedTextOf(now) !== '',
      () => false,
    )

  /** Another amount is another payment. */
  async function readOrder(): Promise<BuyerOrder> {
    const current = await orderApi.getBuyerOrderDetail(order, awaited)
    // On the first reading orderAmount is undefined and there is no id to lose. Later, a try at 20
    // followed by a reading of 25 clears the id, so the new amount gets its own payment.
    if (current.actualPayAmount !== orderAmount) repayRequestId = ''
    orderAmount = current.actualPayAmount
    return current
  }

  async function repay(method: PayMethod): Promise<void> {
    // what was unpaid when the buyer came back may have been paid since
    const answer = await mayPay(order, page, readOrder)
    if (typeof answer === 'object') {
      // The number must change first: applyPaymentResult settles and reports under paymentNo.
      paymentNo = answer.paymentNo
      return void applyPaymentResult(answer)
    }
    if (answer === 'closed') return backToCashier() // there the buyer sees how it stands
    if (!answer) return
    repayRequestId ||= createPaymentRequestId() // kept until the payment is handed over: a second try is no second payment
    const payment = await createPayment(order, method, repayRequestId)
    if (!page.isInSight()) return
    // A payment without an amount counts as unchanged.
    if ((payment.payAmount ?? amount.value) !== amount.value) return backToCashier() // there the buyer sees the amount
    await openOutsideCashier(order, method, repayRequestId, payment)
    // From here on the page belongs to the new payment. If opening the other app throws, none of
    // this runs: the old result stays and the kept id serves the next try.
    repayRequestId = ''
    paymentNo = payment.paymentNo
    payMethod = payment.payMethod ?? method
    orderNo = payment.orderNo || orderNo
    // Clears the old end, or hasEnded would make onResume drop a PENDING answer for the new
    // payment.
    payStatus.value = undefined
    reason.value = ''
    isWaitingForResume = true
  }

  /** Right after a payment his orders would still ask for it. */
  async function openOrders(): Promise<void> {
    if (isOpeningOrders.value) return
    isOpeningOrders.value = true
    await orderMarked()
    if (page.isOnTop()) await returnToOrders('')
    isOpeningOrders.value = false
  }

  function backToCashier(): void {
    if (page.isOnTop()) void replacePage('/pages/payment/index', { ...order, ...trace, orderNo })
  }

  return {
    view,
    /** how it ends is still to come */
    isOpen: computed(() => view.value === 'pending' || view.value === 'unknown'),
    amount,
    reason,
    isProcessing: computed(() => payStatus.value === PROCESSING),
    canRepay: computed(() => view.value === 'waiting' || view.value === 'failed'),
    isPolling,
    isRepaying,
    retryPayment,
    // Asks once, without the longer wait that onPageShow allows.
    queryAgain: () => void pollPaymentResult(false),
    isOpeningOrders,
    openOrders,
    goHome: () => void switchTabPage(HOME_PAGE),
  }
}
