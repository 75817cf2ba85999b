import { ref } from 'vue'
import { toEventText, toUniqueEventTexts, trackCommerceEvent } from '@/analytics'
import { sameAccount } from '@/base/lateAnswers'
import { openPage } from '@/base/navigation/router'
import type { OwnPage } from '@/base/navigation/useOwnPage'
import { ageEveryPage } from '@/base/request/behind'
import { DroppedError, isSilent } from '@/base/request/droppedError'
import { saysNotThere } from '@/base/request/notThere'
import { UnansweredError } from '@/base/request/request'
import { errorMessageOf, showError } from '@/base/request/showError'
import { randomDigits } from '@/base/uniqueId'
import { sleep, toText } from '@/base/values'
import { now, steadyNow } from '@/host/clock'
import { log } from '@/host/log'
import { toast } from '@/host/ui'
import { useCartStore } from '@/shared/cart/cartStore'
import { reloadCart } from '@/shared/cart/reloadCart'
import { orderConfirmAccessors, type OrderSaga, type SubmitOrderRequest } from '@/shared/order/checkout'
import { notifyOrderDataChanged } from '@/shared/order/orderData'
import { orderApi } from '@/shared/order/orders'
import { showOrders } from '@/shared/order/showOrders'
import {
  askAboutEarlierOrder,
  forgetSubmission,
  forgetSubmissionOnceSeen,
  offerOrders,
  rememberSubmission,
} from '@/shared/order/submissions'
import type { CheckoutPrice } from './useCheckoutPrice'

const SAGA_ATTEMPTS = 30
const SAGA_INTERVAL = 1000
/** ms for all attempts: each may take its time */
const SAGA_PATIENCE = SAGA_ATTEMPTS * SAGA_INTERVAL
const SUCCESS_SHOWN = 500
const STILL_MAKING = '订单仍在处理中，请稍后在订单列表查看'

/** The server makes the order in steps of its own; the order exists once they are through, unless one has failed. */
async function waitForOrder(orderId: string, isSameAccount: () => boolean): Promise<OrderSaga> {
  const start = steadyNow()
  for (let attempt = 0; attempt < SAGA_ATTEMPTS && steadyNow() - start < SAGA_PATIENCE; attempt++) {
    if (attempt) await sleep(SAGA_INTERVAL)
    if (!isSameAccount()) throw new DroppedError()
    const saga = await orderApi.getOrderSaga({ orderId }).catch((failure: unknown) => {
      if (!saysNotThere(failure)) throw failure
      return undefined // not yet: the server has just said that it makes it
    })
    if (!saga) continue
    if (saga.sagaStatus === 'COMPLETED' || saga.failureMessage) return saga
  }
  throw new UnansweredError(STILL_MAKING)
}

/** The server's no, with its reason. Without one, a fault of its own may have come after the order was made. */
const isRefusal = (failure: unknown): boolean =>
  isSilent(failure) || (!(failure instanceof UnansweredError) && errorMessageOf(failure, '请求失败') !== '请求失败')

/** Turns the priced checkout into one order, however often it has to be sent. */
export function useOrderSubmission(page: OwnPage, price: CheckoutPrice, checkoutId: () => string) {
  const isSubmitting = ref(false)
  /** the order is made, and the page has nothing left to do */
  const isRedirectingToPayment = ref(false)
  /** the page that comes after the order did not open: the next tap tries again */
  const isHeldUp = ref(false)
  const submitRequestId = ref('')
  let nextStep: (() => Promise<void>) | undefined

  const requestId = () => (submitRequestId.value ||= `submit_order_${now()}_${randomDigits()}`)

  function submitRequest(): SubmitOrderRequest {
    const { couponSelectionMode, promotionQuoteToken } = price.preview.value ?? {}
    return {
      ...price.checkoutRequest({
        ...(couponSelectionMode && { couponSelectionMode }),
        ...(price.selectedCouponId.value && { userCouponId: price.selectedCouponId.value }),
      }),
      promotionQuoteToken: promotionQuoteToken || undefined,
      requestId: requestId(),
      expectedAmount: price.payAmount.value,
    }
  }

  const items = () => price.orderGroups.value.flatMap(orderConfirmAccessors.getGroupItems)
  const goods = () => items().flatMap(({ id, skuId }) => [id, skuId].filter(Boolean))

  function clickProperties() {
    const ordered = items()
    return {
      checkout_id: checkoutId(),
      item_count: ordered.reduce((sum, item) => sum + orderConfirmAccessors.getCartItemQuantity(item), 0),
      total_amount: price.payAmount.value,
      product_ids: toUniqueEventTexts(ordered.map((item) => item.spuId)),
      sku_ids: toUniqueEventTexts(ordered.map((item) => item.skuId)),
    }
  }

  async function submit(): Promise<void> {
    const properties = clickProperties()
    trackCommerceEvent('order_submit_click', properties)

    const report = (failure: unknown, logged: string, details = failure) => {
      const reason = failure instanceof Error ? failure.message : toText(failure, '订单提交失败')
      const { checkout_id, total_amount } = properties
      trackCommerceEvent('order_submit_fail', { checkout_id, total_amount, fail_reason: reason.slice(0, 120) })
      log('error', `[OrderConfirm] ${logged}:`, details)
    }
    const tellRefusal = (refusal: unknown) => {
      if (!page.isOnTop()) return
      showError(refusal, '提交订单失败')
      void price.previewCheckout() // the buyer agrees to the new price, or changes the order
    }
    const refuse = (message: string, logged: string) => {
      const refusal = new Error(message)
      report(refusal, logged)
      tellRefusal(refusal)
    }

    const request = submitRequest()
    const isSameAccount = sameAccount()
    const submission = rememberSubmission({ id: request.requestId, goods: goods() })
    /** the server has begun to make the order */
    let isAccepted = false
    try {
      const answer = await orderApi.submitOrder(request)
      if (answer.failureMessage) submission.refused()
      if (!isSameAccount()) return
      if (answer.failureMessage) return refuse(answer.failureMessage, '订单创建失败')
      if (!answer.orderId) {
        report('订单创建结果异常', '订单创建结果异常', answer)
        return tellUnknown('订单创建结果异常，请稍后重试')
      }
      isAccepted = true
      submission.hasOrder(answer.orderId)
      const saga = await waitForOrder(answer.orderId, isSameAccount)
      const isMade = saga.sagaStatus === 'COMPLETED'
      const orderId = saga.orderId || answer.orderId
      if (isMade) submission.hasOrder(orderId, true)
      else forgetSubmission(request.requestId) // the one order of this request, however often it was sent
      if (!isSameAccount()) return
      if (!isMade) return refuse(saga.failureMessage, '提交订单失败')
      trackCommerceEvent('order_submit_success', { ...properties, order_id: toEventText(orderId) })
      finish(orderId, request, answer.needPayment)
    } catch (failure) {
      if (!isAccepted && isRefusal(failure)) submission.refused()
      if (!isSameAccount()) return
      report(failure, '提交订单失败')
      if (isSilent(failure)) return
      if (isAccepted) tellUnknown(STILL_MAKING)
      else if (failure instanceof UnansweredError) tellUnknown()
      else tellRefusal(failure)
    }
  }

  /** There may be an order: the lists of orders and of the cart show what the server made of it. */
  function tellUnknown(content = ''): void {
    notifyOrderDataChanged()
    void reloadCart()
    ageEveryPage()
    if (page.isOnTop()) void offerOrders('留在本页', { content })
  }

  function finish(orderId: string, request: SubmitOrderRequest, needPayment: boolean): void {
    if (request.source === 1) {
      const cart = useCartStore()
      cart.setCartOperationResult(undefined, cart.removeCartItems(request.cartItemIds))
    }
    notifyOrderDataChanged()
    isRedirectingToPayment.value = true
    toast({ title: '下单成功', icon: 'success' })
    nextStep = async () => {
      if (page.isInSight()) forgetSubmissionOnceSeen(request.requestId) // else the buyer may be in another tab
      if (needPayment) {
        await openPage('/pages/payment/index', { orderId, paymentTarget: 'ORDER', checkoutId: checkoutId() })
      } else {
        await showOrders('PENDING_SHIPMENT')
      }
    }
    page.later(SUCCESS_SHOWN, takeNextStep)
  }

  /** Once, and from this page only: when another one lies over it, the step waits for the buyer's return. */
  function takeNextStep(): boolean {
    const step = nextStep
    nextStep = undefined
    isHeldUp.value = false
    void step?.().then(() => {
      if (!page.isOnTop()) return
      nextStep = step
      isHeldUp.value = true
    })
    return step !== undefined
  }

  return {
    isSubmitting,
    isRedirectingToPayment,
    isHeldUp,
    /** "" until the order is sent */
    submitRequestId,
    takeNextStep,
    /** What is ordered has changed, so the next submission is another order. */
    forgetRequest: () => void (submitRequestId.value = ''),
    /** Unless `isAsShown` finds that the buyer has to look at the order again. */
    async submitOrder(isAsShown: () => Promise<boolean>): Promise<void> {
      isSubmitting.value = true
      if (await isAsShown()) {
        const choice = await askAboutEarlierOrder({ id: requestId(), goods: goods() }, '继续提交')
        if (choice === 'none' || choice === 'other') await submit()
      }
      isSubmitting.value = false
    },
  }
}
