import { computed, ref } from 'vue'
import { usePagination } from '@/base/lists/usePagination'
import { onPageLoad } from '@/host/pages'
import { getSupplierCategoryProducts, type ProductSort } from '@/shared/product/listing'
import { getProductSaleCount, toProductId } from '@/shared/product/productFields'
import type { ProductSummary } from '@/shared/product/products'

export type SortTab = 'recommend' | 'sales' | 'price'

/** The products of one of a supplier's categories, in four orders. */
export function useCategoryProducts({ getSupplierId }: { getSupplierId: () => string | undefined }) {
  let categoryId = ''
  const sortBy = ref<ProductSort>('DEFAULT')
  const salesDirection = ref<'asc' | 'desc'>('desc')

  const products = usePagination<ProductSummary>(
    async ({ page, size }) => {
      const supplierId = getSupplierId()
      if (!supplierId) throw new Error('店铺缺少店铺 ID')
      return getSupplierCategoryProducts(supplierId, { page, size, sortBy: sortBy.value, categoryId })
    },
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

  /** The server knows sales in one order only; the other one is made of the rows that are here. */
  const shown = computed(() =>
    activeSort.value === 'sales' && salesDirection.value === 'asc'
      ? [...products.list.value].sort((a, b) => getProductSaleCount(a) - getProductSaleCount(b))
      : products.list.value,
  )

  async function sort(tab: SortTab): Promise<void> {
    if (tab === 'sales') {
      salesDirection.value = activeSort.value === 'sales' && salesDirection.value === 'desc' ? 'asc' : 'desc'
      sortBy.value = 'SALES'
    } else if (tab === 'price') sortBy.value = sortBy.value === 'PRICE_ASC' ? 'PRICE_DESC' : 'PRICE_ASC'
    else sortBy.value = 'DEFAULT'
    products.reset()
    await products.refresh()
  }

  const isRefreshing = ref(false)
  async function refresh(): Promise<void> {
    isRefreshing.value = true
    await products.refresh()
    isRefreshing.value = false
  }

  return { products, shown, sortBy, salesDirection, activeSort, sort, isRefreshing, refresh }
}
