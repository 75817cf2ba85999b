/*
 * Loads one order, lays over it what only the page knows, and hands the template its texts, rows
 * and handlers. Opening the page stores the query, and every show fetches by it, so the query has
 * to be set first. An answer lands in `loaded`, sets the payment deadline, and is merged in
 * `order`, from which the rows and buttons derive. A countdown that reaches zero fetches again,
 * and so do the order actions through the `reload` they are given.
 */
import { computed, ref, watch } from 'vue'
import { copyText } from '@/base/copyText'
import { withCdnDomains } from '@/base/media/qiniuDomains'
import { openPage } from '@/base/navigation/router'
import { quiet } from '@/base/request/request'
import { now } from '@/host/clock'
import { onPageLoad, onPageShow } from '@/host/pages'
import { toast } from '@/host/ui'
import { expectCustomerService, openCustomerService } from '@/shared/chat/customerService'
import type { AftersaleType } from '@/shared/aftersale/aftersales'
import { useOrderAnswer } from '@/shared/order/orderData'
import { orderApi, type BuyerOrder, type OrderItem } from '@/shared/order/orders'
import { getOrderActionGroup, getOrderStatusText, normalizeOrderStatus } from '@/shared/order/orderStatus'
import { forgetEndedOrders } from '@/shared/order/submissions'
import { buildOrderActions, isShippedOrder, type OrderAction } from '../actions/orderActions'
import { useOrderActions } from '../actions/useOrderActions'
import { toOrderPackageGroups, type OrderPackageGroup } from '../parcels/orderPackages'
import { toOrderInfoRows } from './orderFacts'
import { formatPayCountdown, payDeadlineOf, secondsUntil, useSeconds } from './payCountdown'

/** One shop's part of an order, loaded anew on every show. */
export function useOrderDetail() {
  const query = ref({ orderId: '', subOrderId: '', orderStatus: '' })
  const time = useSeconds()
  expectCustomerService()
  // The moment, not the seconds left: `time` stands still while the page is hidden, and once it
  // catches up on show the difference is right again.
  const payUntil = ref<number>()
  /** The server may go on calling an order shipped for a while after the buyer has received it. */
  const isConfirmed = ref(false)

  const {
    value: loaded,
    loading,
    failure: loadFailure,
    isOutdated,
    isStuck,
    reload,
  } = useOrderAnswer(
    (): Promise<BuyerOrder> => {
      const { orderId, subOrderId } = query.value
      // A first load counts as untold, and so does the one after `fetchCancelledPart` has emptied
      // `loaded`.
      const isTold = loaded.value !== undefined && loading.value // not while it is renewed by itself
      return withCdnDomains(orderApi.getBuyerOrderDetail({ orderId, subOrderId }, isTold ? {} : quiet))
    },
    {
      logText: '[OrderDetail] 获取订单详情失败:',
      // `order` is declared further down, so this callback and `taken` may run only after the
      // setup has passed that point.
      statusShown: () => normalizeOrderStatus(order.value?.orderStatus ?? query.value.orderStatus),
      taken(answer) {
        // The clock ticks once a second and may lag. Deadline and `time` start from the same
        // instant, so 90 seconds left show as 01:30; with a `time` 600 ms behind the deadline's
        // start, 90.6 would round up to 91.
        time.value = now()
        payUntil.value = payDeadlineOf(answer, time.value)
        if (order.value) forgetEndedOrders([order.value])
        openWantedSheet()
      },
    },
  )

  /** What the server left out, the page was opened with. */
  const order = computed((): BuyerOrder | undefined => {
    const from = loaded.value
    if (!from) return undefined
    // The buyer's confirmation counts only while the server still says shipped; any other status
    // it reports later shows through.
    const isReceived = isConfirmed.value && isShippedOrder(from)
    return {
      ...from,
      orderId: from.orderId || query.value.orderId || from.id || from.orderNo,
      subOrderId: from.subOrderId || query.value.subOrderId,
      ...(isReceived
        ? { orderStatus: 'COMPLETED', orderStatusText: '已完成' }
        : { orderStatus: from.orderStatus || query.value.orderStatus }),
    }
  })

  const fetchOrderDetail = async (): Promise<BuyerOrder | undefined> => (query.value.orderId ? reload() : undefined)

  /** Only the part that was cancelled: the main order goes on with the other shops' parts. */
  async function fetchCancelledPart(): Promise<BuyerOrder | undefined> {
    // This must read `order` before the next line empties `loaded`, from which it is computed. The
    // old status is dropped from the query, or it would fill in for one missing from the new
    // answer.
    if (order.value) query.value = { ...query.value, subOrderId: order.value.subOrderId, orderStatus: '' }
    loaded.value = undefined
    return fetchOrderDetail()
  }

  /** What the page was opened to ask for, until the order is there. */
  let wanted: AftersaleType | undefined
  function openWantedSheet(): void {
    const type = wanted
    // Cleared before use, so a later reload does not open the sheet again.
    wanted = undefined
    if (type && order.value) applyForAftersale(order.value, type)
  }

  onPageLoad(({ orderId = '', subOrderId = '', orderStatus = '', action }) => {
    query.value = { orderId, subOrderId, orderStatus: orderStatus.trim() }
    wanted = action === 'refund' ? 'REFUND_ONLY' : action === 'afterSale' ? 'RETURN_REFUND' : undefined
  })
  onPageShow(() => void fetchOrderDetail())

  const secondsToPay = computed(() => {
    // Undefined means no countdown: the order is not awaiting payment, or the server set no limit.
    // 0 means that the time is up.
    const isUnpaid = getOrderActionGroup(order.value?.orderStatus) === 'PENDING_PAY'
    return isUnpaid && payUntil.value !== undefined ? secondsUntil(payUntil.value, time.value) : undefined
  })
  let isExpiryKnown = false
  // Loading is watched too, so a zero reached during a request is looked at again when that
  // request ends. If the order is still unpaid with no time left, the flag stops an endless round
  // of requests; a positive rest clears it, and the next zero asks once more.
  watch([secondsToPay, loading], ([seconds, isLoading]) => {
    if (seconds) isExpiryKnown = false
    if (seconds !== 0 || isLoading || isExpiryKnown) return
    isExpiryKnown = true // the server may still call it unpaid: it is asked once
    void fetchOrderDetail()
  })

  const { repurchasedId, handleOrderAction, applyForAftersale, ...afterSales } = useOrderActions({
    logTag: 'OrderDetail',
    // After a cancellation the query is narrowed to the cancelled part first; other actions fetch
    // by the query as it stands.
    reload: (_, after) => (after === 'cancel' ? fetchCancelledPart() : fetchOrderDetail()),
    onConfirmed: () => (isConfirmed.value = true),
  })

  /** Does nothing while no order shows. */
  const withOrder =
    <A extends unknown[]>(act: (order: BuyerOrder, ...args: A) => unknown) =>
    (...args: A): void => {
      if (order.value) act(order.value, ...args)
    }

  return {
    hasOrderId: computed(() => query.value.orderId !== ''),
    order,
    loading,
    loadFailure,
    isStuck,
    handleRetry: fetchOrderDetail,
    orderStatusTitle: computed(
      () =>
        order.value?.orderStatusText ||
        getOrderStatusText(order.value?.orderStatus) ||
        getOrderStatusText(query.value.orderStatus) ||
        '订单详情',
    ),
    orderPackageGroups: computed(() => (order.value ? toOrderPackageGroups(order.value) : [])),
    orderInfoRows: computed(() => (order.value ? toOrderInfoRows(order.value) : [])),
    afterSalesRecords: computed(() => order.value?.aftersales.filter(({ id }) => id) ?? []),

    payRemainingText: computed(() => (secondsToPay.value === undefined ? '' : formatPayCountdown(secondsToPay.value))),
    bottomActions: computed(() => {
      if (!order.value) return []
      // Only an exact 0 takes the time away; an order without a limit has undefined here and still
      // counts as payable in time.
      const options = { hasTimeToPay: secondsToPay.value !== 0, offersReapply: false }
      const actions = buildOrderActions(order.value, options)
      // An outdated order keeps its buttons in sight but disabled, and `handleBottomAction` checks
      // the same flag before it acts.
      if (isOutdated.value) return actions.map((one) => ({ ...one, disabled: true }))
      return repurchasedId.value !== undefined
        ? actions.map((one) => (one.key === 'repurchase' ? { ...one, text: '处理中...', disabled: true } : one))
        : actions
    }),
    handleBottomAction: withOrder((shown, action: OrderAction) => {
      if (!isOutdated.value) handleOrderAction(shown, action)
    }),
    ...afterSales,

    handlePackageLogistics: withOrder(({ orderId, subOrderId }, { packageId, packageNo }: OrderPackageGroup) =>
      openPage('/pages/order/logistics', { orderId, subOrderId, packageId, packageNo }),
    ),
    handleShopClick: withOrder(({ shopId }) => openPage('/pages/supplier/home', { id: shopId })),
    handleProductClick(item: OrderItem): void {
      const id = item.spuId || item.skuId || item.id
      if (id) void openPage('/pages/product/detail', { id })
    },
    handleAfterSalesRecordClick: (aftersaleId: string) => openPage('/pages/aftersales/detail', { aftersaleId }),
    handleContactMerchant: withOrder(({ shopId, subOrderId }) => {
      if (!shopId) return toast({ title: '店铺信息缺失，暂无法联系客服' })
      // An empty `subOrderId` adds no key at all, since spreading '' contributes nothing.
      return openCustomerService({ scene: 'merchant-support', shopId, ...(subOrderId && { subOrderId }) })
    }),
    handleCopy: copyText,
  }
}
