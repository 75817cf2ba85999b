/*
 * Loads and saves the setting that turns orders into bills, held for the book it belongs to. Both
 * `load` and `save` note the book's id before they wait and file the result under it, so a change
 * of book meanwhile doesn't give one book the setting of another.
 */
import { computed, ref } from 'vue'
import { sendChange } from '@/base/request/sendChange'
import { heldFor } from '../ledger/heldFor'
import { fetchLedgerBookSetting, saveLedgerBookSetting } from '../ledger/ledgerApi'
import type { LedgerBookSetting } from '../ledger/ledgerRecords'
import type { Ledger } from '../ledger/useLedger'

/** Whether orders become bills of the current book by themselves. */
export function useLedgerBookSetting({ bookId }: Ledger['books']) {
  const held = heldFor<LedgerBookSetting | undefined>(() => bookId.value, undefined)
  const loading = ref(false)

  async function load(): Promise<void> {
    const id = bookId.value
    loading.value = true
    try {
      held.take(id, await fetchLedgerBookSetting(id))
    } finally {
      loading.value = false
    }
  }

  async function save(autoOrderBill: 0 | 1): Promise<void> {
    const id = bookId.value
    loading.value = true
    try {
      await sendChange({
        of: `ledger setting ${id}`,
        to: `${autoOrderBill}`,
        send: () => saveLedgerBookSetting({ bookId: id, autoOrderBill }),
        // Reads the setting back, so a save can be recognised as done by its effect: with 1
        // wanted, a stored 1 counts.
        isDone: async () => (await fetchLedgerBookSetting(id)).autoOrderBill === autoOrderBill,
      })
      held.take(id, { bookId: id, autoOrderBill })
    } finally {
      loading.value = false
    }
  }

  return {
    loading,
    load,
    save,
    available: computed(() => held.status === 'ready'),
    autoOrderBill: computed(() => held.value?.autoOrderBill === 1),
  }
}
