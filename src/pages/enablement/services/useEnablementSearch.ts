/*
 * Searches the services by name below the root category, with the list and the place handling of
 * useServices. Page load, the buyer and clear() all go through search(), and only the submitted
 * words enter the query.
 */
import { computed, ref, watch } from 'vue'
import { onPageLoad, setQuery } from '@/host/pages'
import { ENABLEMENT_ROOT_CATEGORY_ID } from '@/shared/product/categories'
import { useServices } from './useEnablementPage'

/** Services by name. Nothing is searched for while the buyer types. */
export function useEnablementSearch() {
  const inputKeyword = ref('')
  const submittedKeyword = ref('')
  const products = useServices(
    () => ({ categoryId: ENABLEMENT_ROOT_CATEGORY_ID, spuName: submittedKeyword.value }),
    '[EnablementSearch] 获取赋能服务搜索结果失败:',
  )

  async function search(text: string): Promise<void> {
    const words = text.trim()
    inputKeyword.value = words
    // Only a search still running is spared; once it has ended, the same words are sent again, so
    // a failed one can be repeated.
    if (words === submittedKeyword.value && products.loading.value) return
    submittedKeyword.value = words
    setQuery(words ? { keyword: words } : {})
    products.reset()
    if (words) await products.reload()
  }
  onPageLoad(({ keyword }) => void (keyword && search(keyword)))
  watch(products.place, () => {
    if (submittedKeyword.value) products.followPlace()
  })

  return {
    inputKeyword,
    hasSubmittedSearch: computed(() => submittedKeyword.value !== ''),
    products,
    search,
    clear: () => search(''),
  }
}
