import { sleep } from '@/base/values'
import { measure, rpxToPx, touchCount, touchPoint } from '@/host/system'

/** rpx */
const FAR = 80
const MIN_SLOPE = 1.2
/** ms; whoever waits longer has forgotten the swipe */
const MEASURE_LIMIT = 300

/**
 * A list that doesn't fill its area can't scroll, so a swipe on it leads on or back. `area` is its selector, `getKey`
 * names what it shows.
 */
export function useShortListSwipe(o: {
  area: string
  getKey: () => string
  isBusy: () => boolean
  onForward: () => unknown
  onBackward: () => unknown
}) {
  let start: { x: number; y: number; key: string } | undefined

  async function isShort(): Promise<boolean> {
    const area = await Promise.race([measure(o.area), sleep(MEASURE_LIMIT)])
    return area !== undefined && area.scrollHeight <= area.height + 1
  }

  return {
    swipeStart(event: Event): void {
      const point = touchCount(event) === 1 ? touchPoint(event) : undefined
      start = point && { ...point, key: o.getKey() }
    },
    async swipeEnd(event: Event): Promise<void> {
      const from = start
      const to = touchPoint(event)
      start = undefined
      if (!from || !to || o.isBusy()) return
      const [dx, dy] = [to.x - from.x, to.y - from.y]
      if (Math.abs(dy) < rpxToPx(FAR) || Math.abs(dy) < MIN_SLOPE * Math.max(1, Math.abs(dx))) return
      if (!(await isShort()) || o.getKey() !== from.key || o.isBusy()) return
      await (dy < 0 ? o.onForward() : o.onBackward())
    },
    swipeCancel(): void {
      start = undefined
    },
  }
}
