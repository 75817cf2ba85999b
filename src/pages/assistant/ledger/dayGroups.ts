import { fetchLedgerGroupedBillPage } from './ledgerApi'
import type { LedgerBillDayGroup } from './ledgerRecords'

/** A day whose date the server leaves out is one of its own. */
export const dayKey = ({ billDate, bills }: LedgerBillDayGroup): string => billDate || `without date ${bills[0]?.id}`

/**
 * A page may end in the middle of a day: the next one brings the day again, with its other bills and the same sums. A
 * bill stands once, where the newer page has it.
 */
export function mergeDays(
  known: readonly LedgerBillDayGroup[],
  more: readonly LedgerBillDayGroup[],
): LedgerBillDayGroup[] {
  const newer = new Set(more.flatMap((day) => day.bills.map(({ id }) => id)))
  const byKey = new Map(
    known.map((day) => [dayKey(day), { ...day, bills: day.bills.filter(({ id }) => !newer.has(id)) }]),
  )
  for (const day of more) {
    const bills = [...(byKey.get(dayKey(day))?.bills ?? []), ...day.bills]
    byKey.set(dayKey(day), { ...day, bills })
  }
  return [...byKey.values()]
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
    const dated = answer.list.filter(({ billDate }) => billDate)
    days = mergeDays(days, dated)
    pages = answer.pages
  }
  return days.sort((a, b) => a.billDate.localeCompare(b.billDate)).slice(-CHART_DAYS)
}
