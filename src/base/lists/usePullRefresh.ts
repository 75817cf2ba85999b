import { ref, type Ref } from 'vue'
import { showFailure } from '@/base/request/showError'

interface Rows {
  list: Readonly<Ref<readonly unknown[]>>
  error: Readonly<Ref<unknown>>
}

/** The pull at the top of a list. When it fails the old rows stay and look like new ones, so the buyer is told. */
export function usePullRefresh(refresh: () => Promise<unknown>, getRows: () => Rows) {
  const isRefreshing = ref(false)
  return {
    isRefreshing,
    async pullDown(): Promise<void> {
      isRefreshing.value = true
      await refresh()
      isRefreshing.value = false
      const { list, error } = getRows()
      if (error.value && list.value.length) showFailure(error.value, '加载失败，请重试')
    },
  }
}
