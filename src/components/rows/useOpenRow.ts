import { ref } from 'vue'
import { now, timeSince } from '@/host/clock'

/** An opening row may move the list a little; that is no scrolling, in ms. */
const SCROLL_PAUSE = 300
/** px */
const SCROLL_SLOP = 2

/** For a list of `SwipeActionRow`: one at a time shows what can be done with it, until the list scrolls. */
export function useOpenRow() {
  /** "" when all are closed */
  const openRowId = ref('')
  let lastOffset: number | undefined
  let openedAt = -Infinity

  const closeRow = () => (openRowId.value = '')

  return {
    openRowId,
    closeRow,
    setRowOpen(id: string, isOpen: boolean): void {
      if (isOpen) {
        openRowId.value = id
        openedAt = now()
      } else if (openRowId.value === id) closeRow()
    },
    /** Of the list's own scroll events. */
    followScroll({ scrollTop }: { scrollTop: number }): void {
      const moved = Math.abs(scrollTop - (lastOffset ?? scrollTop))
      lastOffset = scrollTop
      if (moved >= SCROLL_SLOP && timeSince(openedAt) >= SCROLL_PAUSE) closeRow()
    },
  }
}
