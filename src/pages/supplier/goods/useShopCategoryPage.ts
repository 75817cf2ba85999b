import { computed, ref, shallowRef } from 'vue'
import { newestWins } from '@/base/lateAnswers'
import { useCursorList } from '@/base/lists/useCursorList'
import { usePullRefresh } from '@/base/lists/usePullRefresh'
import { locationKey } from '@/base/place/region'
import { log } from '@/host/log'
import { useProductLocation } from '@/shared/address/useProductLocation'
import {
  getShopCategoryProducts,
  getShopDisplayCategories,
  type ShopCategoryProduct,
  type ShopDisplayCategory,
} from '@/shared/shop/shops'

const PAGE_SIZE = 10

const find = (categories: readonly ShopDisplayCategory[], id: string) =>
  categories.find((category) => category.id === id)

/** The categories that a shop has made itself, and the products of the chosen one for the buyer's place. */
export function useShopCategoryPage({ getShopId }: { getShopId: () => string | undefined }) {
  const { productLocation, initCurrentAddressFromLocation } = useProductLocation({ onLatePlace: renewForPlace })

  const categories = shallowRef<ShopDisplayCategory[]>([])
  const activePrimaryCategoryId = ref('')
  /** "" stands for all of the primary category */
  const activeSecondaryCategoryId = ref('')
  const activePrimaryCategory = computed(() => find(categories.value, activePrimaryCategoryId.value))
  const secondaryCategories = computed(() => activePrimaryCategory.value?.children ?? [])
  const categoryLoading = ref(false)
  const categoryError = shallowRef<unknown>()

  /** Flips between 0 and 1 to bring the list back to its top. */
  const productScrollTop = ref(0)
  const activeCategoryId = () => activeSecondaryCategoryId.value || activePrimaryCategoryId.value

  const products = useCursorList<ShopCategoryProduct & { id: string }>(
    async (cursor) => {
      const query = { displayCategoryId: activeCategoryId(), pageSize: PAGE_SIZE, cursor, ...productLocation.value }
      const page = await getShopCategoryProducts(query)
      return { ...page, list: page.list.map((product) => ({ ...product, id: product.spuId })) }
    },
    {
      getKey: () => `${activeCategoryId()} ${locationKey(productLocation.value)}`,
      logText: '[ShopCategory] 获取展示分类商品失败:',
    },
  )

  /** Once more when the place has changed meanwhile. */
  async function refreshProducts(): Promise<void> {
    if (!activeCategoryId()) return products.reset()
    do await products.reload()
    while (activeCategoryId() && !products.isCurrent())
  }

  /** The place was found while the buyer already looks at products. */
  function renewForPlace(): void {
    if (activeCategoryId() && !products.isCurrent()) void products.renew()
  }

  const categoryLoads = newestWins()
  let loadedShopId = ''

  /** True when the categories are there, and are still the ones that are wanted. */
  async function loadCategories(shopId: string): Promise<boolean> {
    const isNewest = categoryLoads.start()
    categoryLoading.value = true
    categoryError.value = undefined
    try {
      const answer = await getShopDisplayCategories(shopId)
      if (!isNewest()) return false
      categories.value = answer
      const primary = activePrimaryCategory.value ?? answer[0]
      activePrimaryCategoryId.value = primary?.id ?? ''
      if (!find(primary?.children ?? [], activeSecondaryCategoryId.value)) activeSecondaryCategoryId.value = ''
      loadedShopId = shopId
      return true
    } catch (failure) {
      log('error', '[ShopCategory] 获取店铺展示分类失败:', failure)
      if (!isNewest()) return false
      categoryError.value = failure
      if (shopId === loadedShopId) return false // what he was looking at stays
      categories.value = []
      activePrimaryCategoryId.value = ''
      activeSecondaryCategoryId.value = ''
      products.reset()
      return false
    } finally {
      if (isNewest()) categoryLoading.value = false
    }
  }

  /** What the shop and the place ask for: after a look at another page often nothing. */
  async function initialize(force = false): Promise<void> {
    const shopId = getShopId()
    if (!shopId) {
      categoryError.value = new Error('缺少店铺 ID')
      return products.reset()
    }
    const located = initCurrentAddressFromLocation()
    if (force || shopId !== loadedShopId || !categories.value.length) {
      if (await loadCategories(shopId)) await refreshProducts()
    } else if (!products.isCurrent()) await refreshProducts()
    void located.then(renewForPlace)
  }

  const { isRefreshing, pullDown } = usePullRefresh(
    () => initialize(true),
    () => (categoryError.value ? { list: categories, error: categoryError } : products),
  )
  async function refresh(): Promise<void> {
    if (!isRefreshing.value) await pullDown()
  }

  async function select(primaryId: string, secondaryId = ''): Promise<void> {
    if (primaryId === activePrimaryCategoryId.value && secondaryId === activeSecondaryCategoryId.value) return
    activePrimaryCategoryId.value = primaryId
    activeSecondaryCategoryId.value = secondaryId
    productScrollTop.value = 1 - productScrollTop.value
    await refreshProducts()
  }

  return {
    categories,
    activePrimaryCategoryId,
    activeSecondaryCategoryId,
    activePrimaryCategory,
    secondaryCategories,
    categoryLoading,
    categoryError,
    products: products.list,
    productLoading: products.loading,
    productError: products.error,
    productHasMore: products.hasMore,
    productScrollTop,
    isRefreshing,
    loadMoreStatus: computed(() => {
      if (products.error.value) return 'error'
      return products.loading.value || products.hasMore.value ? 'loading' : 'nomore'
    }),
    initialize,
    refresh,
    refreshProducts,
    loadMoreProducts: products.loadMore,
    selectPrimaryCategory: (category?: ShopDisplayCategory) => select(category?.id ?? ''),
    selectAllSecondaryCategories: () => select(activePrimaryCategoryId.value),
    selectSecondaryCategory: (category?: ShopDisplayCategory) => select(activePrimaryCategoryId.value, category?.id),
  }
}
