/*
 * Draws 40 rows in a scroll area 200 px high and checks that only those near the screen keep their
 * content, while the scroll height stays the same.
 */
import { afterEach, expect, test } from 'vitest'
import { h } from 'vue'
import { drawn } from '../testing'
import OffscreenRoom from './OffscreenRoom.vue'
import ScrollArea from './ScrollArea.vue'

let remove = () => {}
afterEach(() => remove())

test('rows far from the screen leave their room behind, and come back', async () => {
  const row = (i: number) => h(OffscreenRoom, { key: i }, () => h('b', { style: 'display: block; height: 150px' }, i))
  const list = () => h(ScrollArea, { style: 'height: 200px' }, () => Array.from({ length: 40 }, (_, i) => row(i)))
  const { frame, remove: undo } = drawn(list)
  remove = undo
  const rows = () => [...frame.querySelectorAll('b')].map((one) => Number(one.textContent))
  const area = frame.firstElementChild
  await expect.poll(() => rows().length).toBeLessThan(20)
  // 40 rows of 150 px make 6000 px, so the emptied rows must still take up their full height.
  expect([rows()[0], area?.scrollHeight]).toEqual([0, 6000])
  area?.scrollTo(0, 6000)
  await expect.poll(() => rows().pop()).toBe(39)
  expect([rows().includes(0), area?.scrollHeight]).toEqual([false, 6000])
})
