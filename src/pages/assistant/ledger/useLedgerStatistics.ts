import { newestForAll } from '@/base/lateAnswers'
import { fetchLatestDays } from './dayGroups'
import { heldFor, type Held } from './heldFor'
import { fetchLedgerCategoryRanking, fetchLedgerMonthlyStatistics } from './ledgerApi'
import type { LedgerBillDayGroup, LedgerCategoryRanking, LedgerMonthlySummary } from './ledgerRecords'
import type { LedgerBooks } from './useLedgerBooks'
import type { LedgerMonthState } from './useLedgerMonth'

/** The month in figures. They are loaded together, and tell of the same moment. */
export function useLedgerStatistics(
  { bookId }: LedgerBooks,
  { monthKey, question }: Pick<LedgerMonthState, 'monthKey' | 'question'>,
  { judge }: { judge: (failure: unknown) => void },
) {
  /** The overview's sums may be older than the days and the ranking. */
  const summary = heldFor<LedgerMonthlySummary | undefined>(monthKey, undefined)
  const categoryRanking = heldFor<LedgerCategoryRanking>(monthKey, { income: [], expense: [] })
  /** The latest days with bills, each with its whole sums, whatever the list is filtered by. */
  const latestDays = heldFor<LedgerBillDayGroup[]>(monthKey, [])
  const figures = [summary, categoryRanking, latestDays]

  const loads = newestForAll(async (isNewest) => {
    const { holds, key, ...of } = question()
    for (const held of figures) held.begin()
    const ends = await Promise.allSettled([
      fetchLedgerMonthlyStatistics(of.bookId, of.year, of.month),
      fetchLedgerCategoryRanking(of.bookId, of.year, of.month),
      fetchLatestDays(of),
    ])
    if (!holds() || !isNewest()) return
    const hasNews = ends.some(({ status }) => status === 'fulfilled')
    function show<T>(held: Held<T>, end: PromiseSettledResult<T>): void {
      if (end.status === 'fulfilled') return held.take(key, end.value)
      if (hasNews) held.forget() // sums of before would contradict the days of now
      held.fail(key, end.reason)
    }
    show(summary, ends[0])
    show(categoryRanking, ends[1])
    show(latestDays, ends[2])
    const failed = ends.find((end) => end.status === 'rejected')
    if (!failed) return
    judge(failed.reason)
    throw failed.reason
  })

  return {
    summary,
    categoryRanking,
    latestDays,
    statisticsLoading: loads.isLoading,
    loadStatistics: async (): Promise<void> => (bookId.value ? loads.run() : undefined),
    stop: loads.cancel,
    reset(): void {
      loads.cancel()
      for (const held of figures) held.forget()
    },
  }
}
