import { isStateInUse } from '@/base/navigation/pageState'
import { onRenewal } from '@/base/navigation/renewal'
import { log } from '@/host/log'
import { placeHolder } from '@/host/pages'
import { listOf } from './paging'
import {
  createPaginationState,
  keepFirstPage,
  keyedPaginationState,
  resetPagination,
  withPage,
} from './paginationState'
import { renewPages } from './renewal'

export interface PageRequest {
  page: number
  size: number
}
export interface FetchedPage<T> {
  list: T[]
  /** empty rows that came with them */
  leftOut?: number
  /** on the server; without it a full page means that there may be more */
  total?: number
  /** how many pages the server has */
  pages?: number
}
export interface PaginationOptions<T> {
  /** 10 when absent */
  pageSize?: number
  /** false: the first page waits for a `refresh()` */
  immediate?: boolean
  /** keeps the list for the next page that asks with the same key */
  stateKey?: string
  /** rows that move while the buyer scrolls come twice; the second one is dropped */
  getItemKey?: (item: T) => unknown
  /** The server may send short pages: as long as it tells of more, a page that isn't full doesn't end the list. */
  hasShortPages?: boolean
  /** the buyer's own records: renewed quietly when the server's answers were behind */
  isOwn?: boolean
}

/** What the server itself says of more; undefined when it says nothing. */
function isMoreTold<T>({ list, leftOut = 0, total, pages }: FetchedPage<T>, page: number, held: number) {
  if (pages) return page < pages
  const isEmpty = !listOf(list).length && !leftOut // whatever it promises, nothing more comes
  return total === undefined ? undefined : !isEmpty && held < total
}

/**
 * A list that grows page by page. A refresh counts from its call on: the answer of an older load is dropped, since it may
 * be older than the change that made the page ask again. `reset()` before it also takes the shown rows away, for another
 * filter or another place. When a refresh fails, or one of its pages, the next load asks for all that are shown again.
 */
export function usePagination<T>(
  fetchPage: (request: PageRequest) => Promise<FetchedPage<T>>,
  { pageSize = 10, immediate = true, stateKey, getItemKey, hasShortPages, isOwn }: PaginationOptions<T> = {},
) {
  const state = stateKey ? keyedPaginationState<T>(stateKey) : createPaginationState<T>()
  if (stateKey && !isStateInUse()) keepFirstPage(state, pageSize)
  const { list, loading, error, hasMore, page } = state
  const holdPlace = placeHolder()
  let removals = 0
  /** He stands at the end, and has not got the next page yet. */
  let isMoreWanted = false

  /**
   * Adds a page, or replaces the list by its first pages, up to the one that is asked for. A quiet one gives way to any
   * other load, and changes nothing when it fails.
   */
  async function load(asked: number, isAppending: boolean, isQuiet = false): Promise<void> {
    const generation = isQuiet ? state.generation : ++state.generation
    const isCurrent = () => generation === state.generation
    const removalsBefore = removals
    if (!isQuiet) {
      loading.value = true
      error.value = undefined
    }
    try {
      const fetch = (number: number) => fetchPage({ page: number, size: pageSize })
      const { pages, failure } = isAppending
        ? { pages: [await fetch(asked)], failure: undefined }
        : await renewPages({ count: asked, fetchPage: fetch, getHeld: () => list.value, keyOf: getItemKey })
      if (!isCurrent() || (isQuiet && (failure !== undefined || removals > removalsBefore))) return
      // the rows behind have moved up meanwhile, so other pages hold them now
      if (removals > removalsBefore) return await (isAppending ? load(page.value + 1, true) : renew())
      let grown = isAppending ? { list: list.value, leftOut: state.leftOut, hasMore: true } : undefined
      for (const { list: items, leftOut, total } of pages) {
        grown = withPage(grown, { items: listOf(items), leftOut, total, pageSize, keyOf: getItemKey })
      }
      list.value = grown?.list ?? []
      state.leftOut = grown?.leftOut ?? 0
      if (failure !== undefined) throw failure // of one page: the others are renewed
      const last = pages[pages.length - 1]
      const isMore = hasShortPages && last && isMoreTold(last, asked, list.value.length + state.leftOut)
      hasMore.value = isMore ?? grown?.hasMore ?? true
      page.value = asked
      if (isAppending) isMoreWanted = false
      state.isFresh = false
      holdPlace()
    } catch (failure) {
      if (!isCurrent() || isQuiet) return
      error.value = failure
      if (!isAppending) state.isFresh = true
      log('error', '[usePagination] 加载失败:', failure)
    } finally {
      if (isCurrent() && !isQuiet) loading.value = false
    }
  }

  async function refresh(pages = 1): Promise<void> {
    hasMore.value = true
    await load(pages, false)
  }

  const pagesHeld = () =>
    Math.max(1, Math.ceil((list.value.length + state.leftOut) / pageSize), hasShortPages ? page.value : 0)

  /** For a page that is shown again: a list that grew under the buyer's finger must not fall back to its first rows. */
  async function renew(): Promise<void> {
    const held = list.value.length
    await refresh(pagesHeld())
    // the same rows again move nothing on the screen that could ask for more
    if (isMoreWanted && !error.value && list.value.length <= held) await loadMore()
  }

  async function loadMore(): Promise<void> {
    if (!hasMore.value) return
    isMoreWanted = list.value.length > 0 // also while a renewal runs, which goes on with it
    if (!loading.value) await (state.isFresh ? renew() : load(page.value + 1, true))
  }

  /** What has left the server's list leaves this one. The pages behind have moved up, so the next one follows the rows held. */
  function removeItems(isGone: (item: T) => boolean): void {
    const held = list.value.filter((item) => !isGone(item))
    if (held.length === list.value.length) return
    removals++
    list.value = held
    page.value = Math.floor((held.length + state.leftOut) / pageSize)
  }

  if (isOwn) onRenewal(() => loading.value || state.isFresh || load(pagesHeld(), false, true))
  if (immediate && list.value.length === 0) void load(1, false)

  return {
    list,
    loading,
    error,
    hasMore,
    page,
    refresh(): Promise<void> {
      isMoreWanted = false
      return refresh()
    },
    renew,
    loadMore,
    removeItems,
    reset: () => resetPagination(state),
  }
}
