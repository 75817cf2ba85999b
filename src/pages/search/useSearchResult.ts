import { computed, ref } from 'vue'
import { useCursorList } from '@/base/lists/useCursorList'
import { searchRegionKey } from '@/base/place/region'
import { toFiniteNumber } from '@/base/values'
import { onPageLoad, onPageShow, setQuery } from '@/host/pages'
import { useProductLocation } from '@/shared/address/useProductLocation'
import type { ProductSort } from '@/shared/product/listing'
import type { ProductSummary } from '@/shared/product/products'
import { requestProductSearchPage } from '@/shared/product/search'

const PAGE_SIZE = 10

const sortNames = { DEFAULT: undefined, SALES: 'sales', PRICE_ASC: 'priceAsc', PRICE_DESC: 'priceDesc' }

const noFilter = { priceMin: '', priceMax: '', deliveryMethod: '', promotionType: '' }
export type SearchFilter = typeof noFilter

function priceRangeOf({ priceMin, priceMax }: SearchFilter): number[] | undefined {
  if (!priceMin && !priceMax) return undefined
  return [toFiniteNumber(priceMin), toFiniteNumber(priceMax || undefined, Number.MAX_SAFE_INTEGER)]
}

/** The products that match a keyword, for the place that the buyer has things sent to. */
export function useSearchResult() {
  const keyword = ref('')
  const submittedKeyword = ref('')
  const currentSort = ref<ProductSort>('DEFAULT')
  const filter = ref(noFilter)

  const { productRegion, productCoordinates, initCurrentAddressFromLocation } = useProductLocation({
    onLatePlace: () => void renewForPlace(),
  })
  const regionKey = () => searchRegionKey(productRegion.value, productCoordinates.value)

  const products = useCursorList<ProductSummary>(
    (cursor) =>
      requestProductSearchPage({
        pageSize: PAGE_SIZE,
        cursor,
        keyword: submittedKeyword.value,
        sort: sortNames[currentSort.value],
        ...productRegion.value,
        ...productCoordinates.value,
        priceRange: priceRangeOf(filter.value),
        deliveryMethod: filter.value.deliveryMethod,
        promotionType: filter.value.promotionType,
      }),
    {
      getKey: () => JSON.stringify([submittedKeyword.value, currentSort.value, filter.value, regionKey()]),
      logText: '[搜索结果] 获取商品列表失败:',
    },
  )

  const isLocating = ref(false)
  let loadedRegion: string | undefined

  async function refresh(): Promise<void> {
    if (!products.isCurrent()) products.reset() // a phone may take long to find its place
    isLocating.value = true
    await initCurrentAddressFromLocation()
    isLocating.value = false
    await load()
  }

  async function load(): Promise<void> {
    do {
      loadedRegion = regionKey()
      await products.reload()
    } while (loadedRegion !== regionKey()) // a login that ended meanwhile took its address along
  }

  /** The buyer has not asked for other products: those that he looks at stand until their successors are there. */
  async function renewForPlace(): Promise<void> {
    if (loadedRegion === regionKey()) return
    if (products.list.value.length) {
      loadedRegion = regionKey()
      await products.renew()
    } else if (!products.loading.value) await load()
  }

  async function submitSearch(text = keyword.value): Promise<void> {
    const wanted = text.trim()
    if (!wanted) return
    keyword.value = wanted
    submittedKeyword.value = wanted
    setQuery({ keyword: wanted })
    await refresh()
  }

  onPageLoad((query) => void submitSearch(query.keyword))
  onPageShow(() => {
    if (loadedRegion !== undefined && loadedRegion !== regionKey()) void refresh()
  })

  return {
    keyword,
    submittedKeyword,
    currentSort,
    filter,
    hasFilter: computed(() => Object.values(filter.value).some(Boolean)),
    products,
    loading: computed(() => products.loading.value || isLocating.value),
    refresh,
    submitSearch,
    async sortBy(sort: ProductSort): Promise<void> {
      if (sort === currentSort.value) return
      currentSort.value = sort
      await refresh()
    },
    resetFilter(): void {
      filter.value = noFilter
    },
    /** A filter left without "确定" must not empty a list that has come to its end. */
    async loadMore(): Promise<void> {
      if (products.hasMore.value || products.error.value) await products.loadMore()
    },
    /**
     * A filled list stays when the filter closes without "确定" and follows with its next page; an empty one would go on
     * saying that nothing was found.
     */
    async leaveFilter(): Promise<void> {
      if (submittedKeyword.value && !products.list.value.length) await products.loadMore()
    },
  }
}
