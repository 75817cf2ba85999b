import { computed, ref, shallowRef } from 'vue'
import { newestForAll, newestWins } from '@/base/lateAnswers'
import { log } from '@/host/log'
import { totalBudgetOf } from './bookRules'
import { firstDays, noDayPages, readDayPages, type DayPages } from './dayGroups'
import { heldFor } from './heldFor'
import {
  currentLedgerMonth,
  fetchLedgerBillPage,
  fetchLedgerBudgets,
  fetchLedgerGroupedBillPage,
  fetchLedgerMonthlyStatistics,
  fetchLedgerPendingCount,
  fetchLedgerPendingGroups,
} from './ledgerApi'
import type {
  LedgerBill,
  LedgerBillSaveRequest,
  LedgerBillDayGroup,
  LedgerBillType,
  LedgerBudget,
  LedgerMonth,
  LedgerMonthlySummary,
  LedgerPendingGroup,
  LedgerPendingType,
} from './ledgerRecords'
import { toCents } from './money'
import type { LedgerSession } from './session'
import type { LedgerBooks } from './useLedgerBooks'

export const BILL_PAGE_SIZE = 20
/** as many as the home's overview shows */
const RECENT_BILLS = 3

const noPending = { orderCount: 0, refundCount: 0 }
const PENDING_COUNTS = { 1: 'orderCount', 2: 'refundCount' } as const

type Sums = Pick<LedgerMonthlySummary, 'incomeAmount' | 'expenseAmount'>

/** The sums of a day or a month after one of its bills is gone. */
function withoutBill<T extends Sums>(sums: T, { type, amount }: LedgerBill): T {
  const side = type === 1 ? 'incomeAmount' : 'expenseAmount'
  const left = { ...sums, [side]: (toCents(sums[side]) - toCents(amount)) / 100 }
  const [income, profit] = [toCents(left.incomeAmount), toCents(left.incomeAmount) - toCents(left.expenseAmount)]
  return { ...left, profitAmount: profit / 100, profitRate: income ? (profit / income) * 100 : 0 }
}

const isSameMonth = (a: LedgerMonth, b: LedgerMonth): boolean => a.year === b.year && a.month === b.month

/** What the home shows of the current book's month: sums, budget, bills, and what waits to be noted. */
export function useLedgerMonth(
  { takeGuard }: LedgerSession,
  { bookId }: LedgerBooks,
  { judge, outdateHome }: { judge: (failure: unknown) => void; outdateHome: () => void },
) {
  /** The buyer's choice. Without one the month follows the calendar: a bill of today is to be seen. */
  const chosenMonth = shallowRef<LedgerMonth>()
  const calendarMonth = shallowRef(currentLedgerMonth())
  const month = computed(() => chosenMonth.value ?? calendarMonth.value)

  /** True when another month is on show now. */
  function followCalendar(): boolean {
    const now = currentLedgerMonth()
    if (isSameMonth(now, calendarMonth.value)) return false
    calendarMonth.value = now
    return !chosenMonth.value
  }

  const monthKey = () => `${bookId.value} ${month.value.year}-${month.value.month}`

  /** What a load was started for. Its answer counts for that and nothing else. */
  function question() {
    const holds = takeGuard()
    return { holds, key: monthKey(), bookId: bookId.value, ...month.value }
  }

  // --- overview

  const summary = heldFor<LedgerMonthlySummary | undefined>(monthKey, undefined)
  let sumsAnswered = 0
  const budget = heldFor<LedgerBudget | undefined>(monthKey, undefined)
  const bills = heldFor<LedgerBill[]>(monthKey, [])
  /** The last day of the bills that were read, where it has more of them. */
  const cutDay = heldFor<LedgerBillDayGroup | undefined>(monthKey, undefined)
  const recentDays = computed(() =>
    firstDays(bills.value, RECENT_BILLS).map((day) => {
      const { billDate, incomeAmount, expenseAmount } = cutDay.value ?? day
      return billDate === day.billDate ? { ...day, incomeAmount, expenseAmount } : day
    }),
  )
  const pendingGroups = shallowRef<LedgerPendingGroup[]>([])
  const pendingMessageCount = shallowRef(noPending)
  const pendingCounts = newestWins()
  /** An older answer knows less than a newer one, and than what their own list has told since. */
  async function fetchPendingCount(): Promise<typeof noPending> {
    const isNewest = pendingCounts.start()
    const answer = await fetchLedgerPendingCount()
    return isNewest() ? answer : pendingMessageCount.value
  }

  /** Each part comes and fails for itself. */
  const overview = newestForAll(async (isNewest) => {
    followCalendar()
    const { holds, key, bookId: id, year, month: number } = question()
    const counts = () => holds() && isNewest()
    async function part<T>(
      name: string,
      answer: Promise<T>,
      take: (answer: T) => void,
      fail: (failure: unknown) => void = () => {},
    ) {
      try {
        const given = await answer
        if (counts()) take(given)
      } catch (failure) {
        if (!counts()) return
        fail(failure)
        judge(failure)
        log('warn', `[assistant] ${name}加载失败:`, failure)
      }
    }
    for (const held of [summary, budget, bills]) held.begin()
    await Promise.all([
      part(
        '当前月统计',
        fetchLedgerMonthlyStatistics(id, year, number),
        (answer) => {
          sumsAnswered++
          summary.take(key, answer)
        },
        (failure) => summary.fail(key, failure),
      ),
      part(
        '预算',
        fetchLedgerBudgets(id, year, number),
        (answer) => budget.take(key, totalBudgetOf(answer)),
        (failure) => budget.fail(key, failure),
      ),
      part('待入账分组', fetchLedgerPendingGroups(), (answer) => (pendingGroups.value = answer)),
      part(
        '待入账数量',
        fetchPendingCount(),
        (answer) => (pendingMessageCount.value = answer),
        () => (pendingMessageCount.value = noPending),
      ),
      part('账单列表', loadBills(), () => {}),
    ])
  })

  const billLoads = newestForAll(async (isNewest) => {
    const { holds, key, bookId: id, year, month: number } = question()
    const query = { bookId: id, pageNum: 1, billYear: year, billMonth: number }
    try {
      const { list } = await fetchLedgerBillPage({ ...query, pageSize: BILL_PAGE_SIZE })
      const date = list[BILL_PAGE_SIZE - 1]?.billDate
      const isCut = !!date && date === list[RECENT_BILLS - 1]?.billDate
      const dayQuery = { ...query, pageSize: 1, billDay: Number(date?.slice(-2)) }
      const cut = isCut ? (await fetchLedgerGroupedBillPage(dayQuery)).list[0] : undefined
      if (!holds() || !isNewest()) return
      bills.take(key, list)
      cutDay.take(key, cut)
    } catch (failure) {
      if (isNewest()) bills.fail(key, failure)
      throw failure
    }
  })

  /** Something on show may be older than what was asked for last. */
  const isOverviewStale = computed(() => [summary, budget, bills].some((held) => held.hasFailed))

  const loadOverview = async (): Promise<void> => (bookId.value ? overview.run() : undefined)
  const loadBills = async (): Promise<void> => (bookId.value ? billLoads.run() : undefined)

  /** When others wait now, nobody knows their sums until the next overview. */
  async function loadPendingCount(): Promise<void> {
    const holds = takeGuard()
    const answer = await fetchPendingCount()
    if (!holds()) return
    const { orderCount, refundCount } = pendingMessageCount.value
    pendingMessageCount.value = answer
    if (answer.orderCount === orderCount && answer.refundCount === refundCount) return
    pendingGroups.value = []
    outdateHome()
  }

  // --- the bills day by day

  const billFilterType = ref<LedgerBillType>()
  /** 1 from orders, 0 by hand */
  const billFilterSource = ref<0 | 1>()
  /** A book's own: those of another one would hide every bill. */
  const categoryFilter = heldFor<string[]>(() => bookId.value, [])
  const billFilterCategoryIds = computed(() => categoryFilter.value)
  const billSearchKeyword = ref('')
  const filters = computed(() => ({
    type: billFilterType.value,
    isOrderBill: billFilterSource.value,
    categoryIds: billFilterCategoryIds.value.length ? billFilterCategoryIds.value : undefined,
    keyword: billSearchKeyword.value || undefined,
  }))

  const groupedKey = () => monthKey() + JSON.stringify(filters.value)
  const groupedBills = heldFor<LedgerBillDayGroup[]>(groupedKey, [])
  /** How far they have been read. */
  const paging = heldFor<Omit<DayPages, 'days'>>(groupedKey, noDayPages)
  const hasMoreGroupedBills = computed(() => paging.value.page < paging.value.pages)
  /** The list has been opened: from then on it follows the month and the filters. */
  let isListOpen = false

  const groupedLoads = newestForAll(async (isNewest, reset: boolean) => {
    const { holds, bookId: id, year, month: number } = question()
    const key = groupedKey()
    const held = { ...paging.value, days: groupedBills.value }
    const query = { bookId: id, pageSize: BILL_PAGE_SIZE, count: true, billYear: year, billMonth: number }
    groupedBills.begin()
    try {
      // as many as were held: the buyer may be looking at the last of them
      const [known, upTo] = reset ? [noDayPages, held.page] : [held, held.page + 1]
      const { days, ...read } = await readDayPages(known, upTo, { ...query, ...filters.value }, isNewest)
      if (!holds() || !isNewest()) return
      isListOpen = true
      groupedBills.take(key, days)
      paging.take(key, read)
    } catch (failure) {
      if (isNewest()) {
        groupedBills.fail(key, failure)
        judge(failure)
      }
      throw failure
    }
  })

  async function loadGroupedBills(reset = true): Promise<void> {
    if (!bookId.value || (!reset && groupedLoads.isLoading.value)) return
    await groupedLoads.run(reset)
  }
  const followList = async () => {
    if (isListOpen || groupedLoads.isLoading.value) await loadGroupedBills()
  }

  async function setBillFilters(o: { type?: LedgerBillType; source?: 0 | 1; categoryIds?: string[] }): Promise<void> {
    billFilterType.value = o.type
    billFilterSource.value = o.source
    categoryFilter.take(bookId.value, o.categoryIds ?? [])
    await followList()
  }
  /** A deleted category would filter on unseen. */
  function dropFilterCategories(isGone: (category: { id: string }) => boolean): void {
    const left = billFilterCategoryIds.value.filter((id) => !isGone({ id }))
    if (left.length === billFilterCategoryIds.value.length) return
    categoryFilter.take(bookId.value, left)
    followList().catch(() => {}) // the list says so itself
  }
  async function setBillSearchKeyword(text?: string): Promise<void> {
    billSearchKeyword.value = text?.trim() ?? ''
    await followList()
  }
  async function setMonth(year: number, number: number): Promise<void> {
    followCalendar()
    const wanted = { year, month: number }
    chosenMonth.value = isSameMonth(wanted, calendarMonth.value) ? undefined : wanted
    await Promise.all([loadOverview(), followList()])
  }

  /**
   * Call it before a bill is deleted. Once it is gone on the server the result takes it and its money away here too,
   * whether or not the next load comes. Sums that have come meanwhile may lack it already: the next load tells.
   */
  function prepareDrop(gone: LedgerBill): () => void {
    const before = sumsAnswered
    return () => dropBill(gone, before === sumsAnswered)
  }
  function dropBill(gone: LedgerBill, isInSums: boolean): void {
    const sums = summary.value
    if (sums && isInSums && billOnShow(gone.id)) {
      const billCount = sums.billCount && sums.billCount - 1
      summary.take(monthKey(), { ...withoutBill(sums, gone), billCount })
    }
    correctLists(gone, (list) => list.filter(({ id }) => id !== gone.id))
  }

  /** As the buyer has just saved it, before the next load. On another day that load brings it. */
  function showChange(saved: LedgerBillSaveRequest & { id: string }): void {
    const before = billOnShow(saved.id)
    if (before?.billDate !== saved.billDate || before.type !== saved.type || before.bookId !== saved.bookId) return
    const less = { ...before, amount: (toCents(before.amount) - toCents(saved.amount)) / 100 }
    if (summary.value) summary.take(monthKey(), withoutBill(summary.value, less))
    correctLists(less, (list) =>
      list.map((bill) => (bill.id === saved.id ? { ...bill, ...saved, isOrderBill: false } : bill)),
    )
  }

  const billOnShow = (billId: string): LedgerBill | undefined =>
    [...bills.value, ...groupedBills.value.flatMap((day) => day.bills)].find(({ id }) => id === billId)

  /** `change` puts a list right that may hold the bill; `less` is what its day loses by that. */
  function correctLists(less: LedgerBill, change: (list: LedgerBill[]) => LedgerBill[]): void {
    if (bills.status === 'ready') bills.take(monthKey(), change(bills.value))
    if (cutDay.value?.billDate === less.billDate) cutDay.take(monthKey(), withoutBill(cutDay.value, less))
    if (groupedBills.status !== 'ready') return
    const days = groupedBills.value
      .map((day) =>
        day.bills.some(({ id }) => id === less.id) ? { ...withoutBill(day, less), bills: change(day.bills) } : day,
      )
      .filter((day) => day.bills.length)
    groupedBills.take(groupedKey(), days)
  }

  /** As their own list tells it: another phone may have taken some into a book. */
  function countPending(type: LedgerPendingType, count: number): void {
    pendingCounts.cancel()
    pendingMessageCount.value = { ...pendingMessageCount.value, [PENDING_COUNTS[type]]: count }
    pendingGroups.value = pendingGroups.value.filter((group) => group.type !== type || group.pendingCount === count)
  }
  /** Taken into a book: nothing offers them again, whether or not the next load comes. */
  const dropPending = (type: LedgerPendingType, count: number): void =>
    countPending(type, Math.max(0, pendingMessageCount.value[PENDING_COUNTS[type]] - count))

  function stop(): void {
    for (const loads of [overview, billLoads, groupedLoads]) loads.cancel()
  }

  function reset(): void {
    stop()
    for (const held of [summary, budget, bills, cutDay, groupedBills, paging, categoryFilter]) held.forget()
    isListOpen = false
    chosenMonth.value = undefined
    calendarMonth.value = currentLedgerMonth()
    pendingGroups.value = []
    pendingMessageCount.value = noPending
    billFilterType.value = billFilterSource.value = undefined
    billSearchKeyword.value = ''
  }

  return {
    month,
    monthKey,
    question,
    summary,
    budget,
    bills,
    recentDays,
    pendingGroups,
    pendingMessageCount,
    loading: overview.isLoading,
    groupedBills,
    groupedBillLoading: groupedLoads.isLoading,
    hasMoreGroupedBills,
    billFilterType,
    billFilterSource,
    billFilterCategoryIds,
    billSearchKeyword,
    loadOverview,
    loadBills,
    loadPendingCount,
    loadGroupedBills,
    isOverviewStale,
    followCalendar,
    followList,
    prepareDrop,
    showChange,
    countPending,
    dropPending,
    setBillFilters,
    dropFilterCategories,
    setBillSearchKeyword,
    setMonth,
    stop,
    reset,
  }
}
export type LedgerMonthState = ReturnType<typeof useLedgerMonth>
