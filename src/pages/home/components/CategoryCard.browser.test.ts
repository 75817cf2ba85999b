import { expect, it, onTestFinished } from 'vitest'
import { h } from 'vue'
import { drawn } from '@/host/testing'
import CategoryCard from './CategoryCard.vue'

it('a long name takes no room from the other categories', () => {
  const categories = ['面粉', '糖', '一个长得放不下的类目名称'].map((categoryName, i) => ({
    id: `${i}`,
    categoryName,
    categoryIcon: '',
    children: [],
  }))
  const { frame, remove } = drawn(() => h(CategoryCard, { categories }))
  onTestFinished(remove)
  const widths = [...frame.querySelectorAll('li')].map((entry) => Math.round(entry.getBoundingClientRect().width))
  expect(widths[2]).toBe(widths[0])
})
