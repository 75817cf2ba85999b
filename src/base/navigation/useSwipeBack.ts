import { now, timeSince } from '@/host/clock'
import { back, pages } from '@/host/pages'
import { touchCount, touchPoint } from '@/host/system'

/** px and ms of a swipe that means "back" and not a scroll or a slip of the finger */
const EDGE = 48
const MIN_WIDTH = 90
const MAX_HEIGHT = 70
const MIN_SLOPE = 1.8
const MAX_DURATION = 650
const PAUSE = 450

/** A swipe from the left edge, for pages where the system's own gesture is off. */
export function useSwipeBack({ onBack }: { onBack?: () => void } = {}) {
  let start: { x: number; y: number; time: number } | undefined
  let lastBack = -Infinity

  function handleSwipeBackTouchStart(event: Event): void {
    const point = touchCount(event) === 1 ? touchPoint(event) : undefined
    start = point && point.x <= EDGE ? { ...point, time: now() } : undefined
  }

  function handleSwipeBackTouchCancel(): void {
    start = undefined
  }

  function handleSwipeBackTouchEnd(event: Event): void {
    const from = start
    const to = touchPoint(event)
    start = undefined
    if (!from || !to) return
    const width = to.x - from.x
    const height = Math.abs(to.y - from.y)
    const isSwipe = width >= MIN_WIDTH && height <= MAX_HEIGHT && width / Math.max(height, 1) >= MIN_SLOPE
    if (!isSwipe || timeSince(from.time) > MAX_DURATION || timeSince(lastBack) < PAUSE) return
    lastBack = now()
    if (onBack) onBack()
    else if (pages().length > 1) void back({ duration: 250 }).catch(() => {})
  }

  return { handleSwipeBackTouchStart, handleSwipeBackTouchEnd, handleSwipeBackTouchCancel }
}
