import { ref, shallowRef, type Ref, type ShallowRef } from 'vue'

/** What a paged list has loaded so far. Kept under a key it outlives its page. */
export interface PaginationState<T> {
  list: ShallowRef<T[]>
  loading: Ref<boolean>
  /** of the last load */
  error: ShallowRef<unknown>
  hasMore: Ref<boolean>
  /** the last page that was loaded */
  page: Ref<number>
  /** no page has come yet, since creation or the last reset */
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
  state.hasMore.value = true
  state.error.value = undefined
  state.loading.value = false
  state.isFresh = true
}

/** An empty prefix resets every list that is kept. */
export function resetPaginationPrefix(prefix: string): void {
  for (const [key, state] of paginationStateCache) {
    if (key.startsWith(prefix)) resetPagination(state)
  }
}
