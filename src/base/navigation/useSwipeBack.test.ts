/*
 * Plays single swipes against the handlers and counts how often they go back. The replaced host
 * reports whatever `touch` holds, so it has to change between touch start and touch end, and the
 * fake clock moves on in between by the time the swipe takes.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { replaceHost } from '@/host/testing'
import { useSwipeBack } from './useSwipeBack'

type Touch = { x: number; y: number; fingers?: number }

let touch: Touch
let undo = () => {}
beforeEach(() => {
  vi.useFakeTimers()
  undo = replaceHost({ system: { touchPoint: () => touch, touchCount: () => touch.fingers ?? 1 } })
})
afterEach(() => {
  undo()
  vi.useRealTimers()
})

function swiper() {
  const onBack = vi.fn()
  const hook = useSwipeBack({ onBack })
  const event = {} as Event
  const swipe = (from: Touch, to: Touch, ms: number) => {
    touch = from
    hook.handleSwipeBackTouchStart(event)
    vi.advanceTimersByTime(ms)
    touch = to
    hook.handleSwipeBackTouchEnd(event)
    // The total of this swiper so far, not the result of this swipe alone.
    return onBack.mock.calls.length
  }
  return swipe
}

// The first row sits on the limits: 138 - 48 = 90 px wide, 90 / 50 = 1.8 steep, 650 ms long. The
// other rows each break one rule.
test.each([
  ['a swipe from the edge', { x: 48, y: 0 }, { x: 138, y: 50 }, 650, 1],
  ['from further in', { x: 49, y: 0 }, { x: 200, y: 0 }, 100, 0],
  ['too short', { x: 0, y: 0 }, { x: 89, y: 0 }, 100, 0],
  ['too steep', { x: 0, y: 0 }, { x: 200, y: 71 }, 100, 0],
  ['too slow', { x: 0, y: 0 }, { x: 200, y: 0 }, 651, 0],
  ['two fingers', { x: 0, y: 0, fingers: 2 }, { x: 200, y: 0 }, 100, 0],
])('%s', (_, from, to, ms, backs) => expect(swiper()(from, to, ms)).toBe(backs))

test('one gesture goes back once', () => {
  const swipe = swiper()
  swipe({ x: 0, y: 0 }, { x: 200, y: 0 }, 100)
  // Ends 400 ms after the first back, within the pause of 450. It doesn't restart the pause, so
  // the next swipe, 500 ms after that back, counts.
  expect(swipe({ x: 0, y: 0 }, { x: 200, y: 0 }, 400)).toBe(1)
  expect(swipe({ x: 0, y: 0 }, { x: 200, y: 0 }, 100)).toBe(2)
})
