import { computed, ref, watch } from 'vue'
import { askedTwice, newestWins, oneAtATime, waitBriefly } from '@/base/lateAnswers'
import { usePageState } from '@/base/navigation/pageState'
import { goBack, openPage, relaunchPage } from '@/base/navigation/router'
import { useSwipeBack } from '@/base/navigation/useSwipeBack'
import { USER_PAGE } from '@/base/pagePath'
import { isStored, readStorage, removeStorage } from '@/base/storage'
import { ORDER_LIST_STATUS_KEY } from '@/base/storageKeys'
import { toText } from '@/base/values'
import { now, timeSince } from '@/host/clock'
import { log } from '@/host/log'
import { onPageShow, pages } from '@/host/pages'
import { getOrderDataGeneration, notifyOrderDataChanged } from '@/shared/order/orderData'
import { DEFAULT_ORDER_TABS, orderApi, orderTabKey, type BuyerOrder } from '@/shared/order/orders'
import { getOrderActionGroup, normalizeOrderStatus } from '@/shared/order/orderStatus'
import type { OrderAction } from '../actions/orderActions'
import { useOrderActions } from '../actions/useOrderActions'
import { secondsUntil, useSeconds } from './payCountdown'
import { useOrderPages, type ListedOrder } from './useOrderPages'

/** Between two questions about an order whose time to pay is over but which the server still calls unpaid, in ms. */
const EXPIRY_INTERVAL = 30_000

/** The buyer's orders under the server's status tabs. */
export function useOrderList() {
  const tabs = ref(DEFAULT_ORDER_TABS)
  const currentTab = usePageState('order:currentTab', '')
  const time = useSeconds()
  const orders = useOrderPages(currentTab, time)
  const state = computed(() => orders.stateOf(currentTab.value))
  const isLoading = computed(() => orders.isLoading(currentTab.value))

  const reloadCurrentOrderTab = () => orders.reload(currentTab.value)
  const refreshIfOutdated = () => {
    if (orders.isOutdated(currentTab.value) && !isLoading.value) void reloadCurrentOrderTab()
  }

  let areTabsRead = false
  const loadOrderStatusTabs = oneAtATime(async () => {
    if (areTabsRead) return
    try {
      const known = new Set<string>()
      const read = (await askedTwice(orderApi.getStatusList)).flatMap(
        ({ orderStatus: value, orderStatusText: label }) => {
          if (!label || known.has(value)) return []
          known.add(value)
          return { label, value, key: orderTabKey(value) }
        },
      )
      if (read.length) tabs.value = read
      areTabsRead = true
    } catch (failure) {
      log('error', '[OrderList] 获取订单状态 Tabs 失败:', failure)
    }
  })

  /** Other pages name a status, the server's tabs have codes. */
  function resolveOrderTab(wanted: string): string {
    const status = normalizeOrderStatus(wanted)
    const found =
      tabs.value.find(({ value }) => value === wanted.trim()) ??
      tabs.value.find(({ value }) => status !== '' && normalizeOrderStatus(value) === status)
    return (found ?? tabs.value[0])?.value ?? ''
  }

  /** The status that another page wants to see, once. */
  function takeWantedStatus(): string | undefined {
    if (!isStored(ORDER_LIST_STATUS_KEY)) return undefined
    const wanted = toText(readStorage(ORDER_LIST_STATUS_KEY)) // "" is all of them
    removeStorage(ORDER_LIST_STATUS_KEY)
    return wanted
  }

  /** After a reload nothing lies below. */
  const leave = () => (pages().length > 1 ? goBack() : relaunchPage(USER_PAGE))

  const isOpening = ref(true)
  const openings = newestWins()
  onPageShow(async () => {
    const isNewest = openings.start()
    const wanted = takeWantedStatus()
    let known = wanted === undefined ? currentTab.value : undefined
    if (known !== undefined) refreshIfOutdated() // the orders need not wait for the names of the tabs
    const open = () => {
      if (!isNewest()) return
      currentTab.value = resolveOrderTab(wanted ?? currentTab.value)
      if (currentTab.value !== known) refreshIfOutdated()
      known = currentTab.value
    }
    const reading = loadOrderStatusTabs()
    await waitBriefly(reading)
    if (areTabsRead || wanted !== undefined) open()
    if (!areTabsRead) void reading.then(open) // until then it shows all orders
    isOpening.value = false
  })

  /** Looks at the clock only where there is a time to pay, so that the other orders stand still. */
  const secondsToPay = ({ order, payUntil }: ListedOrder): number | undefined =>
    payUntil !== undefined && getOrderActionGroup(order.orderStatus) === 'PENDING_PAY'
      ? secondsUntil(payUntil, time.value)
      : undefined

  /** by order, when it was last asked whether it has been cancelled */
  const expiryQuestions = new Map<string, number>()
  watch(time, () => {
    const isDue = (listed: ListedOrder) =>
      secondsToPay(listed) === 0 && timeSince(expiryQuestions.get(listed.id) ?? -Infinity) >= EXPIRY_INTERVAL
    const due = state.value.list.filter(isDue)
    if (!due.length) return
    notifyOrderDataChanged()
    for (const { id, order } of due) {
      expiryQuestions.set(id, now())
      void orders.renew(order)
    }
  })

  const isRefreshing = ref(false)
  const loadFailure = computed(() => orders.failureOf(currentTab.value))
  const showOrderSkeleton = computed(() => {
    const isAwaited = isLoading.value || (isOpening.value && !state.value.page && loadFailure.value === undefined)
    return !state.value.list.length && !isRefreshing.value && isAwaited
  })

  const { repurchasedId, handleOrderAction, ...afterSales } = useOrderActions({
    logTag: 'OrderList',
    reload: orders.renew,
  })

  /** After a change whose reload has failed a card may offer what has just been done. */
  const isStuck = () => state.value.cacheGeneration !== getOrderDataGeneration() && loadFailure.value !== undefined

  return {
    leave,
    ...useSwipeBack({ onBack: () => void leave() }),

    tabs,
    currentTab,
    handleTabChange(value: string): void {
      currentTab.value = value
      refreshIfOutdated()
    },

    displayOrderList: computed(() => state.value.list),
    secondsToPay,
    showOrderSkeleton,
    loadFailure,
    handleRetry(): void {
      void loadOrderStatusTabs()
      void reloadCurrentOrderTab()
    },
    isRefreshing,
    async onRefresh(): Promise<void> {
      isRefreshing.value = true
      void loadOrderStatusTabs() // they may not have come with the page
      await orders.refresh(currentTab.value)
      isRefreshing.value = false
    },
    onLoadMore: () => orders.loadMore(currentTab.value),
    /** "" while the next page only waits for the buyer to scroll */
    loadMoreStatus: computed(() => {
      if (orders.isLoadingMore(currentTab.value)) return 'loading'
      if (!state.value.hasMore) return 'nomore'
      return loadFailure.value ? 'error' : ''
    }),

    handleOrderClick: ({ orderId, subOrderId, orderStatus }: BuyerOrder) =>
      openPage('/pages/order/detail', { orderId, subOrderId, orderStatus: normalizeOrderStatus(orderStatus) }),
    handleShopClick({ shopId }: BuyerOrder): void {
      if (shopId) void openPage('/pages/supplier/home', { id: shopId })
    },
    handleOrderAction(order: BuyerOrder, action: OrderAction): void {
      if (isStuck() || orders.isUnrenewed(order)) void reloadCurrentOrderTab()
      else handleOrderAction(order, action)
    },
    repurchasedId,
    ...afterSales,
  }
}
