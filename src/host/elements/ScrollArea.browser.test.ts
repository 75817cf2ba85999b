/*
 * Checks when a scroll area tells of its end and which offset it keeps while its content, its
 * window or its bound props change. Most tests go through `draw`, whose reactive state changes the
 * content height and the props of an area that stays mounted. Sizes are fixed in px, so each
 * expected offset can be reckoned by hand.
 */
import { page } from 'vitest/browser'
import { afterEach, expect, test, vi } from 'vitest'
import { h, nextTick, reactive } from 'vue'
import { holdPlaces } from '../heldPlace'
import { drawn, replaceHost } from '../testing'
import ScrollArea from './ScrollArea.vue'

let remove = () => {}
afterEach(() => remove())

/**
 * The area is 200 px high and so is its last block, which makes the greatest offset equal to
 * `content`: 1000 at first.
 */
function draw(props: Record<string, unknown>) {
  const state = reactive<{ content: number; props: Record<string, unknown> }>({ content: 1000, props })
  const picture = () =>
    h(ScrollArea, { style: 'height: 200px', ...state.props }, () => [
      h('div', { style: `height: ${state.content}px` }),
      h('div', { id: 'last', style: 'height: 200px' }),
    ])
  const { frame, remove: undo } = drawn(picture)
  remove = undo
  const area = frame.firstElementChild
  if (!(area instanceof HTMLElement)) throw new Error('nothing drawn')
  // Resolves at the next scroll event. The offset must really change, or no event comes and the
  // test hangs; a value beyond the end is cut to the greatest offset.
  const scroll = async (top: number) => {
    const told = new Promise((resolve) => area.addEventListener('scroll', resolve, { once: true }))
    area.scrollTop = top
    await told
  }
  return { state, frame, area, scroll }
}

test('tells of its end once for each arrival, and again after the content has grown', async () => {
  const end = vi.fn()
  const { state, scroll } = draw({ onEnd: end })
  // 100 px before the end is still too far; 960 leaves 40 px and counts as an arrival, and 980
  // belongs to the same one.
  await scroll(900)
  expect(end).not.toHaveBeenCalled()
  await scroll(960)
  await scroll(980)
  expect(end).toHaveBeenCalledTimes(1)
  // The end moves to 1010, so the offset 1000 arrives anew, 10 px before it, though the area never
  // went far away in between.
  state.content = 1010
  await nextTick()
  await scroll(1000)
  expect(end).toHaveBeenCalledTimes(2)
  await scroll(0)
  await scroll(1010)
  expect(end).toHaveBeenCalledTimes(3)
})

test('rows that turn out lower than reckoned bring the end without a scroll', async () => {
  const end = vi.fn()
  const { state, scroll } = draw({ onEnd: end })
  await scroll(700)
  // The offset 700 had 300 px below it and now has 40. It stays valid, so the browser has no
  // reason to send a scroll event.
  state.content = 740
  await vi.waitFor(() => expect(end).toHaveBeenCalledTimes(1))
})

test('a list that has grown and still ends in sight asks for more', async () => {
  const end = vi.fn()
  const { state } = draw({ onEnd: end })
  const grow = async (rows: number, content: number) => {
    state.content = content
    state.props = { onEnd: end, rows }
    await nextTick()
  }
  // With no content the last block just fills the area, and with 40 px the end is 40 px away: both
  // times it is in sight without a scroll. An emptied list, and one that then grows to 1000 px,
  // ask for nothing.
  await grow(1, 0)
  await grow(2, 40)
  expect(end).toHaveBeenCalledTimes(2)
  await grow(0, 0)
  await grow(9, 1000)
  expect(end).toHaveBeenCalledTimes(2)
})

test('a shorter list in the place of another one tells of its own end', async () => {
  const end = vi.fn()
  const { state, scroll } = draw({ onEnd: end, rows: 10 })
  // Cut to 1000, the end of the first list. The second one ends at 300, so its end must be told
  // although it lies higher than the one told before.
  await scroll(5000)
  expect(end).toHaveBeenCalledTimes(1)
  state.content = 0
  state.props = { onEnd: end, rows: 0 }
  await nextTick()
  state.content = 300
  state.props = { onEnd: end, rows: 6 }
  await nextTick()
  await scroll(5000)
  expect(end).toHaveBeenCalledTimes(2)
})

test('a window of another width draws all rows in another size, and the one in sight stays, on a page below too', async () => {
  holdPlaces()
  const rows = Array.from({ length: 40 }, (_, i) => h('p', { id: `row-${i}`, style: 'height: 40vw; margin: 0' }))
  const { frame, remove: end } = drawn(() => h(ScrollArea, { style: 'height: 300px' }, () => rows))
  remove = end
  const area = frame.firstElementChild as HTMLElement
  // A row is 40% of the window's width, 150 px at 375, so this offset of 3075 stands in the middle
  // of row 20. At 700 px the same place is 5740.
  area.scrollTop = 20.5 * 0.4 * 375
  await new Promise((resolve) => setTimeout(resolve, 400)) // until it stands still
  for (const width of [700, 360, 375]) {
    // Hidden while the width changes, as a page below another one is: the area has no box then and
    // can keep its place only once it is shown again.
    frame.style.display = 'none'
    await page.viewport(width, 812)
    frame.style.display = ''
    await vi.waitFor(() => expect(area.scrollTop / (0.4 * width)).toBeCloseTo(20.5, 1))
  }
})

test('a bound offset moves it only when the value changes', async () => {
  const { state, area, scroll } = draw({ top: 1 })
  expect(area.scrollTop).toBe(1)
  await scroll(500)
  // Draws the area anew with the same `top` of 1, which must not pull it back from where it was
  // scrolled to.
  state.content = 1200
  await nextTick()
  expect(area.scrollTop).toBe(500)
  state.props = { top: 0 }
  await nextTick()
  expect(area.scrollTop).toBe(0)
  // The block `last` begins after 1200 px of content, which is also the greatest offset.
  state.props = { top: 0, intoView: 'last' }
  await nextTick()
  expect(area.scrollTop).toBe(1200)
})

test('an offset bound while the page is covered is applied at its next show', async () => {
  let show = () => {}
  // Catches the callback that the area registers while it is set up, so the replaced host can be
  // undone right after the drawing.
  const undo = replaceHost({ pages: { onPageShow: (fn) => void (show = fn) } })
  const { state, frame, area } = draw({ top: 0 })
  undo()
  // An element without a box can't be scrolled, so the new offset has to wait for `show`.
  frame.style.display = 'none'
  state.props = { top: 300 }
  await nextTick()
  frame.style.display = ''
  show()
  expect(area.scrollTop).toBe(300)
})

// `from` adds or drops rows at the top, and a new `room` changes the key, so Vue replaces all row
// elements instead of moving them.
test('the row in sight stays put when the list changes above it, also when it is drawn anew', async () => {
  const state = reactive({ from: 10, room: 0 })
  const row = (i: number) => h('p', { key: i, 'data-row': i, style: 'height: 50px; margin: 0' }, i)
  const { frame, remove: undo } = drawn(() =>
    h(ScrollArea, { style: 'height: 200px' }, () =>
      h(
        'div',
        { key: state.room },
        Array.from({ length: 30 }, (_, i) => row(state.from + i)),
      ),
    ),
  )
  remove = undo
  const area = frame.firstElementChild as HTMLElement
  const firstInSight = () => {
    const { top } = area.getBoundingClientRect()
    const found = [...area.querySelectorAll('p')].find((one) => one.getBoundingClientRect().bottom > top)
    return [found?.innerText, Math.round((found?.getBoundingClientRect().top ?? 0) - top)]
  }
  area.scrollTop = 320
  // Rows are 50 px high: row 16 is the seventh and begins at 300, 20 px above the edge at 320.
  // When the list starts at 8, it begins at 400 and the offset has to become 420.
  expect(firstInSight()).toEqual(['16', -20])
  for (const change of [{ from: 8 }, { from: 5, room: 1 }, { from: 12, room: 2 }]) {
    Object.assign(state, change)
    await nextTick()
    await new Promise(requestAnimationFrame)
    await new Promise(requestAnimationFrame)
    expect(firstInSight()).toEqual(['16', -20])
  }
  // At the very top no row is held, so a row added above comes into sight.
  area.scrollTop = 0
  state.from = 9
  await nextTick()
  expect(firstInSight()).toEqual(['9', 0])
})
