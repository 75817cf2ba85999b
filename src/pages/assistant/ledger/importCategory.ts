import { computed, ref } from 'vue'
import { pickOne } from '@/host/ui'
import type { LedgerPendingType } from './ledgerRecords'
import type { LedgerEntries } from './useLedgerEntries'

/** What orders or refunds are noted as. The buyer says it himself: nobody can change the bills that they become. */
export function useImportCategory({ categories }: Pick<LedgerEntries, 'categories'>, getType: () => LedgerPendingType) {
  const categoryId = ref('')
  const offered = computed(() => categories.value.filter((one) => one.type === getType()))
  const categoryName = computed(() => offered.value.find((one) => one.id === categoryId.value)?.name)

  async function pickCategory(): Promise<void> {
    const list = offered.value
    if (!list.length) return
    const index = Math.max(
      0,
      list.findIndex(({ id }) => id === categoryId.value),
    )
    const picked = await pickOne({ title: '记账分类', items: list.map(({ name }) => name), index })
    if (picked !== undefined) categoryId.value = list[picked]?.id ?? ''
  }

  return { offered, categoryId, categoryName, pickCategory }
}
