/*
 * Puts a 300 px list with 2000 px of content into a real browser and checks where `useMessageList`
 * leaves it when sizes change. The tests alter styles from outside, as a card, a turned phone or a
 * covering page would, and measure once scroll events and the resize observer have had their turn.
 */
import { expect, it, vi } from 'vitest'
import { defineComponent, h, useTemplateRef } from 'vue'
import { nextPicture } from '@/host/clock'
import { drawn } from '@/host/testing'
import { useMessageList } from './useMessageList'

const List = defineComponent(() => {
  const { onScroll } = useMessageList(useTemplateRef('list'), useTemplateRef('content'))
  const content = () => h('div', { ref: 'content', style: 'height: 2000px' })
  return () => h('div', { ref: 'list', class: 'list', style: 'height: 300px; overflow: auto', onScroll }, [content()])
})

it('keeps the newest message in sight while a card takes room, and lets the buyer go from it', async () => {
  const { frame, remove } = drawn(() => h(List))
  const list = frame.querySelector<HTMLElement>('.list')
  if (!list) throw new Error('nothing drawn')
  const fromEnd = () => list.scrollHeight - list.clientHeight - list.scrollTop
  const seen = () => nextPicture().then(nextPicture)
  const takeRoom = async (height: number, moved: number) => {
    list.scrollTop -= moved
    list.style.height = `${height}px`
    await seen()
  }
  const fill = async (height: number) => {
    list.querySelector('div')?.style.setProperty('height', `${height}px`)
    fromEnd() // whoever measures has the browser move the list at once
    await seen()
  }
  // The list stood at its end, 1700, and is now at 1695 while the end moves to 1760. From the old
  // end that is 5 px, less than `NEAR_END`, so it still follows.
  await takeRoom(240, 5) // the browser itself moves a list a little whose blocks get their real heights
  expect(fromEnd()).toBe(0)
  await fill(1200) // the phone was turned: the same words take fewer lines
  await fill(1300)
  expect(fromEnd()).toBe(0)
  await takeRoom(200, 100)
  // 100 px scrolled away and 40 px of height lost: the list no longer follows.
  expect(fromEnd()).toBe(140)
  remove()
})

it('stays at the message that the buyer reads when his phone is turned, also while another page covers the chat', async () => {
  const { frame, remove } = drawn(() => h(List))
  const list = frame.querySelector<HTMLElement>('.list')
  const content = list?.querySelector('div')
  if (!list || !content) throw new Error('nothing drawn')
  content.style.height = 'auto'
  content.innerHTML = '<p style="height: 0; margin: 0; padding-top: 50%">早</p>'.repeat(40)
  list.style.width = '300px'
  await nextPicture().then(nextPicture)
  // A row is half as high as the list is wide, so 1530 is 10.2 rows of 150 px; at 400 px wide the
  // same place is 10.2 × 200 = 2040.
  list.scrollTop = 1530
  await new Promise((resolve) => setTimeout(resolve, 300)) // until it stands still
  list.style.width = '400px'
  await vi.waitFor(() => expect(list.scrollTop).toBe(2040))
  list.style.display = 'none'
  await nextPicture().then(nextPicture)
  list.style.width = '300px'
  list.style.display = ''
  await vi.waitFor(() => expect(list.scrollTop).toBe(1530))
  remove()
})
