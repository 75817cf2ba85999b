/*
 * Shows the buyer's own jobs in tabs by state, each tab with its own paged list, and the counts
 * that go into the tab labels. Showing the page, a late change made elsewhere and a finished
 * action all lead to load, which resets the lists that are not on show and fetches the current one
 * together with the statistics. While operationId is set, neither another action nor a tab switch
 * begins.
 */
import { computed, ref, shallowRef, watch } from 'vue'
import { newestWins } from '@/base/lateAnswers'
import { usePagination } from '@/base/lists/usePagination'
import { usePullRefresh } from '@/base/lists/usePullRefresh'
import { openPage } from '@/base/navigation/router'
import { useOwnPage } from '@/base/navigation/useOwnPage'
import { isSilent } from '@/base/request/droppedError'
import { showReason } from '@/base/request/showError'
import { readStorage, removeStorage } from '@/base/storage'
import { RECRUITMENT_SUBMIT_RESULT_KEY } from '@/base/storageKeys'
import { onPageShow } from '@/host/pages'
import { toast } from '@/host/ui'
import { confirmJobAction } from '../jobActions'
import {
  fetchMyJobs,
  fetchMyJobStatistics,
  MY_JOB_FILTERS,
  type JobAction,
  type MyJobFilter,
  type RecruitmentJob,
  type RecruitmentStatistics,
} from '../jobs'
import { changedLate } from '../ownJobs'

const TABS: readonly { filter: MyJobFilter; text: string; count: keyof RecruitmentStatistics }[] = [
  { filter: 'all', text: '全部', count: 'totalCount' },
  { filter: 'pending', text: '待审核', count: 'pendingCount' },
  { filter: 'published', text: '已上架', count: 'onlineCount' },
  { filter: 'offline', text: '未上架', count: 'offlineCount' },
  { filter: 'rejected', text: '已驳回', count: 'rejectedCount' },
]

/**
 * Each tab keeps its state under its own key, and nothing is fetched on creation: the first load
 * comes from showNewest or switchFilter.
 */
const listOf = (filter: MyJobFilter) =>
  usePagination<RecruitmentJob>(
    ({ page, size }) => fetchMyJobs({ pageNum: page, pageSize: size, count: true, ...MY_JOB_FILTERS[filter] }),
    { immediate: false, stateKey: `recruitment:mine:${filter}`, getItemKey: ({ id }) => id, isOwn: true },
  )

/** The buyer's own jobs by their state. */
export function useRecruitmentMine() {
  const page = useOwnPage()
  const activeFilter = ref<MyJobFilter>('all')
  const lists = Object.fromEntries(TABS.map(({ filter }) => [filter, listOf(filter)])) as Record<
    MyJobFilter,
    ReturnType<typeof listOf>
  >
  const current = computed(() => lists[activeFilter.value])

  const statistics = shallowRef<RecruitmentStatistics>()
  const counts = newestWins()
  async function loadStatistics(): Promise<void> {
    const isNewest = counts.start()
    const answer = await fetchMyJobStatistics().catch(() => undefined)
    // A failed request arrives here as undefined and clears the counts, so the labels fall back to
    // their plain text. Only the newest request may write; a slow older answer is dropped.
    if (isNewest()) statistics.value = answer
  }

  /** What has changed may belong to another tab now. */
  async function load(how: 'refresh' | 'renew'): Promise<void> {
    // The reset lists are fetched again when their tab is opened, because switchFilter loads a
    // list that is empty.
    for (const list of Object.values(lists)) if (list !== current.value) list.reset()
    await Promise.all([current.value[how](), loadStatistics()])
  }
  const refresh = () => load('refresh')

  function showNewest(): void {
    // Both 0 and 1 have a meaning here, so a missing value must become NaN: Number(null) would be
    // 0 and pass for a submission. The key is removed once read, so the message appears a single
    // time.
    const submitted = Number(readStorage(RECRUITMENT_SUBMIT_RESULT_KEY) ?? NaN)
    if (submitted === 0 || submitted === 1) {
      removeStorage(RECRUITMENT_SUBMIT_RESULT_KEY)
      activeFilter.value = 'all'
      const next = submitted ? '审核通过后将自动上架' : '审核通过后可手动上架'
      toast({ title: `提交成功，${next}`, duration: 2600 })
    }
    void load('renew')
  }
  onPageShow(showNewest)
  // Covers a change that ends while this page is already in sight; if it isn't, the next showing
  // reloads anyway.
  watch(changedLate, () => page.isInSight() && showNewest())

  const pull = usePullRefresh(refresh, () => current.value)
  /** id of the job whose owner's action runs, "" for none */
  const operationId = ref('')

  async function performAction(job: RecruitmentJob, action: JobAction): Promise<void> {
    if (!job.id || operationId.value) return
    if (action === 'edit') return openPage('/pages/recruitment/publish', { id: job.id })
    operationId.value = job.id // from the tap on: the question is part of it
    try {
      const done = await confirmJobAction(job, action)
      if (!done) return
      toast({ title: done })
      // The deleted job leaves the list at once, without waiting for the reload below.
      if (action === 'delete') current.value.removeItems(({ id }) => id === job.id)
      await load('renew')
    } catch (failure) {
      if (isSilent(failure)) return
      showReason(failure, '操作失败，请重试')
      await load('renew') // the answer may be lost, and the action done
    } finally {
      operationId.value = ''
    }
  }

  return {
    activeFilter,
    tabs: computed(() =>
      TABS.map(({ filter, text, count }) => ({
        key: filter,
        label: `${text} ${statistics.value?.[count] ?? ''}`.trim(),
      })),
    ),
    current,
    refreshing: pull.isRefreshing,
    refreshWithIndicator: pull.pullDown,
    operationId,
    performAction,
    refresh,
    switchFilter(filter: MyJobFilter): void {
      // The running action reloads and edits whichever list is current when it ends, so the tab
      // must not change under it.
      if (operationId.value || filter === activeFilter.value) return
      activeFilter.value = filter
      if (!current.value.list.value.length) void current.value.refresh()
    },
  }
}
