/*
 * Holds the paged list of public jobs and its keyword search. Typing changes the visible keyword
 * and restarts a timer; submitSearch trims the text, makes it the submitted keyword and reloads,
 * and it is the submitted keyword that page requests send. Pull-to-refresh reloads the same list.
 */
import { onScopeDispose, ref } from 'vue'
import { usePagination } from '@/base/lists/usePagination'
import { usePullRefresh } from '@/base/lists/usePullRefresh'
import { after } from '@/host/clock'
import { fetchPublicJobs, type RecruitmentJob } from '../jobs'

/** ms without a further letter until the words are searched for */
const TYPING_PAUSE = 350

/** The jobs that everybody sees. */
export function useRecruitmentJobList() {
  const keyword = ref('')
  const submittedKeyword = ref('')
  const jobs = usePagination<RecruitmentJob>(
    ({ page, size }) =>
      fetchPublicJobs({
        pageNum: page,
        pageSize: size,
        count: true,
        ...(submittedKeyword.value && { keyword: submittedKeyword.value }),
      }),
    { getItemKey: ({ id }) => id },
  )

  let cancelSearch = () => {}
  onScopeDispose(() => cancelSearch())

  /** Old jobs never stand under new words, whatever comes of the search. */
  function submitSearch(text = keyword.value): void {
    cancelSearch()
    const words = text.trim()
    // The same words are searched again only while the list is empty, so a search that failed or
    // found nothing can be repeated: " cook " after "cook" with jobs on show changes nothing.
    if (words === submittedKeyword.value && jobs.list.value.length) return
    submittedKeyword.value = words
    jobs.reset()
    void jobs.refresh()
  }

  const pull = usePullRefresh(jobs.refresh, () => jobs)

  return {
    keyword,
    submittedKeyword,
    jobs,
    refreshing: pull.isRefreshing,
    refreshWithIndicator: pull.pullDown,
    submitSearch,
    handleKeywordInput(text: string): void {
      keyword.value = text
      cancelSearch()
      cancelSearch = after(TYPING_PAUSE, () => submitSearch(text))
    },
    clearSearch(): void {
      keyword.value = ''
      submitSearch()
    },
  }
}
