/*
 * Keeps a draft of a month's search text and filters, and hands it to ledger.month when the buyer
 * searches or confirms. openFilter copies the applied filters into the sheet's own refs, the sheet
 * changes those, and confirmFilter passes them on. Searching and filtering both go through apply,
 * which turns a failure into a log line and a message. filterCount counts what is applied, whereas
 * categoryGroups follows the type chosen in the sheet.
 */
import { computed, ref } from 'vue'
import { newestWins } from '@/base/lateAnswers'
import { showReason } from '@/base/request/showError'
import { useAnswer } from '@/base/useAnswer'
import { log } from '@/host/log'
import type { LedgerBillType } from '../ledger/ledgerRecords'
import type { Ledger } from '../ledger/useLedger'

/** Searching and filtering the bills of a month. */
export function useBillFilters(ledger: Ledger) {
  // The change is already running when it comes in. A failure ends here, so a caller that awaits
  // this goes on in either case.
  async function apply(change: Promise<void>): Promise<void> {
    try {
      await change
    } catch (failure) {
      log('error', '[assistant] 加载分组账单失败:', failure)
      showReason(failure, '明细加载失败，请重试')
    }
  }

  // --- search

  const searchText = ref(ledger.month.billSearchKeyword.value)
  const canSearch = computed(() => searchText.value.trim() !== '')

  function typeSearch(text: string): void {
    searchText.value = text
    // Emptying the field ends an applied search at once, without a press on search. Blanks count
    // as empty, and nothing is called when no keyword is applied.
    if (!canSearch.value && ledger.month.billSearchKeyword.value) void apply(ledger.month.setBillSearchKeyword())
  }
  function search(): void {
    if (!canSearch.value) return
    searchText.value = searchText.value.trim()
    void apply(ledger.month.setBillSearchKeyword(searchText.value))
  }

  // --- filters

  const isFilterOpen = ref(false)
  const type = ref<LedgerBillType>()
  const source = ref<0 | 1>()
  const categoryIds = ref<string[]>([])
  // categoryGroups takes the two lists by position, so their order matters. If one load fails,
  // both count as failed.
  const offered = useAnswer(() => Promise.all([ledger.entries.loadCategories(1), ledger.entries.loadCategories(2)]), {
    logText: '[assistant] 加载筛选分类失败:',
    taken(lists) {
      const known = lists.flat().map(({ id }) => id)
      const isGone = ({ id }: { id: string }) => !known.includes(id)
      // Categories in neither list leave the sheet's choice here and the applied filters below: of
      // '3' and '9', with only '3' known, '3' stays.
      categoryIds.value = categoryIds.value.filter((id) => !isGone({ id }))
      ledger.month.dropFilterCategories(isGone)
    },
  })

  // Comparing with undefined lets source 0 count. Type 2, source 0 and two categories make 4.
  const filterCount = computed(
    () =>
      Number(ledger.month.billFilterType.value !== undefined) +
      Number(ledger.month.billFilterSource.value !== undefined) +
      ledger.month.billFilterCategoryIds.value.length,
  )
  const categoryGroups = computed(() => {
    const [expense = [], income = []] = offered.value.value ?? []
    return [
      { type: 1, label: '收入', categories: income },
      { type: 2, label: '支出', categories: expense },
    ].filter((group) => type.value === undefined || type.value === group.type)
  })

  const openings = newestWins()
  /** of the sheet as it was opened last */
  let isOpening = () => true

  function openFilter(): void {
    type.value = ledger.month.billFilterType.value
    source.value = ledger.month.billFilterSource.value
    categoryIds.value = [...ledger.month.billFilterCategoryIds.value]
    isOpening = openings.start()
    isFilterOpen.value = true
    offered.reset()
    void offered.reload()
  }
  function chooseType(chosen: LedgerBillType | undefined): void {
    // Choosing the same type again keeps the categories; another type clears them, since the sheet
    // then offers only that type's group.
    if (chosen === type.value) return
    type.value = chosen
    categoryIds.value = []
  }
  function toggleCategory(id: string): void {
    categoryIds.value = categoryIds.value.includes(id)
      ? categoryIds.value.filter((one) => one !== id)
      : [...categoryIds.value, id]
  }
  async function confirmFilter(): Promise<void> {
    // Taken before the wait: if the sheet is opened anew meanwhile, isOpening is replaced, and
    // this confirmation must not close the new sheet.
    const isSameSheet = isOpening
    await apply(ledger.month.setBillFilters({ type: type.value, source: source.value, categoryIds: categoryIds.value }))
    if (isSameSheet()) isFilterOpen.value = false
  }

  return {
    searchText,
    canSearch,
    typeSearch,
    search,
    isFilterOpen,
    type,
    source,
    categoryIds,
    filterCount,
    categoryGroups,
    categoryLoad: offered,
    openFilter,
    chooseType,
    toggleCategory,
    confirmFilter,
  }
}
export type BillFilters = ReturnType<typeof useBillFilters>
