import { computed } from 'vue'
import type { Ledger } from '../ledger/useLedger'

/** What there is to say about the month: a sum of nothing is no data, and not ¥0. */
export function useMonthFacts({ bills, summary }: Pick<Ledger['month'], 'bills' | 'summary'>) {
  const hasBill = (type: number) => bills.value.some((bill) => bill.type === type)
  const hasIncome = computed(() => hasBill(1) || !!summary.value?.incomeAmount)
  const hasExpense = computed(() => hasBill(2) || !!summary.value?.expenseAmount)
  const hasAny = computed(() => hasIncome.value || hasExpense.value || !!summary.value?.billCount)
  /** For the rate of profit. */
  const hasMonth = computed(() => {
    if (bills.value.length) return true
    const { billCount, incomeAmount, expenseAmount, profitAmount } = summary.value ?? {}
    return !!(billCount ?? (incomeAmount || expenseAmount || profitAmount))
  })
  return { hasIncome, hasExpense, hasAny, hasMonth }
}
export type MonthFacts = ReturnType<typeof useMonthFacts>
