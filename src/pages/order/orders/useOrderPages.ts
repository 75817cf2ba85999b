import { shallowReactive, watch, type Ref } from 'vue'
import { newestWins } from '@/base/lateAnswers'
import { withPage } from '@/base/lists/paginationState'
import { renewPages } from '@/base/lists/renewal'
import { isHandledAuthError } from '@/base/login/authError'
import { isStateInUse, usePageState } from '@/base/navigation/pageState'
import { ORDER_LIST_REFRESH_INTERVAL } from '@/base/navigation/refreshGate'
import { onRenewal } from '@/base/navigation/renewal'
import { quiet } from '@/base/request/request'
import { showFailure } from '@/base/request/showError'
import { now, timeSince } from '@/host/clock'
import { log } from '@/host/log'
import { onPageUnload, placeHolder } from '@/host/pages'
import { getOrderDataGeneration } from '@/shared/order/orderData'
import { orderApi, type BuyerOrder, type OrderIds } from '@/shared/order/orders'
import { getOrderActionGroup } from '@/shared/order/orderStatus'
import { forgetEndedOrders } from '@/shared/order/submissions'
import { payDeadlineOf } from './payCountdown'

const PAGE_SIZE = 10

export interface ListedOrder {
  id: string
  order: BuyerOrder
  /** when its time to pay ends */
  payUntil?: number
}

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

const idOf = ({ id }: ListedOrder) => id

/** What the newer answer doesn't tell stays as the list told it. */
function withNews(known: BuyerOrder, newer: BuyerOrder): BuyerOrder {
  const told = Object.entries(newer).filter(([, value]) => value !== '' && !(Array.isArray(value) && !value.length))
  return { ...known, ...Object.fromEntries(told) }
}

/** A tab holds all statuses of its kind. One that says nothing, such as "全部", keeps every order. */
function belongsTo(tab: string, { orderStatus }: BuyerOrder): boolean {
  const kinds = [getOrderActionGroup(tab), getOrderActionGroup(orderStatus)]
  return kinds.includes('') || kinds[0] === kinds[1]
}

/** The orders of each tab, page by page. They outlive the page; its loads don't. */
export function useOrderPages(currentTab: Ref<string>, time: Ref<number>) {
  const states = usePageState<Record<string, OrderListTabState>>('order:listPagination', {})
  const loads = shallowReactive(new Map<string, Load>())
  const failures = shallowReactive(new Map<string, unknown>())
  /** where the buyer waits for the next page, which did not come */
  const failedAtEnd = new Set<string>()
  const holdPlace = placeHolder()
  let isOpen = true
  onPageUnload(() => (isOpen = false))

  const stateOf = (tab: string): OrderListTabState => states.value[tab] ?? nothingLoaded

  /** A tab opens at its top: nobody looks at its further orders any more, and to renew them all takes long. */
  function keepFirstPage(tab: string): void {
    const state = stateOf(tab)
    if (state.page <= 1) return
    const first = { ...state, list: state.list.slice(0, PAGE_SIZE), hasMore: true, page: 1 }
    states.value = { ...states.value, [tab]: first }
  }
  if (!isStateInUse()) Object.keys(states.value).forEach(keepFirstPage)
  watch(currentTab, keepFirstPage, { flush: 'sync' })

  async function fetchPage(tab: string, pageNum: number) {
    const query = { pageNum, pageSize: PAGE_SIZE, count: true, ...(tab && { orderStatus: tab }) }
    const answer = await orderApi.getList(query)
    const receivedAt = now()
    const list = answer.list.map((order) => ({
      id: order.id || order.subOrderId || order.orderId || order.orderNo,
      order,
      payUntil: payDeadlineOf(order, receivedAt),
    }))
    return { ...answer, list }
  }

  /**
   * Adds a page, or replaces the pages from the first up to the given one at once: a list that grew under the buyer's
   * finger must not fall back to its first rows. False when the answer came too late to show the orders as they are.
   */
  async function loadPages(tab: string, last: number, isMore: boolean, isQuiet: boolean): Promise<boolean> {
    const cacheGeneration = getOrderDataGeneration()
    const fetch = (pageNum: number) => fetchPage(tab, pageNum)
    const getHeld = () => stateOf(tab).list
    try {
      const { pages, kept, failure } = isMore
        ? { pages: [await fetch(last)], kept: [], failure: undefined }
        : await renewPages({ count: last, fetchPage: fetch, getHeld, keyOf: idOf })
      if (!isOpen || cacheGeneration !== getOrderDataGeneration()) return false
      if (isMore && last !== stateOf(tab).page + 1) return false // the tab has been opened anew
      time.value = now() // what is left to pay is reckoned from here
      let grown = { list: isMore ? getHeld() : [], leftOut: 0, hasMore: true }
      for (const { list: items, leftOut, total } of pages) {
        grown = withPage(grown, { items, leftOut, total, pageSize: PAGE_SIZE, keyOf: idOf })
      }
      const page = isMore ? last : Math.max(1, pages.filter(({ list, leftOut }) => list.length || leftOut).length)
      const isChanged = stateOf(tab).cacheGeneration !== cacheGeneration
      const age =
        failure === undefined ? { lastRefreshTime: time.value } : { lastRefreshTime: -Infinity, hasMore: true }
      states.value = { ...states.value, [tab]: { ...grown, page, cacheGeneration, ...age } }
      const listed = pages.flatMap(({ list }) => list.map(({ order }) => order))
      forgetEndedOrders(listed)
      for (const { subOrderId } of listed) unrenewed.delete(subOrderId)
      if (isChanged) for (const { order } of kept) unrenewed.add(order.subOrderId)
      holdPlace()
      if (failure !== undefined) throw failure // of one page: the others are renewed
      failures.delete(tab)
    } catch (failure) {
      log('error', '[OrderList] 加载订单列表失败:', failure)
      if (isQuiet) return true
      failures.set(tab, failure)
      if (isMore) failedAtEnd.add(tab)
      // where nothing is shown, and below the last order, the page tells it itself
      if (!isMore && isOpen && tab === currentTab.value && stateOf(tab).list.length) {
        showFailure(failure, '加载失败，请重试')
      }
    }
    return true
  }

  /** One load of a tab at a time; what was overtaken by a change or another wish begins anew. */
  function load(tab: string, what: 'more' | 'held' | 'first', isQuiet = false): Promise<void> {
    const running = loads.get(tab)
    const isMore = what === 'more'
    if (running) {
      running.isReloadAsked ||= !isMore
      return running.ended
    }
    const held = stateOf(tab).page
    const isAtEnd = failedAtEnd.delete(tab)
    const mine: Load = { isMore, isReloadAsked: false, ended: Promise.resolve() }
    const last = isMore ? held + 1 : what === 'first' ? 1 : Math.max(1, held)
    mine.ended = loadPages(tab, last, isMore, isQuiet).then((isInTime) => {
      loads.delete(tab)
      const isOvertaken = !isInTime && tab === currentTab.value
      if (isOpen && (mine.isReloadAsked || isOvertaken)) return load(tab, 'held')
      const isStillAwaited = what === 'held' && isAtEnd && isOpen && !failures.has(tab) && stateOf(tab).hasMore
      return isStillAwaited ? load(tab, 'more') : undefined
    })
    loads.set(tab, mine)
    return mine.ended
  }

  onRenewal(() => load(currentTab.value, 'held', true))

  /** Parts of orders that have changed, but could not be asked for since. */
  const unrenewed = new Set<string>()
  const renewals = new Map<string, ReturnType<typeof newestWins>>()

  /** Asks for one order and renews its card, while the others stand still. Undefined when it could not be had. */
  async function renew(ids: OrderIds): Promise<BuyerOrder | undefined> {
    const key = ids.subOrderId ?? ''
    const renewal = renewals.get(key) ?? newestWins()
    renewals.set(key, renewal)
    const isNewest = renewal.start()
    try {
      const order = await orderApi.getBuyerOrderDetail(ids, quiet)
      if (!isOpen || !isNewest()) return undefined
      unrenewed.delete(key)
      const receivedAt = now()
      time.value = receivedAt
      const renewed = (card: ListedOrder): ListedOrder =>
        key && card.order.subOrderId === key
          ? {
              id: card.id,
              order: withNews(card.order, order),
              payUntil: payDeadlineOf(order, receivedAt) ?? card.payUntil,
            }
          : card
      const shown = stateOf(currentTab.value).list.length
      const tabs = Object.entries(states.value).map(([tab, state]) => [
        tab,
        { ...state, list: state.list.map(renewed).filter((card) => belongsTo(tab, card.order)) },
      ])
      states.value = Object.fromEntries(tabs) as Record<string, OrderListTabState>
      forgetEndedOrders([{ ...order, orderId: ids.orderId }])
      // the server's pages have moved up by the order that is gone: the next one would begin too late
      const { list, hasMore } = stateOf(currentTab.value)
      if (list.length < shown && hasMore) void load(currentTab.value, 'held')
      return order
    } catch (failure) {
      log('error', '[OrderList] 刷新订单失败:', failure)
      if (isNewest()) unrenewed.add(key)
      return undefined
    }
  }

  return {
    stateOf,
    isLoading: (tab: string) => loads.has(tab),
    isLoadingMore: (tab: string) => loads.get(tab)?.isMore === true,
    /** of the last load */
    failureOf: (tab: string) => failures.get(tab),
    isOutdated(tab: string): boolean {
      const { cacheGeneration, lastRefreshTime } = stateOf(tab)
      if (isHandledAuthError(failures.get(tab))) return true // the buyer has logged in again
      return cacheGeneration !== getOrderDataGeneration() || timeSince(lastRefreshTime) >= ORDER_LIST_REFRESH_INTERVAL
    },
    /** All pages that are held, at once. */
    reload: (tab: string): Promise<void> => load(tab, 'held'),
    /** From the first page on, for a buyer who stands at the top. */
    refresh: (tab: string): Promise<void> => load(tab, 'first'),
    async loadMore(tab: string): Promise<void> {
      if (!stateOf(tab).hasMore || loads.has(tab)) return
      // after a failed renewal the next page may not follow the orders that are held
      const isRenewalDue = failures.has(tab) && !failedAtEnd.has(tab) && stateOf(tab).page > 0
      if (isRenewalDue) failedAtEnd.add(tab)
      await load(tab, isRenewalDue ? 'held' : 'more')
    },
    renew,
    isUnrenewed: ({ subOrderId }: BuyerOrder): boolean => unrenewed.has(subOrderId),
  }
}
