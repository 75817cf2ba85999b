import { computed, ref } from 'vue'
import type { LedgerPendingMessage } from './ledgerRecords'

/** Which of the waiting orders are chosen. One that has gone from the list is chosen no more: another phone has noted it. */
export function usePendingChoice(getOffered: () => readonly LedgerPendingMessage[]) {
  const ids = ref<string[]>([])
  const chosenIds = computed(() => ids.value.filter((id) => getOffered().some((one) => one.id === id)))
  return {
    chosenIds,
    choose: (chosen: string[]): void => void (ids.value = chosen),
    toggle(id: string): void {
      const others = chosenIds.value.filter((one) => one !== id)
      ids.value = others.length < chosenIds.value.length ? others : [...others, id]
    },
  }
}
