/*
 * Lists products with a limited-time promotion page by page, narrowed by what the link carries.
 * The loader reads the sort and the query at each request, so both have to be set before a
 * refresh.
 */
import { ref } from 'vue'
import { usePagination } from '@/base/lists/usePagination'
import { onPageLoad } from '@/host/pages'
import { searchProductsLegacy, type ListingQuery, type ProductSort } from '@/shared/product/listing'
import type { ProductSummary } from '@/shared/product/products'

const PAGE_SIZE = 6

/** Products at a special price for a while, of a category or matching a keyword if the link says so. */
export function useLimitedOffers() {
  const currentSort = ref<ProductSort>('DEFAULT')
  // Not a ref, as only the loader reads it.
  let query: Pick<ListingQuery, 'keyword' | 'categoryId'> = {}

  const offers = usePagination<ProductSummary>(
    ({ page, size }) =>
      searchProductsLegacy({ page, size, sortBy: currentSort.value, promotionType: 'LIMITED_TIME', ...query }),
    { pageSize: PAGE_SIZE, immediate: false, getItemKey: ({ id }) => id },
  )

  onPageLoad(({ keyword, categoryId }) => {
    // An empty parameter becomes undefined, the same as one that the link lacks.
    query = { keyword: keyword || undefined, categoryId: categoryId || undefined }
    void offers.refresh()
  })

  return {
    ...offers,
    currentSort,
    async sortBy(sort: ProductSort): Promise<void> {
      if (sort === currentSort.value) return
      currentSort.value = sort
      // The paging starts over, since pages in two different orders do not fit together.
      offers.reset()
      await offers.refresh()
    },
  }
}
