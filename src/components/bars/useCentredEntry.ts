import { ref } from 'vue'
import { measure } from '@/host/system'

/**
 * For a row or column of entries that scrolls: `offset`, bound to its ScrollArea, brings the entry that `centre` names to
 * the middle.
 */
export function useCentredEntry(area: string, axis: 'x' | 'y' = 'x') {
  const offset = ref(0)
  const [start, size, scrolled] =
    axis === 'x' ? (['left', 'width', 'scrollLeft'] as const) : (['top', 'height', 'scrollTop'] as const)

  async function centre(entry: string): Promise<void> {
    const [frame, box] = [await measure(area), await measure(entry)]
    if (!frame || !box) return
    const middle = box[start] + box[size] / 2 - frame[start] - frame[size] / 2
    offset.value = Math.max(0, frame[scrolled] + middle)
  }

  return { offset, centre }
}
