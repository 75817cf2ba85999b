/*
 * Holds the history and hot keywords of the search page and lets the buyer search or delete from
 * the history. Both lists are fetched again whenever the page shows. Marking a keyword merely
 * hides it from `visibleHistoryList`; `historyList` changes after the server has confirmed the
 * deletion. Fetching and deleting share `answers`, so that an older answer cannot put deleted
 * keywords back.
 */
import { computed, ref } from 'vue'
import { newestWins } from '@/base/lateAnswers'
import { goBack, openPage } from '@/base/navigation/router'
import { usePageLoading } from '@/base/navigation/usePageLoading'
import { sendChange } from '@/base/request/sendChange'
import { showFailure } from '@/base/request/showError'
import { log } from '@/host/log'
import { onPageShow } from '@/host/pages'
import { toast } from '@/host/ui'
import { deleteSearchHistory, fetchSearchDiscovery } from '@/shared/product/search'

/** What the buyer searched for before and what others search for now; the server keeps both. */
export function useSearchPage() {
  const keyword = ref('')
  const historyList = ref<string[]>([])
  const hotList = ref<string[]>([])
  /** There is an answer: only then is an empty history one. */
  const isKnown = ref(false)
  // Tells about the latest answer, while `isKnown` stays true once set: after a failed refresh the
  // earlier lists remain usable.
  const isFailed = ref(false)

  const isHistoryDeleteMode = ref(false)
  const isDeletingHistory = ref(false)
  const loading = usePageLoading()
  const pendingDeleteKeywords = ref<string[]>([])
  const visibleHistoryList = computed(() =>
    historyList.value.filter((one) => !pendingDeleteKeywords.value.includes(one)),
  )

  const answers = newestWins()

  async function refresh(): Promise<void> {
    const isCurrent = answers.start()
    // A failure is logged and leaves `found` empty, so the unawaited call on page show cannot
    // reject.
    const found = await fetchSearchDiscovery().catch((failure: unknown) =>
      log('error', '[搜索] 获取搜索历史接口失败:', failure),
    )
    // An outdated answer must change nothing, not even `isFailed` or the marks.
    if (!isCurrent()) return
    isFailed.value = !found
    if (found) {
      isKnown.value = true
      historyList.value = found.historyKeywords
      hotList.value = found.hotKeywords
    }
    resetHistoryDeleteMode()
  }
  onPageShow(() => void refresh())

  function search(text: string): void {
    // Blank text opens nothing. Other text goes on untrimmed; the result page trims it.
    if (!text.trim()) return
    keyword.value = text
    resetHistoryDeleteMode()
    void openPage('/pages/search/result', { keyword: text })
  }

  // --- deleting from the history: marked keywords go with "完成"

  function resetHistoryDeleteMode(): void {
    isHistoryDeleteMode.value = false
    pendingDeleteKeywords.value = []
  }

  async function deleteKeywords(keywords: string[], doneText: string): Promise<void> {
    // Set before the first wait, the flag turns away a second tap while a deletion runs.
    if (isDeletingHistory.value) return
    isDeletingHistory.value = true
    const hideLoading = loading('删除中...', { mask: true })
    try {
      await sendChange({
        of: 'search history',
        to: `without ${keywords.join()}`,
        send: () => deleteSearchHistory(keywords),
        // Done means that none of the keywords is left: for "奶油", a history of "黄油" and "糖" gives
        // true. No answer proves neither outcome, hence the throw.
        async isDone() {
          const found = await fetchSearchDiscovery()
          if (!found) throw new Error('没有搜索记录')
          return !keywords.some((one) => found.historyKeywords.includes(one))
        },
      })
      answers.cancel() // an answer under way still has them
      historyList.value = historyList.value.filter((one) => !keywords.includes(one))
      resetHistoryDeleteMode()
      toast({ title: doneText })
    } catch (failure) {
      log('error', '[搜索] 删除搜索历史失败:', failure)
      // Brings the hidden keywords back but stays in delete mode, so that the buyer can mark
      // again.
      pendingDeleteKeywords.value = []
      showFailure(failure, '删除失败，请重试')
    } finally {
      hideLoading()
      isDeletingHistory.value = false
    }
  }

  return {
    keyword,
    historyList,
    hotList,
    visibleHistoryList,
    isHistoryDeleteMode,
    isDeletingHistory,
    isKnown,
    isFailed,
    refresh,
    search,
    resetHistoryDeleteMode,
    enterHistoryDeleteMode(): void {
      isHistoryDeleteMode.value = true
    },
    markHistoryForDeletion(text: string): void {
      // A mark made during a deletion would be lost when that ends. The array is replaced, not
      // extended, as `deleteKeywords` still reads the one it was given after its waits.
      if (!isDeletingHistory.value) pendingDeleteKeywords.value = [...pendingDeleteKeywords.value, text]
    },
    async deletePendingHistory(): Promise<void> {
      if (pendingDeleteKeywords.value.length) await deleteKeywords(pendingDeleteKeywords.value, '已删除')
      else resetHistoryDeleteMode()
    },
    deleteAllHistory: () => deleteKeywords(historyList.value, '已清空'),
    back(): void {
      // In delete mode, going back first leaves the mode; the next time it leaves the page.
      if (isHistoryDeleteMode.value) resetHistoryDeleteMode()
      else void goBack()
    },
  }
}
