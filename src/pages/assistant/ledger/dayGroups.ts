import { fetchLedgerGroupedBillPage } from './ledgerApi'
import type { LedgerBill, LedgerBillDayGroup, LedgerBillType, LedgerGroupedBillQuery } from './ledgerRecords'
import { addAmounts } from './money'

/** A day whose date the server leaves out is one of its own. */
export const dayKey = ({ billDate, bills }: LedgerBillDayGroup): string => billDate || `without date ${bills[0]?.id}`

/** What came in, or went out, on a day; absent where it has no such bill. */
export const dayAmount = ({ bills, incomeAmount, expenseAmount }: LedgerBillDayGroup, type: LedgerBillType) =>
  (type === 1 ? incomeAmount : expenseAmount) || (bills.some((bill) => bill.type === type) ? 0 : undefined)

/** The first `count` bills under their days, with the sums of all bills of these days. */
export function firstDays(bills: readonly LedgerBill[], count: number): LedgerBillDayGroup[] {
  const shown = bills.slice(0, count)
  return [...new Set(shown.map(({ billDate }) => billDate))].map((billDate) => {
    const ofDay = (bill: LedgerBill) => bill.billDate === billDate
    const sumOf = (type: LedgerBillType) =>
      addAmounts(bills.filter((bill) => ofDay(bill) && bill.type === type).map(({ amount }) => amount))
    return { billDate, incomeAmount: sumOf(1), expenseAmount: sumOf(2), bills: shown.filter(ofDay) }
  })
}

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

/** The first pages of a list of days. */
export interface DayPages {
  days: LedgerBillDayGroup[]
  /** the last one read, 0 for none */
  page: number
  pages: number
  total: number
}
export const noDayPages: DayPages = { days: [], page: 0, pages: 0, total: 0 }

/** side by side: a long month has twenty pages */
const AT_ONCE = 5
/** On a book that many write into at once the last try counts. */
const MOST_RESTARTS = 3

type DayQuery = Omit<LedgerGroupedBillQuery, 'pageNum'>

/** Another total says that bills have come or gone, and that the pages have shifted: what stood at their border is lost. */
async function readAnew(upTo: number, query: DayQuery, isWanted: () => boolean): Promise<DayPages> {
  for (let restarts = 0; ; restarts++) {
    let read = noDayPages
    let isWhole = true
    const isMore = () => read.page === 0 || (read.page < upTo && read.page < read.pages)
    while (isMore() && isWanted() && (isWhole || restarts === MOST_RESTARTS)) {
      const numbers = Array.from({ length: Math.min(AT_ONCE, upTo - read.page) }, (_, i) => read.page + 1 + i)
      const answers = await Promise.all(numbers.map((pageNum) => fetchLedgerGroupedBillPage({ ...query, pageNum })))
      const { pages = 0, total = 0 } = answers[answers.length - 1] ?? {}
      isWhole = answers.every((one) => one.total === total) && (read.page === 0 || read.total === total)
      const days = answers.reduce((known, { list }) => mergeDays(known, list), read.days)
      read = { days, page: Math.max(1, Math.min(pages, read.page + numbers.length)), pages, total }
    }
    if (isWhole || restarts === MOST_RESTARTS) return read
  }
}

/** Reads on from what is known to page `upTo`. Nobody looks at the answer once it is no longer wanted. */
export async function readDayPages(
  known: DayPages,
  upTo: number,
  query: DayQuery,
  isWanted: () => boolean = () => true,
): Promise<DayPages> {
  if (known.page) {
    const { list, pages, total } = await fetchLedgerGroupedBillPage({ ...query, pageNum: known.page + 1 })
    if (total === known.total) return { days: mergeDays(known.days, list), page: known.page + 1, pages, total }
  }
  return readAnew(Math.max(1, upTo), query, isWanted)
}

/** As many days as the chart shows. */
export const CHART_DAYS = 8
/** Only the days' sums are wanted: few long pages cost less than many short ones. */
const PAGE_SIZE = 100
/** A shop with thousands of bills a day sees fewer days. */
const MOST_PAGES = 5

export async function fetchLatestDays(of: {
  bookId: string
  year: number
  month: number
}): Promise<LedgerBillDayGroup[]> {
  let days: LedgerBillDayGroup[] = []
  for (let pageNum = 1, pages = 1; pageNum <= Math.min(pages, MOST_PAGES) && days.length < CHART_DAYS; pageNum++) {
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
