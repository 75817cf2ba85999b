/*
 * Checks how a home category gets its icon, from its id first, then a word in its name, then its
 * own or its parent's icon, and how a path is found in a category tree.
 */
import { describe, expect, test } from 'vitest'
import { memoryStorage, replaceHost } from '@/host/testing'
import { findCategoryPath, type CategoryNode } from './categories'
import { normalizeHomeCategory, resolveHomeCategoryIcon } from './homeCategories'

replaceHost({ storage: memoryStorage() })
const cdn = 'https://cdn.sandbox.test'

// "cat-12" must not pass for "cat-1", so a longer id counts only after a further hyphen. A name
// holding two known words, 巧克力糖, goes by the order of the table, where 糖 stands before 巧克力. An id
// beats the name, as the last row shows.
describe('category icons', () => {
  test.each([
    ['cat-3-7', '', 'sugar'],
    ['cat-12', '新品', ''],
    ['', '巧克力糖', 'sugar'],
    ['cat-1', '巧克力', 'flour'],
  ])('%s %s → %s', (id, name, icon) => {
    // The pattern "^$" matches the empty string alone, so a row without an icon fails on any
    // address.
    const path = new RegExp(icon ? `^${cdn}/buyer/content/catalog/categories/${icon}/` : '^$')
    expect(resolveHomeCategoryIcon({ id, name })).toMatch(path)
  })

  test('are inherited', () => {
    const parent = normalizeHomeCategory({
      id: '1',
      name: '器具',
      icon: 'own',
      children: [null, { id: 2, name: '其他' }],
    })
    expect(parent).toEqual({
      id: '1',
      name: '器具',
      icon: 'own',
      children: [{ id: '2', name: '其他', icon: 'own', children: [] }],
    })
  })
})

test('a category is found with all above it', () => {
  const node = (id: string, ...children: CategoryNode[]) => ({ id, categoryName: id, categoryIcon: '', children })
  const tree = [node('1', node('2')), node('3', node('4', node('5')))]
  expect(findCategoryPath(tree, '5')?.map(({ id }) => id)).toEqual(['3', '4', '5'])
  expect(findCategoryPath(tree, '6')).toBeNull()
})
