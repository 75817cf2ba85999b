/*
 * Holds the state behind the category settings: both lists of the current book, the drag order,
 * deletions and the dialog for a new category. Lists count as ready only while `listedId` matches
 * the current book, so a change of book leads to a new load. Sorting and deleting change the shown
 * list before the backend has agreed and put it back on failure. After a successful write the
 * ledger is told to forget its categories, and an unanswered sort or addition loads the lists
 * again, since it may have gone through.
 */
import { computed, ref, shallowRef, watch } from 'vue'
import { newestWins } from '@/base/lateAnswers'
import { redirectToLogin } from '@/base/login/authCoordinator'
import { useOwnPage } from '@/base/navigation/useOwnPage'
import { UnansweredError } from '@/base/request/request'
import { showReason } from '@/base/request/showError'
import { useAnswer } from '@/base/useAnswer'
import { sleep } from '@/base/values'
import { log } from '@/host/log'
import { onPageShow } from '@/host/pages'
import { toast } from '@/host/ui'
import { useUserStore } from '@/shared/account/userStore'
import { fetchLedgerCategories, fetchLedgerIcons } from '../ledger/ledgerApi'
import type { LedgerCategory, LedgerCategorySaveRequest, LedgerCategoryType } from '../ledger/ledgerRecords'
import { getLedger } from '../ledger/useLedger'
import { moveCategory, removeCategory, useNewCategory } from './categoryWrites'
import { inOrderOf, useCategoryDrag } from './useCategoryDrag'

/** ms that a deleted row takes to fade */
const FADE = 180
const NAME_LENGTH = 4

/** The book's categories: their order, the buyer's own ones, and new ones. */
export function useCategorySettings() {
  const ledger = getLedger()
  const { bookId } = ledger.books
  const user = useUserStore()
  const page = useOwnPage()

  const currentTab = ref<LedgerCategoryType>(1)
  const lists = ref<Record<LedgerCategoryType, LedgerCategory[]>>({ 1: [], 2: [] })
  const visibleList = computed(() => lists.value[currentTab.value])

  // --- loading

  /** The book whose categories these are. */
  const listedId = ref('')
  const loadFailure = shallowRef<unknown>()
  // A load that fails after the lists of this book were shown leaves the status at ready, as the
  // match of ids is tested before the failure.
  const status = computed(() => {
    if (bookId.value && listedId.value === bookId.value) return 'ready'
    return loadFailure.value ? 'failed' : 'waiting'
  })
  const loads = newestWins()

  /** What is shown stays when it can't be loaded again. */
  async function loadCategorySettings(): Promise<void> {
    const id = bookId.value
    if (!id) return
    const isNewest = loads.start()
    try {
      // Both types are fetched together and stored together, so one failed request leaves both
      // lists as they were.
      const [expense, income] = await Promise.all([fetchLedgerCategories(id, 1), fetchLedgerCategories(id, 2)])
      // A newer load has started, so this answer, like a failure below, is dropped without a
      // trace.
      if (!isNewest()) return
      // The book changed while its lists were on the way. They belong to the former book, so the
      // load starts over with the present id.
      if (id !== bookId.value) return await loadCategorySettings()
      lists.value = { 1: expense, 2: income }
      listedId.value = id
    } catch (failure) {
      if (!isNewest()) return
      loadFailure.value = failure
      ledger.judge(failure)
      log('error', '[assistant] 分类设置加载失败:', failure)
      if (status.value === 'ready') showReason(failure, '分类加载失败，请重试') // else the page says it
    }
  }

  let initializing = false
  async function initCategorySettings(): Promise<void> {
    // Page shows and book changes both end up here. A second run is kept out while one is going,
    // and a ready list isn't fetched again on each show.
    if (initializing || status.value === 'ready') return
    initializing = true
    loadFailure.value = undefined
    try {
      await ledger.books.ensureBook()
      await loadCategorySettings()
    } catch (failure) {
      // Failures of the lists are handled in `loadCategorySettings` itself; what arrives here is
      // chiefly a failure to get a book.
      loadFailure.value = failure
      log('error', '[assistant] 分类设置加载失败:', failure)
    } finally {
      initializing = false
    }
  }
  onPageShow(() => {
    if (user.isLoggedIn) void initCategorySettings()
    else redirectToLogin('/pages/assistant/category-settings')
  })
  /** The buyer was put out of the team, say. */
  watch(bookId, (id, before) => {
    // Going from no book to the first one is no change of book: `ensureBook` does that within the
    // load that is already running.
    if (!id || !before) return
    addDialogVisible.value = false
    void initCategorySettings()
  })

  // --- order

  const openedRowId = ref('')
  const deletingId = ref('')
  const sortingId = ref('')

  const drag = useCategoryDrag({
    read: ({ type }) => lists.value[type],
    // Goes by the category's own type and not by the open tab, so a late restore lands in the
    // right list.
    write: ({ type }, list) => (lists.value[type] = list),
    onDrop: (moved, before) => void saveOrder(moved, before),
  })

  function startCategoryDrag(category: LedgerCategory, event: Event): void {
    // One change of order at a time: a failed sort puts back the order it began with, and a failed
    // delete the list it began with, which would undo a drag made in between.
    if (deletingId.value || sortingId.value) return
    openedRowId.value = ''
    drag.start(category, event)
  }

  async function saveOrder(moved: LedgerCategory, before: readonly LedgerCategory[]): Promise<void> {
    const { type } = moved
    if (!bookId.value) return
    sortingId.value = moved.id
    try {
      // The drag has already written the new order into the list, so the neighbours sent are those
      // that the buyer sees.
      await moveCategory(moved, bookId.value, lists.value[type])
      ledger.entries.forgetCategories()
    } catch (failure) {
      log('error', '[assistant] 分类排序更新失败:', failure)
      // Only the order is taken from `before`, the members from the present list. With before = a,
      // b, c and b deleted meanwhile, a shown c, a becomes a, c.
      lists.value[type] = inOrderOf(before, lists.value[type])
      showReason(failure, '排序失败，已恢复')
      if (failure instanceof UnansweredError) void loadCategorySettings() // it may have been sorted all the same
    } finally {
      sortingId.value = ''
    }
  }

  // --- deleting

  async function deleteCategory(category: LedgerCategory): Promise<void> {
    const book = bookId.value
    if (category.isPlatformType || deletingId.value || !book) return
    const { type } = category
    openedRowId.value = ''
    deletingId.value = category.id
    // The row stays in the list while it fades; `deletingId` already keeps out a second delete and
    // any new drag.
    await sleep(FADE)
    // Read after the fade, so that changes made during it are kept if the delete fails.
    const before = lists.value[type]
    lists.value[type] = before.filter(({ id }) => id !== category.id)
    try {
      await removeCategory(category, book)
      ledger.entries.forgetCategories()
      ledger.month.dropFilterCategories(({ id }) => id === category.id)
      toast({ title: '已删除' })
    } catch (failure) {
      log('error', '[assistant] 删除分类失败:', failure)
      // The row is put back at once, in case the load below fails too. The message comes after
      // that load, so that the reason for the failed delete is the last one shown.
      lists.value[type] = before
      await loadCategorySettings()
      showReason(failure, '删除失败，已恢复')
    } finally {
      deletingId.value = ''
    }
  }

  // --- adding

  const addDialogVisible = ref(false)
  const newName = ref('')
  const chosenIconId = ref('')
  const adding = ref(false)
  const icons = useAnswer(() => fetchLedgerIcons(currentTab.value), {
    logText: '[assistant] 图标列表加载失败:',
    // The first icon is chosen in advance; an empty list leaves none chosen, and `addCategory`
    // then asks for one.
    taken: (list) => (chosenIconId.value = list[0]?.id ?? ''),
  })

  /** of the dialog as it was opened */
  let wish = useNewCategory(page)

  // A new category goes to the end of the open tab: with three there, its `sortOrder` is 4.
  const newCategory = (name: string, image: string): LedgerCategorySaveRequest => ({
    bookId: bookId.value,
    name,
    image,
    type: currentTab.value,
    isPlatformType: 0,
    status: 1,
    sortOrder: visibleList.value.length + 1,
  })

  function openAddCategoryDialog(): void {
    newName.value = chosenIconId.value = ''
    icons.reset()
    addDialogVisible.value = true
    // Each opening gets a wish of its own, while further tries in the same dialog share one.
    wish = useNewCategory(page)
    // Name and image are still unknown, but the wish's `list` and `placeOf` read only book and
    // type.
    if (bookId.value) wish.prepare(newCategory('', ''))
    void icons.reload()
  }
  function closeAddCategoryDialog(): void {
    // The dialog can't be closed while a request is under way.
    if (!adding.value) addDialogVisible.value = false
  }

  async function addCategory(): Promise<void> {
    const name = newName.value.trim()
    const icon = icons.value.value?.find(({ id }) => id === chosenIconId.value)
    if (adding.value) return
    // Checked after trimming. The limit counts UTF-16 units, so ' 草莓 ' has length 2 and passes.
    if (!name || name.length > NAME_LENGTH) return toast({ title: '请输入不超过4个汉字的分类名称' })
    if (!bookId.value || !icon) return toast({ title: '请选择分类图标' })
    adding.value = true
    try {
      await wish.make(newCategory(name, icon.iconUrl))
      ledger.entries.forgetCategories()
      addDialogVisible.value = false
      toast({ title: '添加成功', icon: 'success' })
      // Not awaited: the addition is done, and a failed load has its own message.
      void loadCategorySettings()
    } catch (failure) {
      log('error', '[assistant] 新增分类失败:', failure)
      showReason(failure, '添加失败，请重试')
      if (failure instanceof UnansweredError) void loadCategorySettings() // it may be there all the same
    } finally {
      adding.value = false
    }
  }

  return {
    currentTab,
    visibleList,
    status,
    loadFailure,
    initCategorySettings,
    openedRowId,
    deletingId,
    sortingId,
    deleteCategory,
    drag,
    startCategoryDrag,
    addDialogVisible,
    icons,
    newName,
    chosenIconId,
    adding,
    openAddCategoryDialog,
    closeAddCategoryDialog,
    addCategory,
  }
}
