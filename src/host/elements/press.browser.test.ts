/*
 * Plays sequences of pointer events and pauses on a button inside a card, both with `v-press`, and
 * checks which of them shows as pressed at the end. Faked timers make the limits exact to the
 * millisecond.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { h, withDirectives } from 'vue'
import { drawn } from '@/host/testing'
import { vPress } from './press'

let undo = () => {}
beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  undo()
  vi.useRealTimers()
})

type Step = [type: string, y: number] | number // a number: ms that pass

// The cases stand on both sides of each limit: 39 and 40 ms for landing, 10 and 11 px for moving,
// 79 and 80 ms for staying. The second tap lands at 50 ms and shows at 90, when the first one's
// stay would be over.
it.each<{ what: string; steps: Step[]; shown: boolean }>([
  { what: 'a finger that has just landed', steps: [['pointerdown', 0], 39], shown: false },
  { what: 'one that rests', steps: [['pointerdown', 0], ['pointermove', 10], 40], shown: true },
  { what: 'one that scrolls', steps: [['pointerdown', 0], ['pointermove', 11], 100], shown: false },
  { what: 'one that scrolls away later', steps: [['pointerdown', 0], 40, ['pointercancel', 0]], shown: false },
  { what: 'a quick tap', steps: [['pointerdown', 0], ['pointerup', 0], 79], shown: true },
  { what: 'its end', steps: [['pointerdown', 0], ['pointerup', 0], 80], shown: false },
  {
    what: 'a second tap, while the first one still shows',
    steps: [['pointerdown', 0], ['pointerup', 0], 50, ['pointerdown', 0], 40],
    shown: true,
  },
])('$what on a button: pressed $shown, and never the card around it', ({ steps, shown }) => {
  const { frame, remove } = drawn(() =>
    withDirectives(h('article', withDirectives(h('button', h('span')), [[vPress, 'down']])), [[vPress]]),
  )
  undo = remove
  for (const step of steps) {
    if (typeof step === 'number') vi.advanceTimersByTime(step)
    else frame.querySelector('span')?.dispatchEvent(new PointerEvent(step[0], { bubbles: true, clientY: step[1] }))
  }
  expect(frame.querySelector('button')?.className).toBe(shown ? 'down' : '')
  expect(frame.querySelector('article')?.className).toBe('')
})
