/*
 * Runs the sheet in which the buyer ticks pending orders and books them under one category.
 * Opening it clears the ticks, then loads the pending messages and the categories side by side;
 * confirming sends the ticked ids with the category and afterwards refreshes what depends on them.
 * While `ledger.entries.saving` is set, opening, closing, ticking and confirming do nothing, so
 * the ids being sent stay as they were.
 */
import { computed, ref } from 'vue'
import { newestWins } from '@/base/lateAnswers'
import { showReason } from '@/base/request/showError'
import { log } from '@/host/log'
import { toast } from '@/host/ui'
import { useImportCategory } from '../ledger/importCategory'
import type { LedgerPendingType } from '../ledger/ledgerRecords'
import { addAmounts } from '../ledger/money'
import { usePendingChoice } from '../ledger/pendingChoice'
import type { Ledger } from '../ledger/useLedger'

/**
 * Takes paid orders, or refunds, into the book. They get the category chosen on the page (`getCategoryId`), unless the
 * buyer picks another one in the sheet.
 */
export function useOrderImport(ledger: Ledger, getType: () => LedgerPendingType, getCategoryId: () => string) {
  const importSheetVisible = ref(false)
  const importLoading = ref(false)

  const importMessages = computed(() => ledger.entries.pendingMessages.value.filter(({ type }) => type === getType()))
  const { chosenIds, choose, toggle } = usePendingChoice(() => importMessages.value)
  const isSelected = (id: string) => chosenIds.value.includes(id)
  // `every` is true for an empty list, so the length check keeps an empty sheet from counting as
  // fully ticked.
  const areAllSelected = computed(
    () => importMessages.value.length > 0 && importMessages.value.every(({ id }) => isSelected(id)),
  )
  const selectedTotal = computed(() =>
    addAmounts(importMessages.value.filter(({ id }) => isSelected(id)).map(({ orderAmount }) => orderAmount)),
  )

  const { offered, categoryId, categoryName, pickCategory } = useImportCategory(ledger.entries, getType)
  const loads = newestWins()

  async function openOrderImportSheet(): Promise<void> {
    if (importLoading.value || ledger.entries.saving.value) return
    const isNewest = loads.start()
    const type = getType()
    choose([])
    categoryId.value = getCategoryId()
    importSheetVisible.value = importLoading.value = true
    try {
      await Promise.all([ledger.entries.loadPendingMessages(type), ledger.entries.loadCategories(type)])
      // Leaving here still runs `finally`. An outdated load changes nothing more, and one that
      // found messages leaves the sheet open.
      if (!isNewest() || importMessages.value.length) return
      importSheetVisible.value = false
      toast({ title: '暂无待入账订单' })
    } catch (failure) {
      if (!isNewest()) return
      log('error', '[assistant] 导入订单弹窗加载失败:', failure)
      importSheetVisible.value = false
      showReason(failure, '订单加载失败，请重试')
    } finally {
      // Only the newest load may end the loading state; an older one would end it under a load
      // that is still running.
      if (isNewest()) importLoading.value = false
    }
  }

  function closeOrderImportSheet(): void {
    if (ledger.entries.saving.value) return
    // The cancelled load no longer counts as newest and skips its own clean-up, so the loading
    // flag is cleared here.
    loads.cancel()
    importSheetVisible.value = importLoading.value = false
  }

  function toggleImportMessage(id: string): void {
    if (!ledger.entries.saving.value) toggle(id)
  }
  function toggleAllImportMessages(): void {
    if (!ledger.entries.saving.value) choose(areAllSelected.value ? [] : importMessages.value.map(({ id }) => id))
  }

  async function confirmOrderImport(): Promise<void> {
    if (ledger.entries.saving.value || !chosenIds.value.length) return
    if (!offered.value.length) return toast({ title: '暂无可用记账分类' })
    if (!categoryName.value) return toast({ title: '请选择记账分类' })
    try {
      const body = { messageIds: chosenIds.value, categoryId: categoryId.value }
      // A falsy answer without an exception leaves the sheet and its ticks in place for another
      // try, and tells nothing.
      if (!(await ledger.entries.importPendingMessages(body))) return
    } catch (failure) {
      log('error', '[assistant] 订单导入失败:', failure)
      return showReason(failure, '导入失败，请重试')
    }
    importSheetVisible.value = false
    choose([])
    ledger.tellHome()
    toast({ title: '导入成功', icon: 'success' })
    // Not awaited: the orders are booked by now, so a count that fails to load is logged and does
    // not turn the success into a failure.
    ledger.month
      .loadPendingCount()
      .catch((failure: unknown) => log('error', '[assistant] 待入账数量加载失败:', failure))
  }

  return {
    importSheetVisible,
    importLoading,
    importMessages,
    chosenIds,
    areAllSelected,
    selectedTotal,
    categoryName,
    pickCategory,
    openOrderImportSheet,
    closeOrderImportSheet,
    toggleImportMessage,
    toggleAllImportMessages,
    confirmOrderImport,
  }
}
export type OrderImport = ReturnType<typeof useOrderImport>
