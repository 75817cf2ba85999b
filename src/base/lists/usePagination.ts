import { log } from '@/host/log'
import { createPaginationState, keyedPaginationState, resetPagination, withPage } from './paginationState'

export interface PageRequest {
  page: number
  size: number
}
export interface FetchedPage<T> {
  list: T[]
  /** on the server; without it a full page means that there may be more */
  total?: number
}
export interface PaginationOptions<T> {
  /** 10 when absent */
  pageSize?: number
  /** false: the first page waits for a `refresh()` */
  immediate?: boolean
  /** keeps the list for the next page that asks with the same key */
  stateKey?: string
  /** the kept list holds the buyer's own records and goes with the login */
  ofBuyer?: boolean
  /** rows that move while the buyer scrolls come twice; the second one is dropped */
  getItemKey?: (item: T) => unknown
}

/**
 * A list that grows page by page. A refresh counts from its call on: the answer of an older load is dropped, since it may
 * be older than the change that made the page ask again. `reset()` before it also takes the shown rows away, for another
 * filter or another place. When a refresh fails, the next load asks for the first page again.
 */
export function usePagination<T>(
  fetchPage: (request: PageRequest) => Promise<FetchedPage<T>>,
  { pageSize = 10, immediate = true, stateKey, ofBuyer = false, getItemKey }: PaginationOptions<T> = {},
) {
  const state = stateKey ? keyedPaginationState<T>(stateKey, ofBuyer) : createPaginationState<T>()
  const { list, loading, error, hasMore, page } = state

  async function load(asked: number, isAppending: boolean): Promise<void> {
    const generation = ++state.generation
    const isCurrent = () => generation === state.generation
    loading.value = true
    error.value = undefined
    try {
      const answer = await fetchPage({ page: asked, size: pageSize })
      if (!isCurrent()) return
      const items = Array.isArray(answer.list) ? answer.list : []
      const next = { items, total: answer.total, pageSize, keyOf: getItemKey }
      const grown = withPage(isAppending ? list.value : undefined, next)
      list.value = grown.list
      hasMore.value = grown.hasMore
      page.value = asked
      state.isFresh = false
    } catch (failure) {
      if (!isCurrent()) return
      error.value = failure
      if (!isAppending) state.isFresh = true
      log('error', '[usePagination] 加载失败:', failure)
    } finally {
      if (isCurrent()) loading.value = false
    }
  }

  async function refresh(): Promise<void> {
    hasMore.value = true
    await load(1, false)
  }

  async function loadMore(): Promise<void> {
    if (hasMore.value && !loading.value) await (state.isFresh ? load(1, false) : load(page.value + 1, true))
  }

  /** What has left the server's list leaves this one. The pages behind have moved up, so the next one follows the rows held. */
  function removeItems(isGone: (item: T) => boolean): void {
    const held = list.value.filter((item) => !isGone(item))
    if (held.length === list.value.length) return
    list.value = held
    page.value = Math.floor(held.length / pageSize)
  }

  if (immediate && list.value.length === 0) void load(1, false)

  return { list, loading, error, hasMore, page, refresh, loadMore, removeItems, reset: () => resetPagination(state) }
}
