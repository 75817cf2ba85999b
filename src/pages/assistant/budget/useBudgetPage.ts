/*
 * Runs the page for a month's total budget and the budgets of single categories. `open` makes sure
 * of a book, loads the team's permissions, then fetches categories and budgets side by side; a
 * change of book or month starts it again. Both editors follow one path: they remember the budget
 * as the form was filled with it, check the amount, and pass both to `budget.save`, which merges
 * them with what other phones have set. An editor closes when the save is done and stays open with
 * its text when it fails.
 */
import { computed, ref, shallowRef, watch } from 'vue'
import { newestWins } from '@/base/lateAnswers'
import { redirectToLogin } from '@/base/login/authCoordinator'
import { useOwnPage } from '@/base/navigation/useOwnPage'
import { showReason } from '@/base/request/showError'
import { log } from '@/host/log'
import { onPageShow } from '@/host/pages'
import { modal, toast } from '@/host/ui'
import { useUserStore } from '@/shared/account/userStore'
import { budgetUse, isTeamBook } from '../ledger/bookRules'
import { heldFor } from '../ledger/heldFor'
import { currentLedgerMonth } from '../ledger/ledgerApi'
import type { LedgerBudget, LedgerCategory } from '../ledger/ledgerRecords'
import { getLedger } from '../ledger/useLedger'
import { readAmount } from '../record/amountKeys'
import { useLedgerBudget, type KnownBudgets } from './useLedgerBudget'

/** Share of the budget that is used, 0 to 100. */
export const budgetProgress = (budget: LedgerBudget): number => Math.min(100, Math.max(0, budgetUse(budget).percent))
/**
 * An overspent budget has 0 left, not a negative amount.
 */
export const budgetRemaining = (budget: LedgerBudget): number => Math.max(0, budgetUse(budget).left)

/** As the buyer would type it. */
const amountText = (budget: LedgerBudget | undefined): string => `${budget?.amount ?? ''}`

/** What may be spent in the month, in all and by category. */
export function useBudgetPage() {
  const ledger = getLedger()
  const { currentBook, bookId } = ledger.books
  const { month: shownMonth, followCalendar } = ledger.month
  const user = useUserStore()
  const { closeAfter } = useOwnPage()
  const budget = useLedgerBudget(ledger)
  const { totalBudget, categoryBudgets, saving } = budget

  const isTeam = computed(() => isTeamBook(currentBook.value))
  // Outside a team the budget can be edited freely; within one the team's permission decides.
  const editable = computed(() => !isTeam.value || ledger.team.canEditMonthlyBudget.value)

  /** The home may show another month than the present one, and the budget is that one's. */
  const monthName = computed(() => {
    const { year, month } = shownMonth.value
    const now = currentLedgerMonth()
    // In April 2026, December 2025 reads "2025年12月", March 2026 reads "3月", and April itself gives
    // an empty text.
    if (year !== now.year) return `${year}年${month}月`
    return month === now.month ? '' : `${month}月`
  })

  // --- loading

  /** They come last: with them the book's page is complete. */
  const categories = heldFor<LedgerCategory[]>(() => bookId.value, [])
  const expenseCategories = computed(() => categories.value)
  // The first part that isn't ready speaks for the page, categories before budgets; "ready" needs
  // both.
  const status = computed(
    () => [categories, budget.budgets].map((part) => part.status).find((one) => one !== 'ready') ?? 'ready',
  )
  const openFailure = computed(() => categories.failure ?? budget.budgets.failure)
  const opens = newestWins()

  async function open(): Promise<void> {
    const isNewest = opens.start()
    categories.begin()
    try {
      if (!(await ledger.books.ensureBook())) return
      await ledger.team.loadTeamContext()
      // The book or month may have changed during the waits; a newer `open` has then taken over
      // and this one must not show a message or close the page.
      if (!isNewest()) return
      if (!ledger.team.canViewMonthlyBudget.value) {
        // When the permissions failed to load, a missing permission proves nothing: that becomes a
        // failure of the page, not a refusal that closes it.
        if (ledger.team.hasTeamContextFailed.value) throw new Error('权限加载失败')
        toast({ title: '暂无预算查看权限' })
        closeAfter(300)
        return
      }
      // Noted before the wait, so the categories are filed under the book they were asked for.
      const id = bookId.value
      const [list] = await Promise.all([ledger.entries.loadCategories(1, true), budget.load()])
      // A category without a status is kept; just an explicit 0 removes it.
      const offered = list.filter((one) => one.type === 1 && one.status !== 0)
      if (isNewest()) categories.take(id, offered)
    } catch (failure) {
      if (!isNewest()) return
      categories.fail(bookId.value, failure)
      log('error', '[assistant] 预算页加载失败:', failure)
    }
  }
  onPageShow(() => {
    if (!user.isLoggedIn) redirectToLogin('/pages/assistant/budget')
    else if (followCalendar()) ledger.tellHome()
    else if (status.value !== 'ready') void open()
  })
  /** The buyer was put out of the team, say. */
  watch(bookId, (id, before) => {
    // The first book to arrive, or none at all, is no switch from one book to another.
    if (!id || !before) return
    // What was typed was meant for the former book, so both editors close. Their refs are declared
    // further down, which works because the watcher doesn't run during setup.
    totalEditing.value = editorVisible.value = false
    void open()
  })
  /** A new one has begun: it has budgets of its own, and what was typed is kept for them. */
  watch(
    () => shownMonth.value.month,
    () => {
      if (!user.isLoggedIn) return
      toast({ title: '已进入新的月份，请查看后再操作' })
      void open()
    },
  )

  // The fallback covers a budget whose category isn't among those offered, so that its row still
  // has a name.
  const categoryName = ({ categoryId }: LedgerBudget): string =>
    expenseCategories.value.find((one) => one.id === categoryId)?.name ?? `分类 #${categoryId}`

  function checkAmount(text: string): number | undefined {
    const amount = readAmount(text.trim())
    // The buyer is told here, so callers just stop on undefined.
    if (amount === undefined) toast({ title: '请输入正确的金额（最多两位小数）' })
    return amount
  }
  /** True when it is done. */
  async function run(write: Promise<boolean>, o: { done: string; what: string; failed: string }): Promise<boolean> {
    // The write is already under way when it is passed in. False covers both a failure, which is
    // told here, and a write that was not carried out.
    try {
      const isDone = await write
      if (isDone) toast({ title: o.done, icon: 'success' })
      return isDone
    } catch (failure) {
      log('error', `[assistant] ${o.what}失败:`, failure)
      showReason(failure, o.failed)
      return false
    }
  }

  // --- the month's total

  const totalEditing = ref(false)
  const totalInput = ref('')
  // `budget.save` appends to this array what it sends, so a retry after a lost answer must pass
  // the same array for its own change not to look like another phone's.
  let knownTotals: KnownBudgets = []

  function editTotal(): void {
    if (!editable.value || totalEditing.value) return
    totalInput.value = amountText(totalBudget.value)
    // A fresh array for each opening drops what earlier saves had appended.
    knownTotals = totalBudget.value ? [totalBudget.value] : []
    totalEditing.value = true
  }
  function cancelTotal(): void {
    if (!saving.value) totalEditing.value = false
  }
  async function saveMonthlyBudget(): Promise<void> {
    if (saving.value || !currentBook.value) return
    const amount = checkAmount(totalInput.value)
    if (amount === undefined) return
    const write = budget.save({ budgetType: 1, amount }, knownTotals)
    if (await run(write, { done: '预算已保存', what: '保存月度预算', failed: '保存失败，请重试' }))
      totalEditing.value = false
  }

  // --- budgets of single categories

  const editorVisible = ref(false)
  const editingBudget = shallowRef<LedgerBudget>()
  let knownBudgets: KnownBudgets = []
  const editorAmount = ref('')
  const editorCategoryId = ref('')
  const openedRowId = ref('')

  /** Each category has one budget. */
  const pickerCategories = computed(() =>
    expenseCategories.value.filter(
      ({ id }) =>
        id === editingBudget.value?.categoryId || !categoryBudgets.value.some(({ categoryId }) => categoryId === id),
    ),
  )

  function openBudgetEditor(edited?: LedgerBudget): void {
    if (!editable.value) return
    editingBudget.value = edited
    // The budget is remembered as it was on opening: its id finds it again even if another phone
    // has moved it to another category. A new budget has none to remember.
    knownBudgets = edited ? [edited] : []
    // a deleted category takes no budget: the buyer names another
    editorCategoryId.value = expenseCategories.value.find(({ id }) => id === edited?.categoryId)?.id ?? ''
    editorAmount.value = amountText(edited)
    editorVisible.value = true
  }
  function closeBudgetEditor(): void {
    if (!saving.value) editorVisible.value = false
  }
  async function saveCategoryBudget(): Promise<void> {
    if (saving.value || !currentBook.value) return
    const amount = checkAmount(editorAmount.value)
    if (amount === undefined) return
    if (!editorCategoryId.value) return toast({ title: '请选择支出分类' })
    const wanted = { budgetType: 2 as const, categoryId: editorCategoryId.value, amount }
    const write = budget.save(wanted, knownBudgets)
    if (await run(write, { done: '预算已保存', what: '保存预算', failed: '保存失败，请重试' }))
      editorVisible.value = false
  }

  /** The budget that the buyer is being asked about. */
  let asked = ''
  async function deleteBudget(gone: LedgerBudget): Promise<void> {
    // A second tap while the question is open is ignored, so there is one dialog at a time.
    if (saving.value || asked) return
    asked = gone.id
    openedRowId.value = ''
    const { confirm } = await modal({
      title: '删除分类预算',
      content: `确定删除“${categoryName(gone)}”预算吗？`,
      confirmText: '删除',
      confirmColor: '#ff4d4f',
    }).finally(() => (asked = ''))
    // Checked again, since a save may have begun while the question was open.
    if (!confirm || saving.value) return
    await run(budget.remove(gone.id), { done: '预算已删除', what: '删除预算', failed: '删除失败，请重试' })
  }

  return {
    isTeam,
    editable,
    status,
    openFailure,
    monthName,
    open,
    totalBudget,
    categoryBudgets,
    saving,
    categoryName,
    totalEditing,
    totalInput,
    editTotal,
    cancelTotal,
    saveMonthlyBudget,
    editorVisible,
    editingBudget,
    editorAmount,
    editorCategoryId,
    pickerCategories,
    openedRowId,
    openBudgetEditor,
    closeBudgetEditor,
    saveCategoryBudget,
    deleteBudget,
  }
}
