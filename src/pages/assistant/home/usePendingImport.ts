/*
 * Shows how many orders and refunds wait, and takes the chosen ones into the book. openPending
 * resets the sheet and loads the messages and categories of one type; the buyer then picks
 * messages and a category, and confirmPendingImport sends them. pendingType ties these together,
 * as both the message list and the category choice follow it. Each opening gets its own check, so
 * late answers and confirmations do not touch a sheet opened after them.
 */
import { computed, ref } from 'vue'
import { newestWins } from '@/base/lateAnswers'
import { RefusedError } from '@/base/request/request'
import { showReason } from '@/base/request/showError'
import { log } from '@/host/log'
import { toast } from '@/host/ui'
import { useImportCategory } from '../ledger/importCategory'
import type { LedgerPendingType } from '../ledger/ledgerRecords'
import { usePendingChoice } from '../ledger/pendingChoice'
import type { Ledger } from '../ledger/useLedger'

/** Orders and refunds that wait to be noted, and taking them into the book. */
export function usePendingImport(ledger: Ledger, reload: () => Promise<void>) {
  const pendingRows = computed(() => {
    const { orderCount, refundCount } = ledger.month.pendingMessageCount.value
    return ([1, 2] as const).map((type) => {
      const group = ledger.month.pendingGroups.value.find((one) => one.type === type)
      // A count of 0 falls back to the group's own: orderCount 0 with pendingCount 3 gives 3.
      const count = (type === 1 ? orderCount : refundCount) || (group?.pendingCount ?? 0)
      return { type, count, total: group?.totalAmount }
    })
  })
  const hasPending = computed(() => pendingRows.value.some((row) => row.count > 0))

  const isPendingOpen = ref(false)
  const pendingStatus = ref<'waiting' | 'ready' | 'failed'>('waiting')
  const pendingType = ref<LedgerPendingType>(1)

  const { categoryId, categoryName, pickCategory } = useImportCategory(ledger.entries, () => pendingType.value)
  const messages = computed(() => ledger.entries.pendingMessages.value.filter((one) => one.type === pendingType.value))
  const { chosenIds, choose, toggle } = usePendingChoice(() => messages.value)

  const loads = newestWins()
  /** of the sheet as it was opened last */
  let isOpening = () => true
  async function openPending(type: LedgerPendingType): Promise<void> {
    // One check with two uses: isNewest guards this load, and isOpening keeps it for a later
    // confirmation.
    const isNewest = (isOpening = loads.start())
    pendingType.value = type
    pendingStatus.value = 'waiting'
    // What was chosen in the last sheet is cleared before loading, as it may belong to the other
    // type.
    choose([])
    categoryId.value = ''
    isPendingOpen.value = true
    try {
      await Promise.all([ledger.entries.loadPendingMessages(type), ledger.entries.loadCategories(type)])
      if (isNewest()) pendingStatus.value = 'ready'
    } catch (failure) {
      // An older opening that fails stays silent, or it would mark the newer sheet as failed.
      if (!isNewest()) return
      pendingStatus.value = 'failed'
      log('error', '[assistant] 加载待入账消息失败:', failure)
      showReason(failure, '待入账加载失败，请重试')
    }
  }

  async function confirmPendingImport(): Promise<void> {
    // A second tap during saving is dropped without a message.
    if (ledger.entries.saving.value) return
    if (!chosenIds.value.length || !categoryName.value) return toast({ title: '请选择消息和记账分类' })
    const isSameSheet = isOpening
    try {
      const chosen = { messageIds: chosenIds.value, categoryId: categoryId.value }
      // A false answer ends the import quietly: the sheet stays open, and neither the success
      // message nor the reload follows.
      if (!(await ledger.entries.importPendingMessages(chosen))) return
      // Only the closing depends on the sheet. The import has succeeded either way, so the message
      // and the reload follow even if another sheet is open by now.
      if (isSameSheet()) isPendingOpen.value = false
      toast({ title: '导入成功', icon: 'success' })
      void reload()
    } catch (failure) {
      log('error', '[assistant] 待入账导入失败:', failure)
      showReason(failure, '入账失败，请重试')
      if (failure instanceof RefusedError) void reload() // another phone has been faster, say
    }
  }

  return {
    pendingRows,
    hasPending,
    isPendingOpen,
    pendingStatus,
    pendingType,
    messages,
    chosenIds,
    categoryName,
    openPending,
    toggle,
    pickCategory,
    confirmPendingImport,
  }
}
export type PendingImport = ReturnType<typeof usePendingImport>
