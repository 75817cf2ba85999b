import { ref, shallowRef, watch } from 'vue'
import { createCheckoutId } from '@/analytics'
import { openPage } from '@/base/navigation/router'
import { useOwnPage } from '@/base/navigation/useOwnPage'
import { isSilent } from '@/base/request/droppedError'
import { quiet, RefusedError, UnansweredError } from '@/base/request/request'
import { sendChange } from '@/base/request/sendChange'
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
  /** Shows and answers the order as the server has it now; undefined when it could not be had. */
  reload: (order: OrderIds, after?: 'cancel') => Promise<BuyerOrder | undefined>
  /** what the page shows before the server's next answer */
  onConfirmed?: (order: BuyerOrder) => void
}

type Question = Pick<ModalOptions, 'content' | 'cancelText' | 'confirmText'>

interface OrderChange {
  name: string
  question: Question
  /** where the order stands afterwards */
  wanted: OrderActionGroup
  send: () => Promise<unknown>
  done: string
  /** where the server gives no reason; else what the request says */
  failed?: string
  onDone?: () => void
  after?: 'cancel'
}

/** What the buttons of an order do, on every page that shows them. */
export function useOrderActions({ logTag, reload, onConfirmed }: OrderPage) {
  const page = useOwnPage()
  const signWhenSlow = useSlowSign()
  const say = (title: string) => toast({ title })
  const report = (title: string) => toast({ title, icon: 'success' })
  const ask = async (question: Question) =>
    (await modal({ title: '提示', ...question }).catch(() => undefined))?.confirm

  /** Parts of orders whose buyer is asked, or waits for an answer: a second tap must not ask him again. */
  const changing = new Set<string>()

  async function change(ids: Required<OrderIds>, o: OrderChange) {
    const { name, question, wanted, send, done, failed, onDone, after } = o
    const { subOrderId } = ids
    if (changing.has(subOrderId)) return
    changing.add(subOrderId)
    try {
      if (!(await ask(question))) return
      const endSign = signWhenSlow()
      const isDone = async () =>
        getOrderActionGroup((await orderApi.getBuyerOrderDetail(ids, quiet)).orderStatus) === wanted
      // from another page of this order the same may be on its way
      await sendChange({ of: `order ${subOrderId}`, to: wanted, send, isDone }).finally(endSign)
      onDone?.()
      report(done)
      notifyOrderDataChanged()
      await reload(ids, after)
    } catch (failure) {
      log('error', `[${logTag}] ${name}失败:`, failure)
      if (isSilent(failure)) return
      const isLost = failure instanceof UnansweredError
      const words = errorMessageOf(failure, '请求失败')
      const tell = () => showFailure(failure, failure instanceof RefusedError ? words : (failed ?? words))
      if (!isLost) tell()
      notifyOrderDataChanged()
      await reload(ids)
      if (isLost) tell() // last, since the reload may have failed with words of its own
    } finally {
      changing.delete(subOrderId)
    }
  }

  async function cancel({ orderId, subOrderId, buyerId }: BuyerOrder): Promise<void> {
    if (!orderId || !subOrderId) return say('主订单 ID 或子订单 ID 缺失，无法取消')
    const ids = { orderId, subOrderId }
    await change(ids, {
      name: '取消订单',
      question: { content: '确定要取消该订单吗？', cancelText: '再想想', confirmText: '确定取消' },
      wanted: 'CANCELLED_OR_CLOSED',
      send: () => orderApi.cancelOrder({ ...ids, buyerId: buyerId || undefined, reason: '用户主动取消' }),
      done: '订单已取消',
      after: 'cancel',
    })
  }

  async function confirmReceipt(order: BuyerOrder): Promise<void> {
    const { orderId, subOrderId } = order
    if (!isShippedOrder(order)) return say('订单尚未全部发货，暂时无法确认收货')
    if (!orderId || !subOrderId) return say('订单信息缺失，无法确认收货')
    const ids = { orderId, subOrderId }
    await change(ids, {
      name: '确认收货',
      question: { content: '确认已收到商品吗？' },
      wanted: 'COMPLETED',
      send: () => orderApi.confirmReceipt(ids),
      done: '已确认收货',
      failed: '确认收货失败',
      onDone: () => onConfirmed?.(order),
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
      notifyOrderDataChanged() // the merchant may have shipped it meanwhile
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
    notifyOrderDataChanged()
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
