/*
 * Drives useMediaPanes without a component or real touches. The replaced host reports whatever
 * position the shared `finger` holds, and a helper sets it before the start and the end of each
 * swipe. The tests follow the pane and picture that result from swipes, from the content at the
 * start and from a change of product kind.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { nextTick, reactive } from 'vue'
import { replaceHost } from '@/host/testing'
import { useMediaPanes } from './useMediaPanes'

/**
 * The stub reads this at each call and ignores the event, so one dummy event serves all swipes.
 */
let finger = { x: 0, y: 0 }
let undo = () => {}
beforeEach(() => {
  undo = replaceHost({ system: { touchPoint: () => finger } })
})
afterEach(() => undo())

const all = { images: ['a', 'b', 'c'], video: 'v', tip: 't', skuId: '1', hasOwnImages: true }
const touch = new Event('touch')

function panesOf(content: Partial<typeof all> = {}, opensVideo = false) {
  // Reactive, so that a later Object.assign reaches the computed values and the watcher on skuId.
  const shown = reactive({ ...all, ...content })
  const panes = useMediaPanes(() => shown, { opensVideo })
  const swipe = (x: number, y = 0) => {
    finger = { x: 0, y: 0 }
    panes.startSwipe(touch)
    finger = { x, y }
    panes.endSwipe(touch)
    return [panes.mode.value, panes.imageIndex.value]
  }
  return { ...panes, shown, swipe }
}

test('past the ends of the pictures comes the next pane, and back', () => {
  const { swipe, showImage } = panesOf()
  expect(swipe(-100)).toEqual(['image', 0]) // the pictures turn by themselves
  showImage(2)
  // 30 px is less than the 36 a swipe needs, so even the last picture stays.
  expect(swipe(-30)).toEqual(['image', 2])
  // 90 px down is more than 0.8 × 100 across, so this counts as scrolling.
  expect(swipe(-100, 90)).toEqual(['image', 2])
  expect(swipe(-100)).toEqual(['video', 2])
  expect(swipe(-100)).toEqual(['tip', 2])
  expect(swipe(-100)).toEqual(['tip', 2])
  // Goes from tip to video; the next one enters the pictures from behind and so lands on the last,
  // index 2.
  swipe(100)
  expect(swipe(100)).toEqual(['image', 2])
})

test.each([
  [{}, false, 'image'],
  [{}, true, 'video'],
  [{ video: '' }, true, 'image'],
  [{ images: [] }, false, 'video'],
  [{ images: [], video: '', tip: '' }, false, 'tip'],
])('with %o and the video wanted %s it begins with %s', (content, opensVideo, mode) => {
  // With no media at all the list of panes is empty and the mode still falls back to "tip".
  expect(panesOf(content, opensVideo).mode.value).toBe(mode)
})

test('another kind shows its own pictures from the first', async () => {
  const { shown, show, showImage, mode, imageIndex } = panesOf()
  showImage(2)
  show('video')
  Object.assign(shown, { skuId: '2', hasOwnImages: false })
  // The watcher on skuId runs in Vue's next flush, not during the assignment.
  await nextTick()
  expect([mode.value, imageIndex.value]).toEqual(['video', 0])
  Object.assign(shown, { skuId: '3', hasOwnImages: true })
  await nextTick()
  expect(mode.value).toBe('image')
})
