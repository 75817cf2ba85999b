import { shallowReactive, type Ref } from 'vue'
import { sameBuyer } from '@/base/lateAnswers'
import { withPage } from '@/base/lists/paginationState'
import { listOf } from '@/base/lists/paging'
import { forgetWithLogin } from '@/base/login/buyerMemory'
import { resetPageStatePrefix, usePageState } from '@/base/navigation/pageState'
import { ORDER_LIST_REFRESH_INTERVAL } from '@/base/navigation/refreshGate'
import { toText } from '@/base/values'
import { now } from '@/host/clock'
import { log } from '@/host/log'
import { onPageUnload } from '@/host/pages'
import { getOrderDataGeneration } from '@/shared/order/orderData'
import { orderApi, type BuyerOrder } from '@/shared/order/orders'
import { payDeadlineOf } from './payCountdown'

const PAGE_SIZE = 10

export interface ListedOrder {
  id: string
  order: BuyerOrder
  /** when its time to pay ends */
  payUntil?: number
}
forgetWithLogin(() => resetPageStatePrefix('order:'))

/** What one tab has loaded so far. */
export interface OrderListTabState {
  list: ListedOrder[]
  hasMore: boolean
  /** the last page loaded, 0 for none */
  page: number
  lastRefreshTime: number
  /** of the order data that the list shows */
  cacheGeneration: number
}
const nothingLoaded: OrderListTabState = {
  list: [],
  hasMore: true,
  page: 0,
  lastRefreshTime: -Infinity,
  cacheGeneration: -1,
}

interface Load {
  isMore: boolean
  /** asked for meanwhile: what comes now may be older than the wish */
  isReloadAsked: boolean
  ended: Promise<void>
}

/** The orders of each tab, page by page. They outlive the page; its loads don't. */
export function useOrderPages(currentTab: Ref<string>, time: Ref<number>) {
  const states = usePageState<Record<string, OrderListTabState>>('order:listPagination', {})
  const loads = shallowReactive(new Map<string, Load>())
  const failedTabs = shallowReactive(new Set<string>())
  let isOpen = true
  onPageUnload(() => (isOpen = false))

  const stateOf = (tab: string): OrderListTabState => states.value[tab] ?? nothingLoaded

  /** False when the answer came too late to show the orders as they are. */
  async function loadPage(tab: string, pageNum: number): Promise<boolean> {
    const isSameBuyer = sameBuyer()
    const cacheGeneration = getOrderDataGeneration()
    const query = { pageNum, pageSize: PAGE_SIZE, count: true, ...(tab && { orderStatus: tab }) }
    try {
      const answer = await orderApi.getList(query)
      if (!isOpen || !isSameBuyer() || cacheGeneration !== getOrderDataGeneration()) return false
      const lastRefreshTime = now()
      time.value = lastRefreshTime // what is left to pay is reckoned from here
      const items = listOf(answer?.list).map((order) => ({
        id: toText(order.id || order.subOrderId || order.orderId || order.orderNo),
        order,
        payUntil: payDeadlineOf(order, lastRefreshTime),
      }))
      const held = pageNum > 1 ? stateOf(tab).list : undefined
      const grown = withPage(held, { items, total: answer?.total, pageSize: PAGE_SIZE, keyOf: ({ id }) => id })
      states.value = { ...states.value, [tab]: { ...grown, page: pageNum, lastRefreshTime, cacheGeneration } }
      failedTabs.delete(tab)
    } catch (failure) {
      log('error', '[OrderList] 加载订单列表失败:', failure)
      failedTabs.add(tab)
    }
    return true
  }

  /** One load of a tab at a time; what was overtaken by a change or another wish begins anew. */
  function load(tab: string, pageNum: number): Promise<void> {
    const running = loads.get(tab)
    if (running) {
      running.isReloadAsked ||= pageNum === 1
      return running.ended
    }
    const mine: Load = { isMore: pageNum > 1, isReloadAsked: false, ended: Promise.resolve() }
    mine.ended = loadPage(tab, pageNum).then((isInTime) => {
      loads.delete(tab)
      const isOvertaken = !isInTime && tab === currentTab.value
      return isOpen && (mine.isReloadAsked || isOvertaken) ? load(tab, 1) : undefined
    })
    loads.set(tab, mine)
    return mine.ended
  }

  return {
    stateOf,
    isLoading: (tab: string) => loads.has(tab),
    isLoadingMore: (tab: string) => loads.get(tab)?.isMore === true,
    /** of the last load */
    hasFailed: (tab: string) => failedTabs.has(tab),
    isOutdated(tab: string): boolean {
      const { cacheGeneration, lastRefreshTime } = stateOf(tab)
      return cacheGeneration !== getOrderDataGeneration() || now() - lastRefreshTime >= ORDER_LIST_REFRESH_INTERVAL
    },
    reload: (tab: string): Promise<void> => load(tab, 1),
    async loadMore(tab: string): Promise<void> {
      const { hasMore, page } = stateOf(tab)
      if (hasMore && !loads.has(tab)) await load(tab, page + 1)
    },
  }
}
