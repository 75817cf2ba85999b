import { computed, shallowRef } from 'vue'
import { usePageState } from '@/base/navigation/pageState'
import { log } from '@/host/log'
import { placeHolder } from '@/host/pages'
import type { CursorPage } from './paging'

interface CursorListState<T> {
  /** what the list was asked for */
  key: string
  list: T[]
  nextCursor: string | null
  hasMore: boolean
  /** the rows are still those of an earlier key */
  isOutdated: boolean
  loading: boolean
  error: unknown
}
export interface CursorListOptions {
  /**
   * Names what a load is for: the category, the place, the filters. A first page for anything else is dropped; a further
   * one belongs to the rows that are there.
   */
  getKey?: () => string
  /** keeps the list for the next page that asks with the same key, with the load that may be running */
  stateKey?: string
  /** written before a failure in the log */
  logText?: string
}

const nothingLoaded = (key = '') => ({
  key,
  list: [],
  nextCursor: null,
  hasMore: true,
  isOutdated: false,
  loading: false,
  error: undefined,
})

/** A list that grows by cursor. The newest load wins, and no record stands in it twice. */
export function useCursorList<T extends { id: string }>(
  fetchPage: (cursor: string | null) => Promise<CursorPage<T>>,
  { getKey = () => '', stateKey, logText = '[useCursorList] 加载失败:' }: CursorListOptions = {},
) {
  const state = stateKey
    ? usePageState<CursorListState<T>>(stateKey, nothingLoaded())
    : shallowRef<CursorListState<T>>(nothingLoaded())

  const holdPlace = placeHolder()

  const isCurrent = () => state.value.key === getKey()
  /** He stands at the end, and has not got the next page yet. */
  let isMoreWanted = false

  /** `atLeast` rows from the first page on, or the next page. */
  async function load(from: 'first' | 'next', { keeps = isCurrent(), atLeast = 0 } = {}): Promise<void> {
    const key = getKey()
    const before: CursorListState<T> = keeps ? state.value : nothingLoaded(key)
    const isOutdated = before.isOutdated || before.key !== key
    const asked = { ...before, key, isOutdated, loading: true, error: undefined }
    state.value = asked
    const settle = (loaded: Partial<CursorListState<T>>) => {
      if (state.value !== asked) return // a newer load, or nobody wants it any more
      state.value = { ...asked, loading: false, ...loaded }
    }
    try {
      let { list, nextCursor, hasMore } = from === 'first' ? nothingLoaded() : before
      do {
        const answer: CursorPage<T> = await fetchPage(nextCursor)
        list = withoutDoubles([...list, ...answer.list])
        nextCursor = answer.nextCursor
        hasMore = answer.hasMore
      } while (hasMore && list.length < atLeast && state.value === asked && getKey() === key)
      if (state.value === asked && list.length > before.list.length) isMoreWanted = false
      holdPlace()
      const isWanted = getKey() === key || from === 'next'
      settle(isWanted ? { list, nextCursor, hasMore, isOutdated: false } : {})
    } catch (error) {
      log('error', logText, error)
      settle({ error })
    }
  }

  // the same rows again move nothing on the screen that could ask for more
  const renew = () => load('first', { keeps: true, atLeast: state.value.list.length + Number(isMoreWanted) })

  return {
    list: computed(() => state.value.list),
    loading: computed(() => state.value.loading),
    error: computed(() => state.value.error),
    hasMore: computed(() => state.value.hasMore),
    /** false: the key has changed since the last load */
    isCurrent,
    /** From the first page. The same list stays on the screen until its successor is there; any other goes at once. */
    reload: () => load('first'),
    /** As many rows as are held, for a place found late say: these stay on the screen until all their successors are there. */
    renew,
    /**
     * The next page, or the first one when none is there, when the key has changed, or when a whole list could not be
     * refreshed. Dropped while a load runs.
     */
    async loadMore(): Promise<void> {
      const { loading, hasMore, error, list, isOutdated } = state.value
      if (!isCurrent()) return load('first')
      if (loading) return
      isMoreWanted = list.length > 0
      if (isOutdated) await renew()
      else if (hasMore || error) await load(list.length && hasMore ? 'next' : 'first')
    },
    reset(): void {
      state.value = nothingLoaded()
    },
  }
}

function withoutDoubles<T extends { id: string }>(list: T[]): T[] {
  const known = new Set<string>()
  return list.filter(({ id }) => {
    if (id && known.has(id)) return false
    known.add(id)
    return true
  })
}
