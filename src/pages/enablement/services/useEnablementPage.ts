/*
 * Loads the service categories and pages through the products of the selected one for the buyer's
 * place. useServices joins a cursor list to the product location; the search uses it too, with its
 * own query. On page load the tree is fetched, its answer sets the selection back to the root, and
 * only then are products asked for. Later a new selection or a changed place asks for them again.
 */
import { computed, ref, watch } from 'vue'
import { useCursorList } from '@/base/lists/useCursorList'
import { locationKey } from '@/base/place/region'
import { useAnswer } from '@/base/useAnswer'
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
      // The values are joined in the order of the query's properties: category 10 with the words 课
      // gives "10 课 " followed by the key of the place.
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
  const selectedCategoryId = ref<string>(ENABLEMENT_ROOT_CATEGORY_ID)
  const productScrollTop = ref(0)
  const products = useServices(() => ({ categoryId: selectedCategoryId.value }), '[Enablement] 获取赋能服务商品失败:')

  const {
    value: options,
    loading,
    failure: categoryError,
    reload: loadCategories,
  } = useAnswer(
    async () => {
      const branch = findCategoryById((await fetchCategoryTree()).categories, ENABLEMENT_ROOT_CATEGORY_ID)
      // Without the branch the page ends up 'unavailable' and not in 'error', and no products are
      // asked for.
      if (!branch) return []
      const children = branch.children.filter(({ id }) => id !== '')
      return [
        { id: ENABLEMENT_ROOT_CATEGORY_ID as string, name: '全部' },
        ...children.map(({ id, categoryName }) => ({ id, name: categoryName.trim() || '未命名分类' })),
      ]
    },
    {
      logText: '[Enablement] 获取赋能服务分类失败:',
      taken({ length }) {
        // A fresh tree may no longer hold the category chosen before, so the choice returns to 全部.
        // That entry is added whenever the branch exists, so the length is 0 only without a
        // branch.
        selectedCategoryId.value = ENABLEMENT_ROOT_CATEGORY_ID
        if (length) void products.reload()
      },
    },
  )
  const categoryOptions = computed(() => options.value ?? [])
  const categoryStatus = computed(() => {
    if (loading.value) return 'loading'
    if (categoryError.value) return 'error'
    return categoryOptions.value.length ? 'ready' : 'unavailable'
  })
  onPageLoad(() => void loadCategories())

  watch(products.place, () => {
    // Before the categories are ready a change of place needs no request, because their answer
    // loads the products for the place of that moment.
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
      // A ref set to the value it already has triggers nothing, so the position flips between 0
      // and 1: each selection is a change, and both values are practically the top.
      productScrollTop.value = 1 - productScrollTop.value
      void products.reload()
    },
  }
}
