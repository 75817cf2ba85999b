import { ref, shallowRef, watch } from 'vue'
import { createCheckoutId } from '@/analytics'
import { isHandledAuthError } from '@/base/login/authError'
import { invalidatePageRefresh } from '@/base/navigation/refreshGate'
import { openPage } from '@/base/navigation/router'
import { useOwnPage } from '@/base/navigation/useOwnPage'
import { USER_PAGE } from '@/base/pagePath'
import { RefusedError, UnansweredError, UnknownEndError } from '@/base/request/request'
import { errorMessageOf, showFailure } from '@/base/request/showError'
import { useSlowSign } from '@/base/useSlowSign'
import { log } from '@/host/log'
import { modal, toast, type ModalOptions } from '@/host/ui'
import { navigateToAftersaleAfterApply } from '@/shared/aftersale/aftersaleNavigation'
import {
  buildAftersalesOrderSnapshot,
  type AftersaleApplyResult,
  type AftersalesOrderSnapshot,
  type AftersaleType,
} from '@/shared/aftersale/aftersales'
import { getOrderDataGeneration, notifyOrderDataChanged } from '@/shared/order/orderData'
import { orderApi, type BuyerOrder, type OrderIds } from '@/shared/order/orders'
import { getOrderActionGroup, type OrderActionGroup } from '@/shared/order/orderStatus'
import { useRemindShipment } from '@/shared/order/useRemindShipment'
import { useRepurchaseCheckout } from '@/shared/order/useRepurchaseCheckout'
import { getOrderReviewEntry, isShippedOrder, type OrderAction, type OrderActionKey } from './orderActions'

interface OrderPage {
  logTag: 'OrderList' | 'OrderDetail'
  /** Shows and answers the order as the server has it now; without one it shows all of them anew. */
  reload: (order?: OrderIds, after?: 'cancel') => Promise<BuyerOrder | undefined | void>
  /** what the page shows before the server's next answer */
  onConfirmed?: (order: BuyerOrder) => void
}

type Question = Pick<ModalOptions, 'content' | 'cancelText' | 'confirmText'>

/** What the buttons of an order do, on every page that shows them. */
export function useOrderActions({ logTag, reload, onConfirmed }: OrderPage) {
  const page = useOwnPage()
  const signWhenSlow = useSlowSign()
  const say = (title: string) => toast({ title })
  const report = (title: string) => toast({ title, icon: 'success' })
  const ask = async (question: Question) =>
    (await modal({ title: '提示', ...question }).catch(() => undefined))?.confirm

  /** Parts of orders that a change is under way for: a second tap must not send another. */
  const changing = new Set<string>()

  async function change(subOrderId: string, question: Question, send: () => Promise<void>): Promise<void> {
    if (changing.has(subOrderId)) return
    changing.add(subOrderId)
    try {
      if (await ask(question)) await send()
    } finally {
      changing.delete(subOrderId)
    }
  }

  function tellOthers() {
    notifyOrderDataChanged()
    invalidatePageRefresh(USER_PAGE)
  }

  /**
   * The server may have done it although no answer came, or have done something else before: the order tells. Until then
   * a lost answer is no failure to speak of.
   */
  async function lookAfterFailure(failure: unknown, ids: OrderIds, wanted: OrderActionGroup, done: string) {
    if (isHandledAuthError(failure)) return
    const isLost = failure instanceof UnansweredError
    const tellReason = () => say(errorMessageOf(failure, '请求失败'))
    if (!isLost) tellReason()
    tellOthers()
    const now = await reload(ids)
    if (!isLost) return
    if (!now) showFailure(new UnknownEndError(), '')
    else if (getOrderActionGroup(now.orderStatus) === wanted) report(done)
    else tellReason()
  }

  async function cancel({ orderId, subOrderId, buyerId }: BuyerOrder): Promise<void> {
    if (!orderId || !subOrderId) return say('主订单 ID 或子订单 ID 缺失，无法取消')
    const question = { content: '确定要取消该订单吗？', cancelText: '再想想', confirmText: '确定取消' }
    await change(subOrderId, question, async () => {
      const endSign = signWhenSlow()
      try {
        await orderApi.cancelOrder({ orderId, subOrderId, buyerId: buyerId || undefined, reason: '用户主动取消' })
      } catch (failure) {
        log('error', `[${logTag}] 取消订单失败:`, failure)
        return lookAfterFailure(failure, { orderId, subOrderId }, 'CANCELLED_OR_CLOSED', '订单已取消')
      } finally {
        endSign()
      }
      report('订单已取消')
      tellOthers()
      await reload({ orderId, subOrderId }, 'cancel')
    })
  }

  async function confirmReceipt(order: BuyerOrder): Promise<void> {
    const { orderId, subOrderId } = order
    if (!isShippedOrder(order)) return say('订单尚未全部发货，暂时无法确认收货')
    if (!orderId || !subOrderId) return say('订单信息缺失，无法确认收货')
    await change(subOrderId, { content: '确认已收到商品吗？' }, async () => {
      const endSign = signWhenSlow()
      try {
        await orderApi.confirmReceipt({ orderId, subOrderId })
      } catch (failure) {
        log('error', `[${logTag}] 确认收货失败:`, failure)
        return lookAfterFailure(failure, { orderId, subOrderId }, 'COMPLETED', '已确认收货')
      } finally {
        endSign()
      }
      onConfirmed?.(order)
      report('已确认收货')
      tellOthers()
      await reload({ orderId, subOrderId })
    })
  }

  async function pay(order: BuyerOrder): Promise<void> {
    const { orderId, subOrderId } = order
    if (getOrderActionGroup(order.orderStatus) !== 'PENDING_PAY') {
      say('当前订单不可支付')
      return void (await reload({ orderId, subOrderId }))
    }
    if (!subOrderId) return say('子订单信息缺失，暂时无法支付')
    const query = { orderId, subOrderId, paymentTarget: 'SUB_ORDER', checkoutId: createCheckoutId() }
    await openPage('/pages/payment/index', query)
  }

  const { remindShipment } = useRemindShipment()

  async function remind({ orderId, subOrderId }: BuyerOrder): Promise<void> {
    if (!orderId) return say('主订单 ID 缺失，无法催发货')
    try {
      if (await remindShipment({ orderId, ...(subOrderId && { subOrderId }) })) report('已催发货')
    } catch (failure) {
      log('error', `[${logTag}] 催发货失败:`, failure)
      if (!(failure instanceof RefusedError)) return
      tellOthers() // the merchant may have shipped it meanwhile
      await reload({ orderId, subOrderId })
    }
  }

  async function review({ orderId, subOrderId, items }: BuyerOrder): Promise<void> {
    const { kind, visible } = getOrderReviewEntry(items)
    if (!visible || !kind) return
    if (kind === 'completed') {
      return subOrderId ? openPage('/pages/review/reviews', { subOrderId }) : say('子订单信息缺失')
    }
    if (kind === 'selection') return openPage('/pages/review/select-product', { orderId, subOrderId })
    const orderItemId = items[0]?.id
    if (!orderItemId) return say('订单商品信息缺失')
    const path = kind === 'submit' ? '/pages/review/submit' : '/pages/review/additional'
    await openPage(path, { orderId, subOrderId, orderItemId })
  }

  const { isPreparingRepurchase, prepareRepurchaseAndNavigate } = useRepurchaseCheckout()
  const repurchasedId = ref<string>()

  async function repurchase({ subOrderId, items }: BuyerOrder): Promise<void> {
    if (isPreparingRepurchase.value) return
    repurchasedId.value = subOrderId
    await prepareRepurchaseAndNavigate(items, createCheckoutId())
    repurchasedId.value = undefined
  }

  const afterSalesPopupVisible = ref(false)
  const afterSalesOrder = shallowRef<AftersalesOrderSnapshot>()
  const initialAftersaleType = ref<AftersaleType>('REFUND_ONLY')

  /** From a success until its case has opened: the order on the page doesn't know of it yet. */
  let isCaseOpening = false

  /** of the order data that the sheet was opened with */
  let openedWith = 0
  // what was refused, or not answered, has shown that the order stands elsewhere
  watch(afterSalesPopupVisible, (isVisible) => {
    const { orderId, subOrderId } = afterSalesOrder.value ?? {}
    if (isVisible || isCaseOpening || !orderId || openedWith === getOrderDataGeneration()) return
    void reload({ orderId, subOrderId })
  })

  function applyForAftersale(order: BuyerOrder, type: AftersaleType): void {
    if (isCaseOpening) return
    afterSalesOrder.value = buildAftersalesOrderSnapshot(order)
    initialAftersaleType.value = type
    openedWith = getOrderDataGeneration()
    afterSalesPopupVisible.value = true
  }

  /** The sheet goes on with what is left of the order. */
  async function handleAfterSalesRefusal(): Promise<void> {
    const asked = afterSalesOrder.value
    if (!asked?.orderId) return
    const now = await reload({ orderId: asked.orderId, subOrderId: asked.subOrderId })
    if (!now || !afterSalesPopupVisible.value || afterSalesOrder.value !== asked) return
    afterSalesOrder.value = { ...asked, items: now.items }
    openedWith = getOrderDataGeneration()
  }

  async function handleAfterSalesSuccess(result: AftersaleApplyResult): Promise<void> {
    if (!afterSalesOrder.value) return
    const { orderId, id, orderNo, subOrderId } = afterSalesOrder.value
    const ids = { orderId: orderId || id || orderNo, subOrderId }
    afterSalesPopupVisible.value = false
    isCaseOpening = true
    const endSign = signWhenSlow()
    tellOthers()
    try {
      await navigateToAftersaleAfterApply(result, ids, reload(ids), page.isOnTop)
    } finally {
      endSign()
      isCaseOpening = false
    }
  }

  const handlers: Record<OrderActionKey, (order: BuyerOrder) => void | Promise<void>> = {
    cancel,
    pay,
    remind,
    confirm: confirmReceipt,
    review,
    repurchase,
    refund: (order) => applyForAftersale(order, 'REFUND_ONLY'),
    afterSale: (order) => applyForAftersale(order, 'RETURN_REFUND'),
    logistics: ({ orderId, subOrderId }) => openPage('/pages/order/logistics', { orderId, subOrderId }),
    applyInvoice: ({ orderId, subOrderId }) =>
      openPage(
        '/pages/invoice/apply',
        { orderId, subOrderId },
        { invoiceApplied: () => void reload({ orderId, subOrderId }) },
      ),
    viewInvoice: ({ subOrderId }) => openPage('/pages/invoice/detail', { subOrderId }),
  }

  return {
    /** of the order that is being bought again; "" is one without such a number */
    repurchasedId,
    handleOrderAction(order: BuyerOrder, { key, disabled }: OrderAction): void {
      if (!disabled) void handlers[key](order)
      else if (key !== 'review') say('当前操作不可用')
    },
    /** Opens the sheet, which tells the buyer when there is nothing to ask for. */
    applyForAftersale,
    afterSalesPopupVisible,
    /** the sheet's, from its first opening on */
    afterSalesOrder,
    initialAftersaleType,
    handleAfterSalesSuccess,
    handleAfterSalesRefusal,
  }
}
