import { computed, ref } from 'vue'
import { newestWins } from '@/base/lateAnswers'
import { usePagination, type FetchedPage, type PageRequest } from '@/base/lists/usePagination'
import { usePageState } from '@/base/navigation/pageState'
import { CATEGORY_REFRESH_INTERVAL, createPageRefreshGate } from '@/base/navigation/refreshGate'
import { useAppStore } from '@/base/place/appStore'
import { showFailure } from '@/base/request/showError'
import { log } from '@/host/log'
import { onPageShow } from '@/host/pages'
import type { HomeCategory } from '@/shared/product/homeCategories'
import { getSupplierCategoryProducts, listLegacyCategories } from '@/shared/product/listing'
import { toProductId } from '@/shared/product/productFields'
import type { ProductSummary } from '@/shared/product/products'
import type { ShopIdentity } from '../shell/shopIdentity'
import { useSwipeOn } from './useSwipeOn'

const STATE = 'supplierProducts:'

/** What a shop sells, by the platform's categories. Choice and products outlive the page, until another shop's opens. */
export function useSupplierProducts({ getShop }: { getShop: () => ShopIdentity | undefined }) {
  const shownShopId = usePageState(`${STATE}shopId`, '')
  const categories = usePageState<HomeCategory[]>(`${STATE}categories`, [])
  /** "" stands for everything that the shop sells */
  const activeCategoryId = usePageState(`${STATE}activeCategoryId`, '')
  /** "" stands for all of the primary category */
  const activeSubCategoryId = usePageState(`${STATE}activeSubCategoryId`, '')
  /** Flips between 0 and 1 to bring the list back to its top. */
  const rightScrollTop = usePageState(`${STATE}rightScrollTop`, 0)
  const categoryLoading = ref(false)
  const categoryError = ref<unknown>()

  /** A supplier may have several shops, and only this one's goods count for its offers. */
  async function fetchPage({ page, size }: PageRequest): Promise<FetchedPage<ProductSummary>> {
    const { supplierId = '', shopId = '' } = getShop() ?? {}
    const categoryId = activeSubCategoryId.value || activeCategoryId.value
    const answer = await getSupplierCategoryProducts(supplierId, { page, size, categoryId: categoryId || undefined })
    const list = answer.list.filter((product) => !product.shopId || product.shopId === shopId)
    return { ...answer, list, leftOut: (answer.leftOut ?? 0) + answer.list.length - list.length }
  }

  const pages = usePagination<ProductSummary>(fetchPage, {
    pageSize: 10,
    immediate: false,
    stateKey: `${STATE}productPagination`,
    getItemKey: toProductId,
  })
  const { list, loading, error, hasMore } = pages

  /** A page may hold nothing but another shop's goods: then the next one follows at once. */
  async function loadOn(held: number): Promise<void> {
    while (list.value.length <= held && hasMore.value && !loading.value && !error.value) await pages.loadMore()
  }
  const products = {
    ...pages,
    refresh: () => pages.refresh().then(() => loadOn(0)),
    renew: () => pages.renew().then(() => loadOn(0)),
    async loadMore(): Promise<void> {
      const held = list.value.length
      await pages.loadMore()
      await loadOn(held)
    },
  }

  const subCategories = computed(() => categories.value.find(({ id }) => id === activeCategoryId.value)?.children ?? [])
  /** 0 is "全部" */
  const subIndex = computed(() => subCategories.value.findIndex(({ id }) => id === activeSubCategoryId.value) + 1)

  async function select(categoryId: string, subCategoryId = ''): Promise<void> {
    if (categoryId !== activeCategoryId.value || subCategoryId !== activeSubCategoryId.value) {
      await show(categoryId, subCategoryId)
    }
  }
  async function show(categoryId: string, subCategoryId: string): Promise<void> {
    activeCategoryId.value = categoryId
    activeSubCategoryId.value = subCategoryId
    rightScrollTop.value = 1 - rightScrollTop.value
    products.reset() // the old products never stand under the new name
    await products.refresh()
  }
  const selectSubAt = (index: number) => select(activeCategoryId.value, subCategories.value[index - 1]?.id)

  /** The next page; behind the last one the next sub-category, for a buyer who pulls on at this one's end. */
  async function forward(): Promise<void> {
    if (products.loading.value) return
    if (products.hasMore.value) await products.loadMore()
    else if (subIndex.value < subCategories.value.length) await selectSubAt(subIndex.value + 1)
  }

  const gate = createPageRefreshGate('/pages/supplier/products', CATEGORY_REFRESH_INTERVAL)
  async function reload(): Promise<void> {
    await products.refresh()
    if (!products.error.value) gate.markPageRefreshed()
    else if (products.list.value.length) showFailure(products.error.value, '加载失败，请重试')
  }

  const isRefreshing = ref(false)
  async function backward(): Promise<void> {
    if (isRefreshing.value) return // on a short list one pull down is a swipe too
    isRefreshing.value = true
    await (subIndex.value > 0 ? selectSubAt(subIndex.value - 1) : reload())
    isRefreshing.value = false
  }

  function chooseAll(): void {
    activeCategoryId.value = activeSubCategoryId.value = ''
    products.reset()
  }

  const treeLoads = newestWins()
  async function loadCategories(): Promise<boolean> {
    const isNewest = treeLoads.start()
    categoryLoading.value = true
    categoryError.value = undefined
    try {
      const answer = await listLegacyCategories()
      if (!isNewest()) return false
      categories.value = answer
      if (activeCategoryId.value && !answer.some(({ id }) => id === activeCategoryId.value)) chooseAll()
      return true
    } catch (failure) {
      log('error', '[SupplierProducts] 获取商品分类失败:', failure)
      if (isNewest()) categoryError.value = failure
      return false
    } finally {
      if (isNewest()) categoryLoading.value = false
    }
  }

  /** `wanted`: another page may name a category of either level. */
  async function load(wanted = ''): Promise<void> {
    const hasTree = await loadCategories()
    const primary = categories.value.find(
      ({ id, children }) => id === wanted || children.some((child) => child.id === wanted),
    )
    if (primary) await show(primary.id, primary.id === wanted ? '' : wanted)
    else await products.renew()
    const failure = categoryError.value ?? products.error.value
    if (hasTree && !failure) gate.markPageRefreshed()
    else if (categories.value.length && products.list.value.length)
      // else the page itself tells
      showFailure(failure, categoryError.value ? '分类加载失败' : '加载失败，请重试')
  }

  const app = useAppStore()
  onPageShow(() => {
    const shop = getShop()
    if (!shop) return
    const isOther = shop.shopId !== shownShopId.value
    shownShopId.value = shop.shopId
    if (isOther) chooseAll()
    const wanted = app.consumePendingCategoryId()
    if (isOther || wanted || gate.shouldRefreshPage()) void load(wanted)
  })

  const swipe = useSwipeOn({
    area: '#supplier-products',
    getKey: () => `${activeCategoryId.value}:${activeSubCategoryId.value}`,
    isBusy: () => products.loading.value || isRefreshing.value,
    onForward: forward,
    onBackward: backward,
  })

  return {
    categories,
    categoryLoading,
    categoryError,
    activeCategoryId,
    activeSubCategoryId,
    subCategories,
    rightScrollTop,
    products,
    isRefreshing,
    select,
    toggleSub: (id: string) => select(activeCategoryId.value, id === activeSubCategoryId.value ? '' : id),
    forward,
    backward,
    retry: () => void load(),
    ...swipe,
  }
}
