import { computed, ref } from 'vue'
import { newestWins } from '@/base/lateAnswers'
import { useCursorList } from '@/base/lists/useCursorList'
import { locationKey } from '@/base/place/region'
import { log } from '@/host/log'
import { onPageLoad, onPageShow, setQuery } from '@/host/pages'
import { useProductLocation } from '@/shared/address/useProductLocation'
import type { ProductSummary } from '@/shared/product/products'
import { requestShopProductsPage } from '@/shared/shop/shops'
import { parseShopId } from '../shell/shopIdentity'

const PAGE_SIZE = 10

/** The products of one shop that match the buyer's words, for the place where the buyer is. */
export function useShopSearch() {
  const { productLocation, initCurrentAddressFromLocation } = useProductLocation({
    onLatePlace: () => void (isShowing() && !results.isCurrent() && results.renew()),
  })
  const shopId = ref('')
  /** in the field */
  const keyword = ref('')
  /** last searched for; pages to come belong to them */
  const searched = ref<string>()
  /** that the shown rows belong to */
  const shownFor = ref<string>()

  const results = useCursorList<ProductSummary>(
    async (cursor) =>
      requestShopProductsPage({
        shopId: parseShopId(shopId.value),
        pageSize: PAGE_SIZE,
        cursor,
        keyword: searched.value,
        ...productLocation.value,
      }),
    { getKey: () => `${shopId.value}|${locationKey(productLocation.value)}`, logText: '[ShopSearch] 搜索失败:' },
  )

  const searches = newestWins()
  /** also while the phone looks for its place */
  const isSearching = ref(false)

  function search(words: string): Promise<void> {
    keyword.value = words
    setQuery({ shopId: shopId.value, keyword: words })
    return run(words)
  }

  /** The old rows stay until the new ones are there, or until it is clear that none will come. */
  async function run(words: string): Promise<void> {
    const isNewest = searches.start()
    if (hasFailed.value || !results.isCurrent()) {
      results.reset()
      shownFor.value = undefined
    }
    searched.value = words
    isSearching.value = true
    await initCurrentAddressFromLocation()
    if (!isNewest()) return
    do await results.reload()
    while (isNewest() && !results.isCurrent()) // the place has changed meanwhile
    if (!isNewest()) return
    isSearching.value = false
    if (!results.error.value) shownFor.value = words
  }
  /** the first page of what was searched for did not come */
  const hasFailed = computed(
    () => !isSearching.value && results.error.value !== undefined && shownFor.value !== searched.value,
  )

  const isShowing = () => searched.value !== undefined && !isSearching.value && !hasFailed.value

  onPageLoad((query) => {
    try {
      shopId.value = parseShopId(query.shopId)
    } catch (failure) {
      return log('warn', '[ShopSearch] 店铺参数无效:', failure) // the page says so
    }
    if (query.keyword) void search(query.keyword)
  })
  onPageShow(() => {
    if (isShowing() && !results.isCurrent()) void run(searched.value ?? '') // the buyer's address has changed
  })

  return {
    shopId,
    keyword,
    list: results.list,
    loading: computed(() => isSearching.value || results.loading.value),
    error: results.error,
    hasMore: results.hasMore,
    hasSearched: computed(() => searched.value !== undefined),
    hasFailed,
    search: (words: string) => (shopId.value ? search(words) : undefined),
    refresh: () => search(searched.value ?? ''),
    /** After a failed search the rows held are an older one's: only `refresh` leads on. */
    loadMore: async () => void (isShowing() && (await results.loadMore())),
  }
}
