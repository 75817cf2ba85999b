import { sleep } from '@/base/values'
import { measure, rpxToPx, touchCount, touchPoint } from '@/host/system'

/** rpx */
const FAR = 80
const MIN_SLOPE = 1.2
/** ms; whoever waits longer has forgotten the swipe */
const MEASURE_LIMIT = 300

/**
 * A swipe up that begins at the very end of a list leads on: the one that has brought the buyer there doesn't. A list that
 * can't scroll is at its end and at its top, so there a swipe down leads back. `area` is its selector, `getKey` names what
 * it shows.
 */
export function useSwipeOn(o: {
  area: string
  getKey: () => string
  isBusy: () => boolean
  onForward: () => unknown
  onBackward: () => unknown
}) {
  let start: { x: number; y: number; key: string; area: ReturnType<typeof measure> } | undefined

  return {
    swipeStart(event: Event): void {
      const point = touchCount(event) === 1 ? touchPoint(event) : undefined
      start = point && { ...point, key: o.getKey(), area: measure(o.area) }
    },
    async swipeEnd(event: Event): Promise<void> {
      const from = start
      const to = touchPoint(event)
      start = undefined
      if (!from || !to || o.isBusy()) return
      const [dx, dy] = [to.x - from.x, to.y - from.y]
      if (Math.abs(dy) < rpxToPx(FAR) || Math.abs(dy) < MIN_SLOPE * Math.max(1, Math.abs(dx))) return
      const area = await Promise.race([from.area, sleep(MEASURE_LIMIT)])
      if (!area || o.getKey() !== from.key || o.isBusy()) return
      const isAtEnd = area.scrollTop + area.height >= area.scrollHeight - 1
      const isShort = area.scrollHeight <= area.height + 1
      if (dy < 0 && isAtEnd) await o.onForward()
      if (dy > 0 && isShort) await o.onBackward()
    },
    swipeCancel(): void {
      start = undefined
    },
  }
}
