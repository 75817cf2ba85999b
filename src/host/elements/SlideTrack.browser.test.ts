/*
 * Checks how a slide track turns, by itself, by its owner's index and by a finger, and what it
 * reports through `onChange`. `draw` mounts three slides in a box of 300 by 100 px, and its
 * reactive state lets a test change the props or the number of slides later. The slide in view is
 * found by asking the browser what lies at a point, so the result doesn't depend on how the track
 * moves.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { h, nextTick, reactive } from 'vue'
import { drawn, replaceHost } from '../testing'
import SlideTrack from './SlideTrack.vue'

let remove = () => {}
afterEach(() => {
  remove()
  vi.useRealTimers()
})

function draw(props: Record<string, unknown>, slides = 3) {
  const state = reactive<{ props: Record<string, unknown>; slides: number }>({ props, slides })
  // The duration is 0 unless a test gives its own, so a turn is over at once and `inView` needn't
  // wait.
  const picture = () =>
    h(SlideTrack, { style: 'width: 300px; height: 100px', duration: 0, ...state.props }, () =>
      Array.from({ length: state.slides }, (_, i) => h('b', { key: i }, String(i))),
    )
  const { frame, remove: undo } = drawn(picture)
  remove = undo
  const inView = () => {
    const box = frame.getBoundingClientRect()
    return document.elementFromPoint(box.left + 10, box.top + 10)?.textContent
  }
  return { state, frame, inView }
}

test('a circular track turns by itself while somebody can see it', async () => {
  // Only the timeouts are faked: the intersection observers below need the browser's real frames.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const page = { show: () => {}, hide: () => {} }
  const undo = replaceHost({
    pages: { onPageShow: (fn) => void (page.show = fn), onPageHide: (fn) => void (page.hide = fn) },
  })
  const change = vi.fn()
  const { frame, inView } = draw({ circular: true, autoplay: true, index: 2, onChange: change })
  undo()
  // what the track's observer sees in one frame has arrived when another one has seen the next
  for (let frames = 0; frames < 2; frames++) {
    await new Promise<unknown>((seen) => new IntersectionObserver(seen).observe(frame))
  }
  // One turn takes 3000 ms, and from index 2, the last of three, it leads round to 0.
  vi.advanceTimersByTime(3000)
  expect(change).toHaveBeenLastCalledWith({ detail: { current: 0 } })
  expect(inView()).toBe('0')

  page.hide()
  await nextTick()
  vi.advanceTimersByTime(9000)
  expect(inView()).toBe('0')
  page.show()
  await nextTick()
  vi.advanceTimersByTime(3000)
  expect(inView()).toBe('1')
})

test('slides fill the frame whatever class its owner gives it', () => {
  const { frame } = draw({ class: 'track slide' })
  expect(frame.querySelector('b')?.parentElement?.offsetWidth).toBe(300)
})

test('stands where its owner puts it, even when its own file comes later', () => {
  // Put first in the head, so a later rule of equal weight would win over it.
  const early = document.createElement('style')
  early.textContent = '.over-all { position: absolute }'
  document.head.prepend(early)
  const { frame } = draw({ class: 'over-all' })
  expect(getComputedStyle(frame.querySelector('.over-all') ?? frame).position).toBe('absolute')
  early.remove()
})

test('follows its index, and stays on a slide that exists', async () => {
  const change = vi.fn()
  const { state, inView } = draw({ index: 0, onChange: change })
  state.props = { ...state.props, index: 2 }
  await nextTick()
  expect(inView()).toBe('2')
  // The owner knows of a move it asked for, so nothing is reported. When slide 2 vanishes, the
  // track falls back to 1 by itself and has to tell.
  expect(change).not.toHaveBeenCalled()
  state.slides = 2
  await nextTick()
  expect(inView()).toBe('1')
  expect(change).toHaveBeenLastCalledWith({ detail: { current: 1 } })
})

test('keeps moving when its owner draws it anew', async () => {
  const { state, frame } = draw({ index: 0, duration: 300 })
  const movements = () => frame.querySelector('.track')?.getAnimations().length
  state.props = { index: 1, duration: 300 }
  await nextTick()
  expect(movements()).toBe(1)
  // Only the title differs, but the owner draws again in the middle of the 300 ms; the running
  // movement must survive that.
  state.props = { index: 1, duration: 300, title: '活动' }
  await nextTick()
  expect(movements()).toBe(1)
})

test('a drag turns to the next slide and is no tap', () => {
  const tap = vi.fn()
  const { frame, inView } = draw({ onClick: tap })
  const track = frame.firstElementChild
  const finger = (type: string, x: number) =>
    track?.dispatchEvent(new PointerEvent(type, { clientX: x, clientY: 10, isPrimary: true, bubbles: true }))
  // The finger goes 200 px to the left on a track 300 px wide. Dispatched pointer events bring no
  // click of their own, so the one that would follow the release is sent by hand.
  finger('pointerdown', 250)
  for (const x of [240, 150, 50]) finger('pointermove', x)
  finger('pointerup', 50)
  track?.firstElementChild?.dispatchEvent(new MouseEvent('click', { bubbles: true }))
  expect(inView()).toBe('1')
  expect(tap).not.toHaveBeenCalled()
})
