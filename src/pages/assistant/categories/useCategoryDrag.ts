import { onBeforeUnmount, ref } from 'vue'
import { after } from '@/host/clock'
import { rpxToPx, touchPoint } from '@/host/system'
import type { LedgerCategory } from '../ledger/ledgerRecords'

/** rpx */
const ROW_HEIGHT = 112
/** ms between two places of the row under the finger */
const FRAME = 16

const numbered = (list: readonly LedgerCategory[]) => list.map((one, i) => ({ ...one, sortOrder: i + 1 }))

/** Where a row lands that was drawn by so many px. */
export function dropIndex(from: number, drawn: number, rowHeight: number, rows: number): number {
  return Math.min(rows - 1, Math.max(0, Math.round(from + drawn / rowHeight)))
}

/** The order of before, for what is still there; what came since stands at the end. */
export function inOrderOf(order: readonly LedgerCategory[], list: readonly LedgerCategory[]): LedgerCategory[] {
  const placeOf = ({ id }: LedgerCategory) => {
    const place = order.findIndex((one) => one.id === id)
    return place < 0 ? order.length : place
  }
  return numbered([...list].sort((a, b) => placeOf(a) - placeOf(b)))
}

interface DragList {
  read: (of: LedgerCategory) => readonly LedgerCategory[]
  write: (of: LedgerCategory, list: LedgerCategory[]) => void
  /** The row was dropped in a new place; `before` is the order that it was drawn out of. */
  onDrop: (moved: LedgerCategory, before: readonly LedgerCategory[]) => void
}

/** A row follows the finger on its handle, and the others make room. */
export function useCategoryDrag({ read, write, onDrop }: DragList) {
  const dragged = ref<LedgerCategory>()
  /** px from the page's top */
  const overlayOffset = ref(0)
  let drag: { startY: number; from: number; at: number; before: readonly LedgerCategory[] } | undefined
  let nextOffset = 0
  let cancelFrame: (() => void) | undefined

  const rowHeight = () => Math.max(1, rpxToPx(ROW_HEIGHT))

  function start(category: LedgerCategory, event: Event): void {
    const point = touchPoint(event)
    const before = read(category)
    const from = before.findIndex((one) => one.id === category.id)
    if (!point || from < 0) return
    drag = { startY: point.y, from, at: from, before: [...before] }
    dragged.value = category
    overlayOffset.value = nextOffset = point.y - rowHeight() / 2
  }

  function move(event: Event): void {
    const point = touchPoint(event)
    if (!drag || !dragged.value || !point) return
    nextOffset = point.y - rowHeight() / 2
    cancelFrame ??= after(FRAME, () => {
      cancelFrame = undefined
      overlayOffset.value = nextOffset
    })
    const to = dropIndex(drag.from, point.y - drag.startY, rowHeight(), drag.before.length)
    if (to === drag.at) return
    drag.at = to
    const order = drag.before.filter((_, i) => i !== drag?.from)
    order.splice(to, 0, dragged.value)
    write(dragged.value, numbered(order))
  }

  function end(): { moved: LedgerCategory; before: readonly LedgerCategory[]; from: number; at: number } | undefined {
    const ended = drag && dragged.value && { ...drag, moved: dragged.value }
    cancelFrame?.()
    cancelFrame = drag = dragged.value = undefined
    return ended
  }

  function drop(): void {
    const ended = end()
    if (ended && ended.at !== ended.from) onDrop(ended.moved, ended.before)
  }
  function cancel(): void {
    const ended = end()
    if (ended) write(ended.moved, inOrderOf(ended.before, read(ended.moved)))
  }
  onBeforeUnmount(() => void end())

  return { dragged, overlayOffset, start, move, drop, cancel }
}
