import { computed, ref, watch } from 'vue'
import type { PageQuery, PageResult } from '@/base/lists/paging'
import { usePagination } from '@/base/lists/usePagination'

const PAGE_SIZE = 10

interface FavoriteListOptions<T> {
  fetchPage: (query: PageQuery, keyword: string) => Promise<PageResult<T>>
  getKey: (item: T) => string
  /** what a removal is asked for */
  getId: (item: T) => string
  /** false: the buyer has taken it off, here or on another page */
  isFavorite: (item: T) => boolean
  /** false when it still is a favourite */
  takeOff: (id: string) => Promise<boolean>
}

/** One kind of favourites: its search, its pages, and what is being taken off. */
export function useFavoriteList<T>({ fetchPage, getKey, getId, isFavorite, takeOff }: FavoriteListOptions<T>) {
  const keyword = ref('')
  /** the one that the list was loaded with */
  const appliedKeyword = ref('')
  const removingIds = ref<string[]>([])

  const pages = usePagination<T>(
    ({ page, size }) => fetchPage({ pageNum: page, pageSize: size, count: true }, appliedKeyword.value),
    { pageSize: PAGE_SIZE, immediate: false, getItemKey: getKey, isOwn: true },
  )
  const { loading, error, hasMore } = pages
  const list = computed(() => pages.list.value.filter(isFavorite))

  async function loadMore(): Promise<void> {
    pages.removeItems((item) => !isFavorite(item))
    await pages.loadMore()
  }

  /** A list that was emptied goes on with what lies behind it. */
  async function fillUp(): Promise<void> {
    if (!list.value.length && hasMore.value && !error.value) await loadMore()
  }

  async function refresh(): Promise<void> {
    await pages.refresh()
    await fillUp()
  }

  async function renew(): Promise<void> {
    await pages.renew()
    await fillUp()
  }

  async function apply(text: string): Promise<void> {
    if (text !== appliedKeyword.value) pages.reset()
    appliedKeyword.value = text
    await refresh()
  }

  const isSearchLeft = computed(() => !keyword.value.trim() && appliedKeyword.value !== '' && !loading.value)
  watch(isSearchLeft, (isLeft) => isLeft && void apply(''))

  return {
    keyword,
    list,
    loading,
    error,
    hasMore,
    removingIds,
    refresh,
    renew,
    loadMore,

    /** False when there is nothing to search for, or while a load runs. */
    async search(text = keyword.value): Promise<boolean> {
      const wanted = text.trim()
      if (!wanted || loading.value) return false
      keyword.value = wanted
      await apply(wanted)
      return true
    },

    async remove(item: T): Promise<boolean> {
      const id = getId(item)
      if (!id || removingIds.value.includes(id)) return false
      removingIds.value = [...removingIds.value, id]
      const isOff = await takeOff(id).finally(() => {
        removingIds.value = removingIds.value.filter((one) => one !== id)
      })
      if (isOff) {
        pages.removeItems((one) => getId(one) === id)
        void fillUp()
      }
      return isOff
    },
  }
}
