import { computed } from 'vue'
import { toFiniteNumber } from '@/base/values'
import type { Ledger } from '../ledger/useLedger'

/** What there is to say about the month: a sum of nothing is no data, and not ¥0. */
export function useMonthFacts({ bills, summary }: Ledger) {
  const hasBill = (type: number) => bills.value.some((bill) => Number(bill.type) === type)
  const hasIncome = computed(() => hasBill(1) || toFiniteNumber(summary.value?.incomeAmount) !== 0)
  const hasExpense = computed(() => hasBill(2) || toFiniteNumber(summary.value?.expenseAmount) !== 0)
  const hasAny = computed(() => hasIncome.value || hasExpense.value || toFiniteNumber(summary.value?.billCount) > 0)
  /** For the rate of profit. */
  const hasMonth = computed(() => {
    if (bills.value.length) return true
    const { billCount, incomeAmount, expenseAmount, profitAmount } = summary.value ?? {}
    if (billCount != null) return toFiniteNumber(billCount) > 0
    return [incomeAmount, expenseAmount, profitAmount].some((amount) => toFiniteNumber(amount) !== 0)
  })
  return { hasIncome, hasExpense, hasAny, hasMonth }
}
export type MonthFacts = ReturnType<typeof useMonthFacts>
