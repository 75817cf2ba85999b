import { computed, ref } from 'vue'
import { newestForAll, waitBriefly } from '@/base/lateAnswers'
import { DroppedError } from '@/base/request/droppedError'
import { sendChange } from '@/base/request/sendChange'
import { changedElsewhere } from '@/components/forms/changedElsewhere'
import { log } from '@/host/log'
import { totalBudgetOf } from '../ledger/bookRules'
import { heldFor } from '../ledger/heldFor'
import { createLedgerBudget, fetchLedgerBudgets, removeLedgerBudget, updateLedgerBudget } from '../ledger/ledgerApi'
import type { LedgerBudget, LedgerBudgetSaveRequest } from '../ledger/ledgerRecords'
import { toCents } from '../ledger/money'
import type { Ledger } from '../ledger/useLedger'

type BudgetAmount = Pick<LedgerBudgetSaveRequest, 'budgetType' | 'categoryId' | 'amount'>
export type KnownBudgets = Partial<BudgetAmount & { id: string }>[]

/** The budgets of the current book's month. */
export function useLedgerBudget(ledger: Pick<Ledger, 'books' | 'month'>) {
  const { bookId } = ledger.books
  const { month, monthKey, followCalendar, loadOverview } = ledger.month
  const budgets = heldFor<LedgerBudget[]>(monthKey, [])
  const totalBudget = computed(() => totalBudgetOf(budgets.value))
  const categoryBudgets = computed(() => budgets.value.filter(({ budgetType }) => budgetType === 2))

  const loads = newestForAll(async (isNewest) => {
    const asked = monthKey()
    budgets.begin()
    try {
      const answer = await fetchLedgerBudgets(bookId.value, month.value.year, month.value.month)
      if (isNewest()) budgets.take(asked, answer)
    } catch (failure) {
      if (isNewest()) budgets.fail(asked, failure)
      throw failure
    }
  })
  const load = async (): Promise<void> => (bookId.value ? loads.run() : undefined)

  const saving = ref(false)

  /**
   * Other phones set budgets too: the list is read right before each write, so that nothing is added beside what is
   * there. Once it is answered it is done, whether or not the list comes after it.
   */
  async function write(to: string, send: () => Promise<unknown>, isDone: () => boolean): Promise<boolean> {
    if (saving.value) return false
    saving.value = true
    const asked = monthKey()
    async function read(): Promise<void> {
      if (followCalendar()) throw new DroppedError() // the page tells of the new month: he is to see it first
      await load()
      if (asked !== monthKey()) throw new Error('账本已切换')
    }
    try {
      await sendChange({
        of: `ledger budgets ${asked}`,
        to,
        read,
        send,
        isDone: () => read().then(isDone),
      })
      await waitBriefly(load()).catch((failure: unknown) => log('error', '[assistant] 预算页加载失败:', failure))
      return true
    } finally {
      saving.value = false
      void loadOverview()
    }
  }

  /** A month has one total, and each category one budget. Phones that were at it in one moment may have made two. */
  const presentOnes = ({ budgetType, categoryId }: BudgetAmount) =>
    budgets.value.filter((one) => one.budgetType === budgetType && (budgetType === 1 || one.categoryId === categoryId))

  /**
   * `known`: the budget as its form was filled with it; what was changed here is added as it is sent. Another phone may
   * have changed the budget since, and nothing else takes the place of that.
   */
  async function save(wanted: BudgetAmount, known: KnownBudgets = []): Promise<boolean> {
    const { year: budgetYear, month: budgetMonth } = month.value
    const place = { bookId: bookId.value, budgetYear, budgetMonth }
    const [opened] = known
    let sent = wanted
    function putUpon({ amount, categoryId }: LedgerBudget): void {
      if (!opened) return
      const changedHere = changedElsewhere(wanted, [opened])
      sent = { ...wanted, ...changedElsewhere<Partial<BudgetAmount>>({ amount, categoryId }, known), ...changedHere }
      known.push(changedHere)
    }
    const put = () =>
      write(
        JSON.stringify(wanted),
        async () => {
          const present = budgets.value.find(({ id }) => id === opened?.id) ?? presentOnes(wanted)[0]
          if (present) putUpon(present)
          const others = presentOnes(sent).filter((one) => one !== present)
          const body = { ...place, ...sent }
          await (present ? updateLedgerBudget({ ...body, id: present.id }) : createLedgerBudget(body))
          // the other phone may be at this too; what is left is seen after it
          for (const other of others) await removeLedgerBudget(other.id).catch(() => {})
        },
        () => toCents(presentOnes(sent)[0]?.amount) === toCents(sent.amount),
      )
    const isSaved = await put()
    return isSaved && presentOnes(sent).length > 1 ? put() : isSaved
  }

  function remove(id: string): Promise<boolean> {
    const isGone = () => !budgets.value.some((one) => one.id === id)
    return write(`without ${id}`, async () => isGone() || removeLedgerBudget(id), isGone)
  }

  return {
    budgets,
    totalBudget,
    categoryBudgets,
    loading: loads.isLoading,
    saving,
    load,
    save,
    remove,
  }
}
