import { listOf } from '@/base/lists/paging'
import { toFiniteNumber, toText } from '@/base/values'
import { fetchLedgerGroupedBillPage, type LedgerBillDayGroup } from './ledgerApi'

/**
 * A page may end in the middle of a day: the next one brings the day again, with its other bills and the same sums. A
 * bill stands once, where the newer page has it.
 */
export function mergeDays(
  known: readonly LedgerBillDayGroup[],
  more: readonly LedgerBillDayGroup[],
): LedgerBillDayGroup[] {
  const newer = new Set(more.flatMap((day) => listOf(day.bills).map(({ id }) => toText(id))))
  const byDate = new Map(
    known.map((day) => [day.billDate, { ...day, bills: day.bills.filter(({ id }) => !newer.has(toText(id))) }]),
  )
  for (const day of more) {
    const bills = [...(byDate.get(day.billDate)?.bills ?? []), ...listOf(day.bills)]
    byDate.set(day.billDate, { ...day, bills })
  }
  return [...byDate.values()]
}

/** As many days as the chart shows. */
export const CHART_DAYS = 8
/** Only the days' sums are wanted: few long pages cost less than many short ones. */
const PAGE_SIZE = 100

export async function fetchLatestDays(of: {
  bookId: string
  year: number
  month: number
}): Promise<LedgerBillDayGroup[]> {
  let days: LedgerBillDayGroup[] = []
  for (let pageNum = 1, pages = 1; pageNum <= pages && days.length < CHART_DAYS; pageNum++) {
    const query = {
      bookId: of.bookId,
      billYear: of.year,
      billMonth: of.month,
      pageNum,
      pageSize: PAGE_SIZE,
      count: true,
    }
    const answer = await fetchLedgerGroupedBillPage(query)
    days = mergeDays(days, listOf(answer?.list))
    pages = toFiniteNumber(answer?.pages)
  }
  return days.sort((a, b) => a.billDate.localeCompare(b.billDate)).slice(-CHART_DAYS)
}
