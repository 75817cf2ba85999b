/*
 * Plays touches on a row and checks when a swipe opens or closes it, when the page keeps the
 * gesture, and that no tap follows a swipe.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { h } from 'vue'
import { drawn } from '@/host/testing'
import SwipeActionRow from './SwipeActionRow.vue'

let undo = () => {}
beforeEach(() => void vi.useFakeTimers())
// The row is removed while the fake timers still stand, so that its removal meets the same clock
// it was drawn under.
afterEach(() => {
  undo()
  vi.useRealTimers()
})

function draw(...args: Parameters<typeof drawn>) {
  const { frame, remove } = drawn(...args)
  undo = remove
  return frame
}

/**
 * On "touchend" the finger is missing from `touches` and is found only in `changedTouches`, as in
 * a browser. The event has to be cancelable, or `defaultPrevented` would stay false whatever the
 * row does. It is returned so that a test can read that.
 */
const touch = (target: Element, type: string, x: number, y: number) => {
  const point = new Touch({ identifier: 1, target, clientX: x, clientY: y })
  const touches = type === 'touchend' ? [] : [point]
  const event = new TouchEvent(type, { bubbles: true, cancelable: true, touches, changedTouches: [point] })
  target.dispatchEvent(event)
  return event
}

// the frame is 375 px wide: actions of 120 px, a threshold of 30 px
it.each([
  { was: false, x: -29, y: 0, opens: false, why: 'too short' },
  { was: false, x: -30, y: 0, opens: true, why: 'just far enough' },
  { was: false, x: -40, y: 20, opens: true, why: 'slanting, but across' },
  { was: false, x: -40, y: 34, opens: undefined, why: 'scrolling the list' },
  { was: false, x: -11, y: 0, opens: undefined, why: 'not moving yet' },
  { was: true, x: 29, y: 0, opens: true, why: 'hardly pushed back' },
  { was: true, x: 30, y: 0, opens: false, why: 'pushed back' },
])('a row (open: $was) drawn by $x, $y: $why', async ({ was, x, y, opens }) => {
  const opened = vi.fn()
  const frame = draw(() =>
    h(SwipeActionRow, { opened: was, 'onUpdate:opened': opened }, { default: () => h('p', 'content') }),
  )
  const content = frame.querySelector('p')
  if (!content) throw new Error('not drawn')
  // From 200 a distance of -30 ends at 170, which just reaches the threshold; -29 ends at 171 and
  // falls short.
  touch(content, 'touchstart', 200, 100)
  const taken = touch(content, 'touchmove', 200 + x, 100 + y).defaultPrevented
  touch(content, 'touchend', 200 + x, 100 + y)
  expect(taken).toBe(opens !== undefined) // the page may not scroll along
  // A gesture that is not taken reports nothing at all, while a swipe that is too short still
  // reports false for a row that was closed.
  expect(opened.mock.calls).toEqual(opens === undefined ? [] : [[opens]])
})

it('a swipe ends without a tap on the row', async () => {
  const tapped = vi.fn()
  const frame = draw(() =>
    h(SwipeActionRow, { opened: false, onContentClick: tapped }, { default: () => h('p', 'content') }),
  )
  const content = frame.querySelector('p')
  if (!content) throw new Error('not drawn')
  touch(content, 'touchstart', 200, 100)
  touch(content, 'touchmove', 180, 100)
  touch(content, 'touchend', 180, 100)
  // The fake clock has not moved since the finger was lifted, so this click belongs to the swipe.
  // After 300 ms the same click is a tap of its own and has to come through.
  content.click()
  expect(tapped).not.toHaveBeenCalled()
  vi.advanceTimersByTime(300)
  content.click()
  expect(tapped).toHaveBeenCalledOnce()
})
