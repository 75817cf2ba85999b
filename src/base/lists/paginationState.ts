import { ref, shallowRef, type Ref, type ShallowRef } from 'vue'
import { toText } from '@/base/values'

/** What a paged list has loaded so far. Kept under a key it outlives its page. */
export interface PaginationState<T> {
  list: ShallowRef<T[]>
  loading: Ref<boolean>
  /** of the last load */
  error: ShallowRef<unknown>
  hasMore: Ref<boolean>
  /** the last page that was loaded */
  page: Ref<number>
  /** empty rows of the loaded pages, which are not in the list */
  leftOut: number
  /** the first page is still to come, since creation, the last reset or a refresh that failed */
  isFresh: boolean
  /** A load answers into the list only while this is what it was at its start. */
  generation: number
}

export const createPaginationState = <T>(): PaginationState<T> => ({
  list: shallowRef([]),
  loading: ref(false),
  error: shallowRef(),
  hasMore: ref(true),
  page: ref(1),
  leftOut: 0,
  isFresh: true,
  generation: 0,
})

const paginationStateCache = new Map<string, PaginationState<unknown>>()

export function keyedPaginationState<T>(key: string): PaginationState<T> {
  const state = paginationStateCache.get(key) ?? createPaginationState<unknown>()
  paginationStateCache.set(key, state)
  return state as PaginationState<T>
}

/** Empties the list; answers on their way are dropped. */
export function resetPagination(state: PaginationState<unknown>): void {
  state.generation++
  state.list.value = []
  state.page.value = 1
  state.leftOut = 0
  state.hasMore.value = true
  state.error.value = undefined
  state.loading.value = false
  state.isFresh = true
}

/** For a page that opens at the top: nobody looks at the further pages any more, and to renew them all takes long. */
export function keepFirstPage(state: PaginationState<unknown>, pageSize: number): void {
  if (state.list.value.length <= pageSize) return
  state.generation++
  state.loading.value = false
  state.list.value = state.list.value.slice(0, pageSize)
  state.page.value = 1
  state.leftOut = 0
  state.hasMore.value = true
}

/** An empty prefix resets every list that is kept. */
export function resetPaginationPrefix(prefix: string): void {
  for (const [key, state] of paginationStateCache) {
    if (key.startsWith(prefix)) resetPagination(state)
  }
}

interface PageToAdd<T> {
  items: T[]
  /** empty rows that came with them */
  leftOut?: number
  /** on the server; without it a full page means that there may be more */
  total?: unknown
  pageSize: number
  /** rows that move while the buyer scrolls come twice; the second one is dropped */
  keyOf?: (item: T) => unknown
}
interface HeldPages<T> {
  list: T[]
  leftOut?: number
}

/** The list after one more page; `held` is absent when the page is the first. */
export function withPage<T>(
  held: HeldPages<T> | undefined,
  { items, leftOut: empty = 0, total, pageSize, keyOf }: PageToAdd<T>,
) {
  // some servers send empty rows in the place of records, others beside them: a page holds no more than its size
  const leftOut = Math.min(empty, Math.max(0, pageSize - items.length))
  const textOf = (item: T) => toText(keyOf?.(item))
  const known = new Set(held?.list.map(textOf))
  const added = items.filter((item) => {
    const key = textOf(item)
    const isNew = !held || key === '' || !known.has(key)
    known.add(key)
    return isNew
  })
  const list = held ? [...held.list, ...added] : added
  const leftOutSoFar = (held?.leftOut ?? 0) + leftOut
  const isWhole = typeof total === 'number' && total >= 0 && list.length + leftOutSoFar >= total
  const isFull = items.length + leftOut >= pageSize && added.length + leftOut > 0
  return { list, leftOut: leftOutSoFar, hasMore: isFull && !isWhole }
}
