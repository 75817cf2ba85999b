/*
 * Measures the drawn category card, because both rules are about room: entries are equally wide
 * whatever their names, and the height stays the same with one page of categories or two.
 */
import { expect, it, onTestFinished } from 'vitest'
import { h, nextTick, shallowRef } from 'vue'
import { drawn } from '@/host/testing'
import CategoryCard from './CategoryCard.vue'

const named = (names: string[]) =>
  names.map((categoryName, i) => ({ id: `${i}`, categoryName, categoryIcon: '', children: [] }))

it('a long name takes no room from the other categories', () => {
  const categories = named(['面粉', '糖', '一个长得放不下的类目名称'])
  const { frame, remove } = drawn(() => h(CategoryCard, { categories }))
  onTestFinished(remove)
  const widths = [...frame.querySelectorAll('li')].map((entry) => Math.round(entry.getBoundingClientRect().width))
  expect(widths[2]).toBe(widths[0])
})

it('takes no more room for a second page, neither before its file is there nor afterwards', async () => {
  const flours = (count: number) => named(Array.from({ length: count }, () => '面粉'))
  // The render function reads this ref, so replacing the array draws the card again.
  const categories = shallowRef(flours(10))
  const { frame, remove } = drawn(() => h(CategoryCard, { categories: categories.value }))
  onTestFinished(remove)
  const look = () => [frame.getBoundingClientRect().height, frame.querySelectorAll('li').length]
  const [height] = look()
  categories.value = flours(12)
  await nextTick()
  // Of the 12 categories the first 10 stand there at once; the other 2 come with the second page's
  // file, which is why the last check polls.
  expect(look()).toEqual([height, 10])
  await expect.poll(look).toEqual([height, 12])
})
