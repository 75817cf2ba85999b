import { computed, ref } from 'vue'
import { UnansweredError } from '@/base/request/request'
import { toFiniteNumber } from '@/base/values'
import { heldFor } from '../ledger/heldFor'
import { fetchLedgerBookSetting, saveLedgerBookSetting, type LedgerBookSetting } from '../ledger/ledgerApi'
import type { Ledger } from '../ledger/useLedger'

/** Whether orders become bills of the current book by themselves. */
export function useLedgerBookSetting({ bookId }: Ledger) {
  const held = heldFor<LedgerBookSetting | undefined>(() => bookId.value, undefined)
  const loading = ref(false)

  async function load(): Promise<void> {
    const id = bookId.value
    loading.value = true
    try {
      held.take(id, (await fetchLedgerBookSetting(id)) ?? { bookId: id, autoOrderBill: 0 })
    } finally {
      loading.value = false
    }
  }

  async function save(autoOrderBill: number): Promise<void> {
    const id = bookId.value
    loading.value = true
    try {
      await saveLedgerBookSetting({ bookId: id, autoOrderBill })
      held.take(id, { bookId: id, autoOrderBill })
    } catch (failure) {
      if (!(failure instanceof UnansweredError)) throw failure
      await load() // tells whether it was saved
      if (toFiniteNumber(held.value.value?.autoOrderBill) !== autoOrderBill) throw failure
    } finally {
      loading.value = false
    }
  }

  return {
    loading,
    load,
    save,
    available: computed(() => held.status.value === 'ready'),
    autoOrderBill: computed(() => toFiniteNumber(held.value.value?.autoOrderBill) === 1),
  }
}
