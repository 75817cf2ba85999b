/*
 * Opens and deletes the bills of a list, and tracks which row stands open and which bills are
 * being deleted. Bills marked isOrderBill are neither opened nor deleted. A deletion asks the
 * buyer, then removes the bill on the server, then runs the prepared drop on the month, and last
 * has the list reloaded.
 */
import { ref } from 'vue'
import { openPage } from '@/base/navigation/router'
import { RefusedError } from '@/base/request/request'
import { showReason } from '@/base/request/showError'
import { log } from '@/host/log'
import { modal, toast } from '@/host/ui'
import { deleteBill } from '../ledger/billWrites'
import type { LedgerBill } from '../ledger/ledgerRecords'
import type { Ledger } from '../ledger/useLedger'

/** What the buyer does with the bills of a list. Those that orders made are only to be read. */
export function useBillRows(ledger: Ledger, reload: () => Promise<void>) {
  const openedBillId = ref('')
  const deletingBillIds = ref<string[]>([])

  function setOpened(bill: LedgerBill, opened: boolean): void {
    // A row may only close itself: when B has opened before A reports its closing, B stays open.
    if (opened) openedBillId.value = bill.id
    else if (openedBillId.value === bill.id) openedBillId.value = ''
  }

  function openBill(bill: LedgerBill): void {
    if (bill.isOrderBill) return
    const type = bill.type === 1 ? 'income' : 'expense'
    void openPage('/pages/assistant/record', { type, billId: bill.id })
  }

  async function deleteLedgerBill(bill: LedgerBill): Promise<void> {
    if (bill.isOrderBill || deletingBillIds.value.includes(bill.id)) return
    // Entered before the question is asked, so a second tap does nothing while the dialog is up.
    // The finally block takes the id out again, after a cancel too.
    deletingBillIds.value.push(bill.id)
    try {
      const { confirm } = await modal({
        title: '删除账单',
        content: '确定删除这笔账单？',
        confirmText: '删除',
        confirmColor: '#FF4D4F',
      })
      if (!confirm) return
      openedBillId.value = ''
      // Prepared before the request but run only after it succeeds, so a failed deletion never
      // calls drop.
      const drop = ledger.month.prepareDrop(bill)
      await deleteBill(bill)
      drop()
      toast({ title: '已删除' })
      void reload()
    } catch (failure) {
      log('error', '[assistant] 删除账单失败:', failure)
      showReason(failure, '删除失败，请重试')
      if (failure instanceof RefusedError) void reload() // another phone has been faster, say
    } finally {
      deletingBillIds.value = deletingBillIds.value.filter((id) => id !== bill.id)
    }
  }

  return { openedBillId, deletingBillIds, setOpened, openBill, deleteLedgerBill }
}
export type BillRows = ReturnType<typeof useBillRows>
