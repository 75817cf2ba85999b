import { ref } from 'vue'
import { toEventText, toUniqueEventTexts, trackCommerceEvent } from '@/analytics'
import { invalidatePageRefresh } from '@/base/navigation/refreshGate'
import { openPage, replacePage } from '@/base/navigation/router'
import type { OwnPage } from '@/base/navigation/useOwnPage'
import { USER_PAGE } from '@/base/pagePath'
import { UnansweredError } from '@/base/request/request'
import { showError } from '@/base/request/showError'
import { writeStorage } from '@/base/storage'
import { ORDER_LIST_STATUS_KEY } from '@/base/storageKeys'
import { randomDigits } from '@/base/uniqueId'
import { sleep, toText } from '@/base/values'
import { now } from '@/host/clock'
import { log } from '@/host/log'
import { modal, toast } from '@/host/ui'
import { useCartStore } from '@/shared/cart/cartStore'
import { orderConfirmAccessors, type OrderSaga, type SubmitOrderRequest } from '@/shared/order/checkout'
import { notifyOrderDataChanged } from '@/shared/order/orderData'
import { orderApi } from '@/shared/order/orders'
import type { CheckoutPrice } from './useCheckoutPrice'

const SAGA_ATTEMPTS = 30
const SAGA_INTERVAL = 1000
const SUCCESS_SHOWN = 500

/** The server makes the order in steps of its own; the order exists once they are through, unless one has failed. */
async function waitForOrder(orderId: string): Promise<OrderSaga> {
  for (let attempt = 0; attempt < SAGA_ATTEMPTS; attempt++) {
    if (attempt) await sleep(SAGA_INTERVAL)
    const saga = await orderApi.getOrderSaga({ orderId })
    if (saga?.sagaStatus === 'COMPLETED' || saga?.failureMessage) return saga
  }
  throw new UnansweredError('订单仍在处理中，请稍后在订单列表查看')
}

/** Turns the priced checkout into one order, however often it has to be sent. */
export function useOrderSubmission(page: OwnPage, price: CheckoutPrice, checkoutId: () => string) {
  const isSubmitting = ref(false)
  /** the order is made, and the page has nothing left to do */
  const isRedirectingToPayment = ref(false)
  let submitRequestId = ''
  /** of a submission that nobody has heard of since: the server may have made an order of it */
  let unansweredRequestId = ''
  let nextStep: (() => void) | undefined

  function submitRequest(): SubmitOrderRequest {
    const { couponSelectionMode, promotionQuoteToken } = price.preview.value ?? {}
    submitRequestId ||= `submit_order_${now()}_${randomDigits()}`
    return {
      ...price.checkoutRequest({
        ...(couponSelectionMode && { couponSelectionMode }),
        ...(price.selectedCouponId.value && { userCouponId: price.selectedCouponId.value }),
      }),
      promotionQuoteToken,
      requestId: submitRequestId,
      expectedAmount: price.payAmount.value,
    }
  }

  function clickProperties() {
    const items = price.orderGroups.value.flatMap(orderConfirmAccessors.getGroupItems)
    return {
      checkout_id: checkoutId(),
      item_count: items.reduce((sum, item) => sum + orderConfirmAccessors.getCartItemQuantity(item), 0),
      total_amount: price.payAmount.value,
      product_ids: toUniqueEventTexts(items.map((item) => item.spuId)),
      sku_ids: toUniqueEventTexts(items.map((item) => item.skuId)),
    }
  }

  async function submit(): Promise<void> {
    const properties = clickProperties()
    trackCommerceEvent('order_submit_click', properties)

    const fail = (failure: unknown, logged: string, { shown = failure, details = failure } = {}) => {
      const reason = failure instanceof Error ? failure.message : toText(failure, '订单提交失败')
      const { checkout_id, total_amount } = properties
      trackCommerceEvent('order_submit_fail', { checkout_id, total_amount, fail_reason: reason.slice(0, 120) })
      log('error', `[OrderConfirm] ${logged}:`, details)
      if (page.isOnTop()) showError(shown, '提交订单失败')
    }
    const refuse = (message: string, logged: string) => {
      fail(new Error(message), logged)
      if (page.isOnTop()) void price.previewCheckout() // the buyer agrees to the new price, or changes the order
    }

    const request = submitRequest()
    unansweredRequestId = ''
    try {
      const answer = await orderApi.submitOrder(request, { needToast: false })
      if (answer?.failureMessage) return refuse(answer.failureMessage, '订单创建失败')
      if (!answer?.orderId) {
        const shown = new Error('订单创建结果异常，请稍后重试')
        return fail('订单创建结果异常', '订单创建结果异常', { shown, details: answer })
      }
      const saga = await waitForOrder(toText(answer.orderId))
      if (saga.sagaStatus !== 'COMPLETED') return refuse(toText(saga.failureMessage), '提交订单失败')
      const orderId = toText(saga.orderId) || toText(answer.orderId)
      trackCommerceEvent('order_submit_success', { ...properties, order_id: toEventText(orderId) })
      finish(orderId, request, answer.needPayment)
    } catch (failure) {
      if (failure instanceof UnansweredError) {
        unansweredRequestId = request.requestId
        notifyOrderDataChanged() // perhaps: the buyer may look for it in the list
      }
      fail(failure, '提交订单失败')
    }
  }

  /** The same request never makes a second order, but one that was changed after a lost answer might: the buyer decides. */
  async function isOrderWanted(): Promise<boolean> {
    if (!unansweredRequestId || unansweredRequestId === submitRequestId) return true
    const { confirm, cancel } = await modal({
      title: '订单可能已提交',
      content: '上次提交没有收到结果。请先查看订单，以免重复下单。',
      confirmText: '查看订单',
      cancelText: '继续提交',
    })
    if (confirm) await replacePage('/pages/order/list')
    return cancel
  }

  function finish(orderId: string, request: SubmitOrderRequest, needPayment: unknown): void {
    if (request.source === 1) {
      const cart = useCartStore()
      cart.setCartOperationResult(null, cart.removeCartItems(request.cartItemIds))
    }
    notifyOrderDataChanged()
    invalidatePageRefresh(USER_PAGE)
    isRedirectingToPayment.value = true
    toast({ title: '下单成功', icon: 'success' })
    nextStep = () => {
      if (needPayment !== undefined && Number(needPayment) === 0) {
        writeStorage(ORDER_LIST_STATUS_KEY, 'PENDING_SHIPMENT')
        void replacePage('/pages/order/list')
      } else {
        void openPage('/pages/payment/index', { orderId, paymentTarget: 'ORDER', checkoutId: checkoutId() })
      }
    }
    page.later(SUCCESS_SHOWN, takeNextStep)
  }

  /** Once, and from this page only: when another one lies over it, the step waits for the buyer's return. */
  function takeNextStep(): boolean {
    const step = nextStep
    nextStep = undefined
    step?.()
    return step !== undefined
  }

  return {
    isSubmitting,
    isRedirectingToPayment,
    takeNextStep,
    /** What is ordered has changed, so the next submission is another order. */
    forgetRequest: () => void (submitRequestId = ''),
    async submitOrder(): Promise<void> {
      isSubmitting.value = true
      if (await isOrderWanted()) await submit()
      isSubmitting.value = false
    },
  }
}
