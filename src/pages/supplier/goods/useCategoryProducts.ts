/*
 * Loads a supplier's category page by page and re-sorts it by recommendation, sales or price.
 * `sort` sets the order and direction, empties the list and loads it anew; the page loader then
 * reads both. Rising sales are the exception: those pages are fetched from the end and turned
 * round here.
 */
import { computed, ref } from 'vue'
import { usePullRefresh } from '@/base/lists/usePullRefresh'
import { usePagination, type FetchedPage, type PageRequest } from '@/base/lists/usePagination'
import { onPageLoad } from '@/host/pages'
import { getSupplierCategoryProducts, type ListingPage, type ProductSort } from '@/shared/product/listing'
import { getProductSaleCount, toProductId } from '@/shared/product/productFields'
import type { ProductSummary } from '@/shared/product/products'

export type SortTab = 'recommend' | 'sales' | 'price'

/** The products of one of a supplier's categories, in four orders. */
export function useCategoryProducts({ getSupplierId }: { getSupplierId: () => string | undefined }) {
  // Set when the page loads, before the first request reads it.
  let categoryId = ''
  const sortBy = ref<ProductSort>('DEFAULT')
  // Has a meaning for sales alone; `sort` puts it back to 'desc' for the other tabs, as the loader
  // looks at nothing else to pick its way.
  const salesDirection = ref<'asc' | 'desc'>('desc')

  async function fetchPage({ page, size }: PageRequest): Promise<ListingPage> {
    const supplierId = getSupplierId()
    if (!supplierId) throw new Error('店铺缺少店铺 ID')
    return getSupplierCategoryProducts(supplierId, { page, size, sortBy: sortBy.value, categoryId })
  }

  // The first page in falling order: it tells the total and later serves as the last page in
  // rising order.
  let bestSellers: ListingPage | undefined

  /** The server knows sales in one order only. The other one begins at its last page, which the first one tells. */
  async function fetchFromLast({ page, size }: PageRequest): Promise<FetchedPage<ProductSummary>> {
    // Page 1 always asks anew, so a refresh gets a new total.
    const first = page > 1 && bestSellers ? bestSellers : await fetchPage({ page: 1, size })
    bestSellers = first
    // With 23 products in tens there are 3 pages, so 1, 2, 3 become 3, 2, 1. An empty category
    // still counts as one page.
    const number = Math.max(1, Math.ceil(first.total / size)) + 1 - page
    const { list } = number > 1 ? await fetchPage({ page: number, size }) : first
    // Sorts a copy, as the kept first page must stay as it came. Three rows on a page of ten leave
    // out 7.
    return {
      list: [...list].sort((a, b) => getProductSaleCount(a) - getProductSaleCount(b)),
      leftOut: size - list.length, // the last page is short, and here the first one
      total: first.total,
    }
  }

  const products = usePagination<ProductSummary>(
    (request) => (salesDirection.value === 'asc' ? fetchFromLast(request) : fetchPage(request)),
    { pageSize: 10, immediate: false, getItemKey: toProductId },
  )

  onPageLoad((query) => {
    categoryId = query.categoryId ?? ''
    if (getSupplierId()) void products.refresh()
  })

  const activeSort = computed((): SortTab => {
    if (sortBy.value === 'SALES') return 'sales'
    return sortBy.value === 'DEFAULT' ? 'recommend' : 'price'
  })

  async function sort(tab: SortTab): Promise<void> {
    salesDirection.value =
      tab === 'sales' && activeSort.value === 'sales' && salesDirection.value === 'desc' ? 'asc' : 'desc'
    if (tab === 'sales') {
      sortBy.value = 'SALES'
    } else if (tab === 'price') sortBy.value = sortBy.value === 'PRICE_ASC' ? 'PRICE_DESC' : 'PRICE_ASC'
    else sortBy.value = 'DEFAULT'
    // Empties the list first, so that rows in the old order do not stand under the new tab.
    products.reset()
    await products.refresh()
  }

  return {
    products,
    sortBy,
    salesDirection,
    activeSort,
    sort,
    ...usePullRefresh(products.refresh, () => products),
  }
}
