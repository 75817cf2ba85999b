import { computed, ref } from 'vue'
import { newestForAll } from '@/base/lateAnswers'
import { UnansweredError } from '@/base/request/request'
import { log } from '@/host/log'
import { totalBudgetOf } from '../ledger/bookRules'
import { heldFor } from '../ledger/heldFor'
import { createLedgerBudget, fetchLedgerBudgets, removeLedgerBudget, updateLedgerBudget } from '../ledger/ledgerApi'
import type { LedgerBudget, LedgerBudgetSaveRequest } from '../ledger/ledgerRecords'
import { toCents } from '../ledger/money'
import type { Ledger } from '../ledger/useLedger'

type BudgetAmount = Pick<LedgerBudgetSaveRequest, 'budgetType' | 'categoryId' | 'amount'>

/** The budgets of the current book's month. */
export function useLedgerBudget({ bookId, month, loadOverview }: Ledger) {
  const key = () => `${bookId.value} ${month.value.year}-${month.value.month}`
  const held = heldFor<LedgerBudget[]>(key, [])
  const budgets = held.value
  const totalBudget = computed(() => totalBudgetOf(budgets.value))
  const categoryBudgets = computed(() => budgets.value.filter(({ budgetType }) => budgetType === 2))

  const loads = newestForAll(async (isNewest) => {
    const asked = key()
    const answer = await fetchLedgerBudgets(bookId.value, month.value.year, month.value.month)
    if (!isNewest()) return
    held.take(asked, answer)
    isListOld = false
  })
  const load = async (): Promise<void> => (bookId.value ? loads.run() : undefined)

  const saving = ref(false)
  /** Something was sent since the list was read: what it holds now, nobody here knows. */
  let isListOld = false

  /**
   * Once it is answered it is done, whether or not the list comes after it. Without an answer the list tells; and before
   * the next write it is read again, so that nothing is added beside what is there.
   */
  async function write(send: () => Promise<unknown>, isDone: () => boolean): Promise<boolean> {
    if (saving.value) return false
    saving.value = true
    try {
      if (isListOld) await load()
      isListOld = true
      try {
        await send()
      } catch (failure) {
        if (!(failure instanceof UnansweredError)) throw failure
        await load().catch(() => {})
        if (isListOld || !isDone()) throw failure
        return true
      }
      await load().catch((failure: unknown) => log('error', '[assistant] 预算页加载失败:', failure))
      return true
    } finally {
      saving.value = false
      void loadOverview()
    }
  }

  /** A month has one total, and each category one budget: what is there is changed. */
  const presentOne = ({ budgetType, categoryId }: BudgetAmount) =>
    budgetType === 1 ? totalBudget.value : categoryBudgets.value.find((one) => one.categoryId === categoryId)

  function save(wanted: BudgetAmount, id?: string): Promise<boolean> {
    const asked = key()
    const body = { bookId: bookId.value, budgetYear: month.value.year, budgetMonth: month.value.month, ...wanted }
    return write(
      async () => {
        if (asked !== key()) throw new Error('账本已切换')
        const present = id ?? presentOne(wanted)?.id
        return present ? updateLedgerBudget({ ...body, id: present }) : createLedgerBudget(body)
      },
      () => toCents(presentOne(wanted)?.amount) === toCents(wanted.amount),
    )
  }

  const remove = (id: string): Promise<boolean> =>
    write(
      () => removeLedgerBudget(id),
      () => !budgets.value.some((one) => one.id === id),
    )

  return { budgets, totalBudget, categoryBudgets, loading: loads.isLoading, saving, load, save, remove }
}
