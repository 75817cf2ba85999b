import { shallowRef } from 'vue'
import { oneAtATime } from '@/base/lateAnswers'
import { usePageState } from '@/base/navigation/pageState'
import { CATEGORY_REFRESH_INTERVAL, createPageRefreshGate } from '@/base/navigation/refreshGate'
import { log } from '@/host/log'
import { ENABLEMENT_ROOT_CATEGORY_ID, fetchCategoryTree, removeCategoryById, type CategoryNode } from './categories'

const fetchTree = oneAtATime(fetchCategoryTree)

let ahead: ReturnType<typeof fetchTree> | undefined

/** With the start of the app: the page that shows them is still to come then, and takes the answer. */
export function askForCategoriesAhead(): void {
  ahead = fetchTree()
  ahead.catch(() => {}) // the page tells it
}

/** The categories of goods, held once for all pages; services have a page of their own. */
export function useCategoryTree() {
  const categories = usePageState<CategoryNode[]>('categories', [])
  const categoryFailure = shallowRef<unknown>()
  const gate = createPageRefreshGate('categories', CATEGORY_REFRESH_INTERVAL)

  /** False after a failure; the categories of an earlier load stay. */
  async function loadCategories(): Promise<boolean> {
    const asked = ahead ?? fetchTree()
    ahead = undefined
    try {
      categories.value = removeCategoryById((await asked).categories, ENABLEMENT_ROOT_CATEGORY_ID)
      gate.markPageRefreshed()
      return true
    } catch (failure) {
      categoryFailure.value = failure
      log('error', '[Category] 获取买家端类目树失败:', failure)
      return false
    }
  }

  return { categories, categoryFailure, loadCategories, areCategoriesOld: gate.shouldRefreshPage }
}
