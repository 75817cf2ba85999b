import { expect, test } from 'vitest'
import { describeBookAccess, describeBookTag, isBookAdmin, readBooks, readBudgets } from './bookRules'
import type { LedgerBook, LedgerBudget, LedgerMember } from './ledgerApi'
import { formatLedgerAmount } from './money'
import { useLedgerBackend } from './testing'

useLedgerBackend()

const owned = { id: '2', bookType: 1, ownerUserId: '7' } as LedgerBook

test.each([
  ['the owner', owned, undefined, true],
  ['an owner whom the book calls a member', { ...owned, isAdmin: 0 }, undefined, false],
  ['a member whose own row knows better', { ...owned, isAdmin: 0 }, { bookId: '2', isAdmin: true }, true],
  ['a row of another book', owned, { bookId: '3', isAdmin: 0 }, true],
  ['a person with his own book', { ...owned, bookType: 2, isAdmin: 1 }, undefined, false],
])('%s', (_, book, row, isAdmin) => {
  expect(isBookAdmin(book as LedgerBook, row as LedgerMember | undefined)).toBe(isAdmin)
})

test('a book says what the buyer may see', () => {
  const granted = [
    { id: '1', permissionCode: 'A', permissionName: '查看' },
    { id: '1', permissionCode: 'A', permissionName: '查看' },
    { id: '2', permissionCode: 'B', permissionName: '', status: 1 },
    { id: '3', permissionCode: 'C', permissionName: '管理', status: 0 },
  ]
  expect(describeBookAccess({ ...owned, permissions: granted }, false)).toBe('查看、B')
  expect(describeBookAccess({ ...owned, permissions: granted.slice(3) }, false)).toBe('暂无权限')
  expect([describeBookAccess(owned, true), describeBookTag(owned, true)]).toEqual(['团队全部数据', '团队 · 管理员'])
})

test('books and budgets are read from a list and from what carries one', () => {
  const [open, closed, unset] = [
    { id: '1' },
    { id: '2', status: 0 },
    { id: '3', status: null },
  ] as unknown as LedgerBook[]
  expect(readBooks({ records: [open, closed, unset] as LedgerBook[] })).toEqual([open])
  expect(readBooks(null)).toEqual([])
  const total = { id: '1', budgetType: 1 } as LedgerBudget
  for (const answer of [[total], { data: [total] }, { list: [total] }, total])
    expect(readBudgets(answer)).toEqual([total])
})

test.each([
  [1234.5, '1,234.50'],
  [1234, '1,234'],
  [-0.5, '-0.50'],
  [-0.001, '0'],
  [123456789.01, '123,456,789.01'],
  [undefined, '0'],
  ['x', '0'],
])('%s reads %s', (value, text) => {
  expect(formatLedgerAmount(value)).toBe(text)
})
