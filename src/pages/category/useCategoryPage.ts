import { computed, ref } from 'vue'
import { useCursorList } from '@/base/lists/useCursorList'
import { usePageState } from '@/base/navigation/pageState'
import { CATEGORY_REFRESH_INTERVAL, createPageRefreshGate } from '@/base/navigation/refreshGate'
import { useSwipeBack } from '@/base/navigation/useSwipeBack'
import { useAppStore } from '@/base/place/appStore'
import { locationKey } from '@/base/place/region'
import { showFailure } from '@/base/request/showError'
import { onPageLoad, onPageShow } from '@/host/pages'
import { useProductLocation } from '@/shared/address/useProductLocation'
import {
  categoryIdText,
  findCategoryPath,
  requestCategoryProductsPage,
  topCategorySelection,
  type CategoryNode,
} from '@/shared/product/categories'
import type { ProductSummary } from '@/shared/product/products'
import { useCategoryTree } from '@/shared/product/useCategoryTree'
import { useTabBarBack } from '@/shared/tabBar/useTabBarBack'
import { usePullToNext } from './usePullToNext'

const PAGE = '/pages/category/index'
const PAGE_SIZE = 10

type Selection = ReturnType<typeof topCategorySelection>

/** "" in the second and third level stands for all of it. */
const selectionOf = ([top, sub, third]: CategoryNode[]): Selection => ({
  categoryId: categoryIdText(top),
  subCategoryId: categoryIdText(sub),
  thirdCategoryId: categoryIdText(third),
})
const lowestId = ({ categoryId, subCategoryId, thirdCategoryId }: Selection) =>
  thirdCategoryId || subCategoryId || categoryId
const nodeWith = (id: string, nodes: CategoryNode[]) => nodes.find((node) => node.id === id)

/** Three levels of categories and the products of the chosen one. Choice and products outlive the page. */
export function useCategoryPage() {
  const { categories, categoryFailure, loadCategories, areCategoriesOld } = useCategoryTree()
  const { productLocation, initCurrentAddressFromLocation } = useProductLocation({
    onLatePlace: () => void renewForPlace(),
  })
  const selection = usePageState<Selection>('category:selection', topCategorySelection(null))
  const categoryLoading = ref(true) // with the first show

  const subCategories = computed(() => nodeWith(selection.value.categoryId, categories.value)?.children ?? [])
  const thirdCategories = computed(() => nodeWith(selection.value.subCategoryId, subCategories.value)?.children ?? [])
  /** 0 is "全部" */
  const subIndex = computed(() => {
    const { subCategoryId } = selection.value
    return subCategories.value.findIndex(({ id }) => id === subCategoryId) + 1
  })

  const products = useCursorList<ProductSummary>(
    (cursor) => {
      const categoryId = lowestId(selection.value)
      return requestCategoryProductsPage({ pageSize: PAGE_SIZE, cursor, categoryId, ...productLocation.value })
    },
    {
      getKey: () => `${lowestId(selection.value)} ${locationKey(productLocation.value)}`,
      stateKey: 'category:products',
      logText: '[Category] 获取类目商品失败:',
    },
  )

  /** Once more when the place has changed meanwhile: a login that ends takes its address along. */
  async function reload(): Promise<void> {
    do await products.reload()
    while (!products.isCurrent())
  }

  /** The buyer has not asked for other products: those that he looks at stand until their successors are there. */
  async function renewForPlace(): Promise<void> {
    if (products.isCurrent()) return
    if (products.list.value.length) await products.renew()
    else if (!products.loading.value) await reload()
  }

  /** Flips between 0 and 1 to bring the list back to its top. */
  const rightScrollTop = ref(0)

  /** The category that the page was opened for, until one is chosen. */
  let wanted = ''

  function choose(next: Selection): void {
    if (lowestId(next) === lowestId(selection.value)) return
    selection.value = next
    rightScrollTop.value = 1 - rightScrollTop.value
  }
  async function select(next: Selection): Promise<void> {
    wanted = '' // the categories on the screen may be on their way anew
    choose(next)
    if (!products.isCurrent()) await reload()
  }
  const selectSubAt = (index: number) => {
    const subCategoryId = categoryIdText(subCategories.value[index - 1])
    return select({ ...selection.value, subCategoryId, thirdCategoryId: '' })
  }

  /** What the tree still has of the choice. */
  function repairedSelection(): Selection {
    const { categoryId, subCategoryId } = selection.value
    const path = [lowestId(selection.value), subCategoryId, categoryId]
      .map((id) => findCategoryPath(categories.value, id))
      .find(Boolean)
    return path ? selectionOf(path) : topCategorySelection(categories.value[0])
  }

  async function loadTree(): Promise<void> {
    categoryLoading.value = true
    await loadCategories()
    categoryLoading.value = false
  }

  // --- the life of the page

  const app = useAppStore()
  const { shouldRefreshPage, markPageRefreshed } = createPageRefreshGate(PAGE, CATEGORY_REFRESH_INTERVAL)
  const { showBack, consumeTabBarEntry, handleTabBarBack } = useTabBarBack(PAGE, true)
  const swipeBack = useSwipeBack({ onBack: () => void (showBack.value && handleTabBarBack()) })

  onPageLoad(({ categoryId = '' }) => {
    wanted = categoryId
  })
  onPageShow(() => {
    consumeTabBarEntry()
    const handedOver = app.consumePendingCategoryId()
    wanted ||= handedOver
    void load()
  })

  async function load(): Promise<void> {
    const isDue = shouldRefreshPage()
    const located = initCurrentAddressFromLocation()
    /** Both the categories and the phone's place may take long to come: another address's products don't wait for them. */
    const dropOthers = () => products.isCurrent() || products.reset()
    dropOthers()
    const chosen = wanted || selection.value.categoryId
    const isKnown = chosen ? findCategoryPath(categories.value, chosen) : categories.value.length
    if (!isKnown || areCategoriesOld()) await loadTree()
    if (!categories.value.length) return
    const path = wanted && findCategoryPath(categories.value, wanted)
    wanted = ''
    choose(path ? selectionOf(path) : repairedSelection())
    dropOthers()
    await located
    if (isDue || !products.isCurrent()) await reload()
    if (!products.error.value) markPageRefreshed()
  }

  // --- pulling on and back

  const isRefreshing = ref(false)
  async function refreshOrGoBack(): Promise<void> {
    if (isRefreshing.value) return // a long pull down is a short one too
    isRefreshing.value = true
    if (subIndex.value > 0) await selectSubAt(subIndex.value - 1)
    else {
      await reload()
      const { error, list } = products
      if (error.value && list.value.length) showFailure(error.value, '加载失败，请重试') // the old products look like new ones
    }
    isRefreshing.value = false
  }
  const pullToNext = usePullToNext({
    area: '#category-products',
    getChoice: () => lowestId(selection.value),
    hasNext: () =>
      !products.hasMore.value &&
      !products.error.value &&
      !products.loading.value &&
      subIndex.value < subCategories.value.length,
    onNext: () => selectSubAt(subIndex.value + 1),
    onBack: refreshOrGoBack,
  })

  return {
    categories,
    categoryFailure,
    categoryLoading,
    selection,
    subCategories,
    thirdCategories,
    subIndex,
    rightScrollTop,
    products,
    selectTop: (node?: CategoryNode) => select(topCategorySelection(node)),
    selectSubAt,
    selectThird: (node?: CategoryNode) => select({ ...selection.value, thirdCategoryId: categoryIdText(node) }),
    isRefreshing,
    refreshOrGoBack,
    retry: () => void load(),
    showBack,
    handleTabBarBack,
    ...swipeBack,
    ...pullToNext,
  }
}
