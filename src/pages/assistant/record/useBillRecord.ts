import { computed, onBeforeUnmount, onMounted, ref, shallowRef, watch } from 'vue'
import { formatDate } from '@/base/format'
import { newestWins } from '@/base/lateAnswers'
import { redirectToLogin } from '@/base/login/authCoordinator'
import { relaunchPage } from '@/base/navigation/router'
import { useOwnPage } from '@/base/navigation/useOwnPage'
import { saysNotThere } from '@/base/request/notThere'
import { RefusedError, UnansweredError, UnknownEndError } from '@/base/request/request'
import { showReason } from '@/base/request/showError'
import { useDraft } from '@/components/forms/useDraft'
import { useSubmit } from '@/components/forms/useSubmit'
import { after, now } from '@/host/clock'
import { onKeyboardHeight } from '@/host/device'
import { log } from '@/host/log'
import { back, onPageLoad, onPageShow } from '@/host/pages'
import { pickDate, toast } from '@/host/ui'
import { useUserStore } from '@/shared/account/userStore'
import { useNewBill } from '../ledger/billWrites'
import { isTeamBook } from '../ledger/bookRules'
import type { LedgerBill, LedgerBillSaveRequest, LedgerBillType } from '../ledger/ledgerRecords'
import { getLedger, LEDGER_HOME } from '../ledger/useLedger'
import { readAmount, typeAmount } from './amountKeys'
import { useOrderImport } from './useOrderImport'

const today = () => formatDate(now())
const isBillId = (text: string) => /^\d+$/.test(text) && text !== '0'

/** What a type of bill has to do with categories and orders: their types run the other way round. */
const SIDES = {
  2: { type: 1, orders: '购物订单', bill: '支出' },
  1: { type: 2, orders: '退款订单', bill: '收入' },
} as const

/** Right only together: an income's category takes no expense. */
const KIND = ['billType', 'categoryId'] as const

const formOf = ({ type = 2, amount, categoryId, remark, billDate }: LedgerBill) => ({
  billType: type,
  categoryId,
  amountText: `${amount}`,
  remark,
  billDate,
})

const OTHER_BOOK = '账单不属于当前账本'
class UneditableError extends Error {}

/** Notes what came in or went out, in a few taps. */
export function useBillRecord() {
  const ledger = getLedger()
  const { books, currentBook, bookId } = ledger.books
  const user = useUserStore()
  const ownPage = useOwnPage()

  const newBill = useNewBill({
    page: ownPage,
    isShared: (id) => isTeamBook(books.value.find((book) => book.id === id)),
  })
  /** Without a date it is one of "今天", the day on which it is saved. */
  const empty = { billType: 2 as LedgerBillType, categoryId: '', amountText: '', remark: '', billDate: '' }
  const draft = useDraft(empty, {
    asKept: (bill) => ({ ...bill, amountText: `${readAmount(bill.amountText)}`, remark: bill.remark.trim() }),
    unit: KIND,
    wish: newBill,
  })
  const { form, takeAnswer, takeRecord, putUpon, resumeDraft } = draft
  const { submitting, submitOnce } = useSubmit(draft, tellFailure)
  const side = computed(() => SIDES[form.value.billType])
  const editingBillId = ref('')

  // --- categories

  const categoryLoads = newestWins()
  const categoriesStatus = ref<'waiting' | 'ready' | 'failed'>('waiting')
  const categories = computed(() => ledger.entries.categories.value.filter((one) => one.type === side.value.type))
  const selectedCategory = computed(() => categories.value.find((one) => one.id === form.value.categoryId))

  const logCategories = (failure: unknown) => log('error', '[assistant] 分类加载失败:', failure)

  /** It was deleted, and the server takes no bill with it. */
  function askForCategory(): void {
    form.value.categoryId = ''
    if (editingBillId.value) toast({ title: '请选择记账分类' })
  }

  async function loadCategories(force = true): Promise<void> {
    const isNewest = categoryLoads.start()
    categoriesStatus.value = 'waiting'
    try {
      if (!bookId.value) await ledger.books.ensureBook() // he was put out of his only one, and no new one came
      await ledger.entries.loadCategories(side.value.type, force)
      if (!isNewest()) return
      categoriesStatus.value = 'ready'
      if (form.value.categoryId && !selectedCategory.value) askForCategory()
    } catch (failure) {
      if (!isNewest()) return
      categoriesStatus.value = 'failed'
      throw failure
    }
  }

  // --- orders that wait to be noted

  const pendingCount = computed(() => {
    const { orderCount, refundCount } = ledger.month.pendingMessageCount.value
    return side.value.type === 1 ? orderCount : refundCount
  })
  const orderTip = computed(() => `有${pendingCount.value}笔${side.value.orders}未入账，点击导入生成${side.value.bill}`)
  /** A hint at the top: nobody waits for it, and nobody is told when it doesn't come. */
  const loadPendingCount = () =>
    ledger.month
      .loadPendingCount()
      .catch((failure: unknown) => log('error', '[assistant] 待入账数量加载失败:', failure))
  const orderImport = useOrderImport(
    ledger,
    () => side.value.type,
    () => form.value.categoryId,
  )

  // --- opening

  let query: Record<string, string> = {}
  let initializing = false
  const initialized = ref(false)
  const failure = shallowRef<unknown>()
  /** Why the bill can't be changed, however often he tries. */
  const uneditableReason = computed(() => (failure.value instanceof UneditableError ? failure.value.message : ''))

  /** To the ledger, whether or not it lies below. */
  const leave = () => void back({ count: 1 }).catch(() => relaunchPage(LEDGER_HOME))

  async function fetchBill(id: string): Promise<LedgerBill> {
    const bill = await ledger.entries.getBill(id).catch((problem: unknown) => {
      if (saysNotThere(problem)) return null
      throw problem
    })
    if (!bill) throw new UneditableError('账单不存在')
    return bill
  }
  async function loadBill(id: string): Promise<LedgerBill> {
    const bill = await fetchBill(id)
    if (bill.bookId !== currentBook.value?.id) throw new UneditableError(OTHER_BOOK)
    if (bill.isOrderBill) throw new UneditableError('平台订单账单不支持修改')
    return bill
  }

  /** The bill's book as it was opened, and all that it was sent to since: he may go on in another one. */
  let knownBooks: string[] = []

  async function putUponPresent(id: string): Promise<void> {
    const present = await fetchBill(id).catch((problem: unknown) => {
      const mayHaveArrived = knownBooks.length > 1 && problem instanceof UnansweredError
      throw mayHaveArrived ? new UnknownEndError() : problem
    })
    if (!knownBooks.includes(present.bookId)) throw new UneditableError(OTHER_BOOK) // moved by another phone
    putUpon(formOf(present))
    if (!selectedCategory.value) await loadCategories()
  }

  async function initRecordPage(): Promise<void> {
    if (initializing || initialized.value) return
    if (!user.isLoggedIn) return void redirectToLogin('/pages/assistant/record')
    initializing = true
    failure.value = undefined
    const id = (query.billId ?? query.id ?? '').trim()
    try {
      await ledger.books.ensureBook()
      const bill = isBillId(id) ? await loadBill(id) : undefined
      if (bill) {
        editingBillId.value = bill.id
        knownBooks = [bill.bookId]
        takeRecord(formOf(bill))
      }
      resumeDraft(bill ? `bill ${bill.id}` : `new bill ${form.value.billType}`)
      const loading = loadCategories()
      if (categories.value.length)
        loading.catch(logCategories) // those of the last time will do until then
      else await loading
      initialized.value = true
    } catch (problem) {
      failure.value = problem
      log('error', '[assistant] 记一笔页面初始化失败:', problem)
      if (id && !(problem instanceof UnansweredError)) ledger.tellHome() // it may be gone, and should not stay there
    } finally {
      initializing = false
    }
  }

  onPageLoad((given) => {
    query = given
    if (query.type === 'income') takeAnswer({ billType: 1 })
  })
  onPageShow(() => {
    followToday()
    if (user.isLoggedIn) void loadPendingCount()
    if (!initialized.value) return void initRecordPage()
    // only asks when they were changed meanwhile
    loadCategories(false).catch(logCategories)
  })

  /** Another book has other categories, and the entry goes on there. */
  watch(bookId, async (id, before) => {
    if (!id || !before) return
    if (!initialized.value) return failure.value ? initRecordPage() : undefined
    form.value.categoryId = ''
    await loadCategories().catch((failure: unknown) =>
      log('error', '[assistant] 切换账本后的待入账数量加载失败:', failure),
    )
  })

  // --- entering

  const entryPanelVisible = computed(() => initialized.value && bookId.value !== '' && form.value.categoryId !== '')
  const { remarkFocused, keyboardVisible, hideKeyboard } = useRemarkKeyboard()

  async function switchBillType(type: LedgerBillType): Promise<void> {
    if (submitting.value || type === form.value.billType) return
    form.value.billType = type
    form.value.categoryId = ''
    hideKeyboard()
    void loadPendingCount()
    try {
      await loadCategories()
    } catch (failure) {
      log('error', '[assistant] 切换记账类型失败:', failure)
      showReason(failure, '分类或待入账数量加载失败，请重试')
    }
  }

  function selectRecordCategory(id: string): void {
    if (submitting.value) return
    const isChosen = id === form.value.categoryId
    form.value.categoryId = isChosen ? '' : id
    if (isChosen) hideKeyboard()
  }

  function pressAmountKey(key: string): void {
    if (!submitting.value) form.value.amountText = typeAmount(form.value.amountText, key)
  }

  const shownToday = ref(today())
  /** Midnight may pass over an open form, and the month with it: only a day that he has chosen stays. */
  const followToday = () => void (shownToday.value = today())
  const billDate = computed(() => form.value.billDate || (editingBillId.value ? '' : shownToday.value))
  const recordDateLabel = computed(() => {
    const [year, month, day] = billDate.value.split('-')
    if (billDate.value === shownToday.value) return '今天'
    if (!year || !month || !day) return billDate.value
    return shownToday.value.startsWith(`${year}-`) ? `${month}月${day}日` : `${year}/${month}/${day}`
  })
  async function pickRecordDate(): Promise<void> {
    followToday()
    form.value.billDate = (await pickDate({ value: billDate.value })) ?? form.value.billDate
  }

  // --- saving

  watch([bookId, selectedCategory, billDate], ([id, category, billDate]) => {
    if (!id || !category || editingBillId.value) return
    const { billType: type, categoryId } = form.value
    newBill.prepare({ bookId: id, type, categoryId, billDate, amount: 0, isOrderBill: 0 })
  })

  function readBill(): LedgerBillSaveRequest | string {
    const { billType, categoryId, amountText, remark } = form.value
    const amount = readAmount(amountText)
    if (!bookId.value) return '请选择账本'
    if (!categoryId) return '请选择记账分类'
    if (amount === undefined) return '请输入正确的金额（最多两位小数）'
    if (!billDate.value) return '请选择日期'
    const { name: categoryName, image: categoryIcon } = selectedCategory.value ?? {}
    return {
      bookId: bookId.value,
      categoryId,
      categoryName,
      categoryIcon,
      billDate: billDate.value,
      amount,
      type: billType,
      isOrderBill: 0,
      remark: remark.trim() || undefined,
    }
  }

  function tellFailure(problem: unknown): void {
    ledger.tellHome() // without an answer it may stand there all the same
    log('error', '[assistant] 保存账单失败:', problem)
    if (problem instanceof UneditableError) {
      initialized.value = false
      failure.value = problem
      return
    }
    showReason(problem, '保存失败，请重试')
    if (problem instanceof RefusedError) loadCategories().catch(logCategories) // the chosen one may be gone
  }

  async function saveLedgerBill(): Promise<void> {
    if (ledger.entries.saving.value || !initialized.value) return
    followToday()
    const entered = readBill()
    if (typeof entered === 'string') return toast({ title: entered })
    await submitOnce(async () => {
      const id = editingBillId.value || undefined
      if (id) await putUponPresent(id)
      const bill = readBill()
      if (typeof bill === 'string') throw new Error(bill)
      knownBooks.push(bill.bookId)
      if (!(await ledger.entries.saveBill({ ...bill, id }, newBill.make))) return false
      if (id) ledger.month.showChange({ ...bill, id })
      ledger.tellHome()
      toast({ title: id ? '修改成功' : '保存成功', icon: 'success' })
      ownPage.closeAfter(350)
      return true
    })
  }

  return {
    form,
    editingBillId,
    currentBook,
    side,
    /** A login that ends takes the categories away. */
    initialized: computed(() => initialized.value && user.isLoggedIn),
    failure,
    uneditableReason,
    leave,
    initRecordPage,
    categories,
    categoriesStatus,
    selectedCategory,
    loadCategories,
    selectRecordCategory,
    switchBillType,
    pendingCount,
    orderTip,
    orderImport,
    ledgerSaving: ledger.entries.saving,
    entryPanelVisible,
    submitting,
    pressAmountKey,
    recordDateLabel,
    pickRecordDate,
    saveLedgerBill,
    remarkFocused,
    keyboardVisible,
    hideKeyboard,
  }
}

/** While a remark is typed the phone's keyboard takes the keypad's place. */
function useRemarkKeyboard() {
  const remarkFocused = ref(false)
  const keyboardVisible = ref(false)
  let cancelHiding = () => {}

  function hideKeyboard(): void {
    remarkFocused.value = keyboardVisible.value = false
  }
  function handleKeyboardHeight({ height }: { height: number }): void {
    cancelHiding()
    if (height > 0) keyboardVisible.value = true
    else cancelHiding = after(200, hideKeyboard) // some phones report 0 while another keyboard comes
  }

  let stop = () => {}
  onMounted(() => (stop = onKeyboardHeight(handleKeyboardHeight)))
  onBeforeUnmount(() => {
    stop()
    cancelHiding()
  })
  return { remarkFocused, keyboardVisible, hideKeyboard }
}
