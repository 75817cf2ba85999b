/*
 * Loads the bills of one day page by page and derives the totals, the list and the count from the
 * pages that have come. `openDay` starts over with page one, `loadDayBills(false)` adds the next
 * page, and `closeDay` drops what is still on its way. `paging` ties them together: page 0 means
 * that nothing has been answered yet.
 */
import { computed, ref } from 'vue'
import { newestWins } from '@/base/lateAnswers'
import { log } from '@/host/log'
import { mergeDays } from '../ledger/dayGroups'
import { fetchLedgerGroupedBillPage } from '../ledger/ledgerApi'
import type { LedgerBillDayGroup } from '../ledger/ledgerRecords'
import { toCents } from '../ledger/money'
import type { Ledger } from '../ledger/useLedger'
import { BILL_PAGE_SIZE } from '../ledger/useLedgerMonth'

/** One day of the chart, looked at closely. */
export function useDayBills({ bookId }: Ledger['books']) {
  const isDayOpen = ref(false)
  const day = ref('')
  const groups = ref<LedgerBillDayGroup[]>([])
  const dayLoading = ref(false)
  const dayError = ref('')
  const paging = ref({ page: 0, pages: 0, total: 0 })
  const hasMore = computed(() => paging.value.page < paging.value.pages)

  const dayGroup = computed(() => groups.value.find((one) => one.billDate === day.value) ?? groups.value[0])
  /** Without an answer they are unknown, and not ¥0. */
  const totals = computed(() => {
    // An answered day without bills passes this check and gets real zeros.
    if (!paging.value.page) return undefined
    const [income, expense] = [toCents(dayGroup.value?.incomeAmount), toCents(dayGroup.value?.expenseAmount)]
    return { income: income / 100, expense: expense / 100, profit: (income - expense) / 100 }
  })
  const dayBills = computed(() => groups.value.flatMap((one) => one.bills))

  /** Of the whole day, however many of them are here. */
  const billCount = computed(() => Math.max(paging.value.total, dayBills.value.length))

  const loads = newestWins()

  async function loadDayBills(reset: boolean): Promise<void> {
    const id = bookId.value
    // A reset may overtake a running load, since another day was opened; a further page has to
    // wait for the running one.
    if (!id || !day.value || (!reset && (dayLoading.value || !hasMore.value))) return
    const [billYear, billMonth, billDay] = day.value.split('-').map(Number)
    // A missing part is undefined, an unreadable one NaN and an empty one 0, so this refuses all
    // three.
    if (!billYear || !billMonth || !billDay) {
      dayError.value = '账单日期无效'
      return
    }
    const isNewest = loads.start()
    if (reset) {
      groups.value = []
      paging.value = { page: 0, pages: 0, total: 0 }
    }
    dayError.value = ''
    dayLoading.value = true
    // The page number moves on only with an answer, so a try after a failure asks for the same
    // page again.
    const pageNum = paging.value.page + 1
    try {
      const query = { bookId: id, pageNum, pageSize: BILL_PAGE_SIZE, count: true, billYear, billMonth, billDay }
      const answer = await fetchLedgerGroupedBillPage(query)
      // The book may have changed during the wait; its bills must not be mixed with those of
      // another.
      if (!isNewest() || id !== bookId.value) return
      groups.value = mergeDays(groups.value, answer.list)
      paging.value = { page: answer.pageNum, pages: answer.pages, total: answer.total }
    } catch (failure) {
      if (!isNewest()) return
      log('error', '[assistant] 加载当日账单失败:', failure)
      dayError.value = '账单加载失败，请重试'
    } finally {
      if (isNewest()) dayLoading.value = false
    }
  }

  function openDay(date: string): void {
    day.value = date
    isDayOpen.value = true
    void loadDayBills(true)
  }
  function closeDay(): void {
    loads.cancel()
    isDayOpen.value = false
    // The cancelled load leaves this flag alone, as it is no longer the newest.
    dayLoading.value = false
  }

  return { isDayOpen, day, totals, dayBills, billCount, dayLoading, dayError, hasMore, loadDayBills, openDay, closeDay }
}
export type DayBills = ReturnType<typeof useDayBills>
