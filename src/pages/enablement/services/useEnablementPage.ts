import { computed, ref, shallowRef, watch } from 'vue'
import { newestWins } from '@/base/lateAnswers'
import { useCursorList } from '@/base/lists/useCursorList'
import { locationKey } from '@/base/place/region'
import { log } from '@/host/log'
import { onPageLoad } from '@/host/pages'
import { useUserStore } from '@/shared/account/userStore'
import { hasValidAddressId } from '@/shared/address/savedAddress'
import { useProductLocation } from '@/shared/address/useProductLocation'
import {
  ENABLEMENT_ROOT_CATEGORY_ID,
  fetchCategoryTree,
  findCategoryById,
  requestCategoryProductsPage,
} from '@/shared/product/categories'
import type { ProductSummary } from '@/shared/product/products'

const PAGE_SIZE = 10

/** Services of one category for the buyer's place, or those whose name has the words. */
export function useServices(getQuery: () => { categoryId: string; spuName?: string }, logText: string) {
  const { productLocation, initCurrentAddressFromLocation } = useProductLocation()
  const products = useCursorList<ProductSummary>(
    (cursor) => requestCategoryProductsPage({ ...getQuery(), pageSize: PAGE_SIZE, cursor, ...productLocation.value }),
    {
      getKey: () => `${Object.values(getQuery()).join(' ')} ${locationKey(productLocation.value)}`,
      logText,
    },
  )
  const place = computed(() => locationKey(productLocation.value))
  onPageLoad(() => void initCurrentAddressFromLocation())

  /** An address that the buyer picks empties the list; a place that the phone has found takes no row from him. */
  function followPlace(): void {
    if (products.isCurrent()) return
    void (hasValidAddressId(useUserStore().currentAddress) ? products.reload() : products.renew())
  }
  return { ...products, place, followPlace }
}

/** The services that suppliers sell, by the categories below their own branch of the tree. */
export function useEnablementPage() {
  const categoryStatus = ref<'loading' | 'ready' | 'unavailable' | 'error'>('loading')
  const categoryError = shallowRef<unknown>()
  const categoryOptions = shallowRef<{ id: string; name: string }[]>([])
  const selectedCategoryId = ref<string>(ENABLEMENT_ROOT_CATEGORY_ID)
  const productScrollTop = ref(0)
  const products = useServices(() => ({ categoryId: selectedCategoryId.value }), '[Enablement] 获取赋能服务商品失败:')

  const loads = newestWins()
  async function loadCategories(): Promise<void> {
    const isNewest = loads.start()
    categoryStatus.value = 'loading'
    try {
      const { categories } = await fetchCategoryTree()
      if (!isNewest()) return
      const branch = findCategoryById(categories, ENABLEMENT_ROOT_CATEGORY_ID)
      if (!branch) return void (categoryStatus.value = 'unavailable')
      const children = branch.children.filter(({ id }) => id !== '')
      categoryOptions.value = [
        { id: ENABLEMENT_ROOT_CATEGORY_ID, name: '全部' },
        ...children.map(({ id, categoryName }) => ({ id, name: categoryName.trim() || '未命名分类' })),
      ]
      selectedCategoryId.value = ENABLEMENT_ROOT_CATEGORY_ID
      categoryStatus.value = 'ready'
      await products.reload()
    } catch (failure) {
      log('error', '[Enablement] 获取赋能服务分类失败:', failure)
      if (!isNewest()) return
      categoryError.value = failure
      categoryStatus.value = 'error'
    }
  }
  onPageLoad(() => void loadCategories())

  watch(products.place, () => {
    if (categoryStatus.value === 'ready') products.followPlace()
  })

  return {
    categoryStatus,
    categoryError,
    categoryOptions,
    selectedCategoryId,
    productScrollTop,
    products,
    loadCategories,
    select(id: string): void {
      if (id === selectedCategoryId.value) return
      selectedCategoryId.value = id
      productScrollTop.value = 1 - productScrollTop.value
      void products.reload()
    },
  }
}
