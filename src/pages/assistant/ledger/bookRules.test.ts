/*
 * Pins down who administers a book, what its access text says, and how amounts and budgets come
 * out. The cases pass through readBook, readMember and readBudget, so raw values such as isAdmin:
 * 0 are covered too.
 */
import { expect, test } from 'vitest'
import { budgetUse, describeBookAccess, describeBookTag, isBookAdmin } from './bookRules'
import { readBook, readBudget, readMember } from './ledgerRecords'
import { formatLedgerAmount } from './money'
import { useLedgerBackend } from './testing'

useLedgerBackend()

/**
 * Has no isAdmin, so the owner decides. The first case holds only while the test session's own
 * user id is '7'.
 */
const owned = { id: '2', bookType: 1, ownerUserId: '7' }

test.each([
  ['the owner', owned, undefined, true],
  ['an owner whom the book calls a member', { ...owned, isAdmin: 0 }, undefined, false],
  ['a member whose own row knows better', { ...owned, isAdmin: 0 }, { bookId: '2', isAdmin: true }, true],
  ['a row of another book', owned, { bookId: '3', isAdmin: 0 }, true],
  ['a person with his own book', { ...owned, bookType: 2, isAdmin: 1 }, undefined, false],
])('%s', (_, book, row, isAdmin) => {
  expect(isBookAdmin(readBook(book), row && readMember(row))).toBe(isAdmin)
})

test('a book says what the buyer may see', () => {
  // The repeated id '1' shows once, '2' has no name and shows its code, and '3' is left out for
  // its status 0; alone, it leaves no access.
  const granted = [
    { id: '1', permissionCode: 'A', permissionName: '查看' },
    { id: '1', permissionCode: 'A', permissionName: '查看' },
    { id: '2', permissionCode: 'B', permissionName: '', status: 1 },
    { id: '3', permissionCode: 'C', permissionName: '管理', status: 0 },
  ]
  expect(describeBookAccess(readBook({ ...owned, permissions: granted }), false)).toBe('查看、B')
  expect(describeBookAccess(readBook({ ...owned, permissions: granted.slice(3) }), false)).toBe('暂无权限')
  const book = readBook(owned)
  expect([describeBookAccess(book, true), describeBookTag(book, true)]).toEqual(['团队全部数据', '团队 · 管理员'])
})

test.each([
  [1234.5, '1,234.50'],
  [1234, '1,234'],
  [-0.5, '-0.50'],
  [-0.001, '0'],
  [123456789.01, '123,456,789.01'],
  [undefined, '0'],
])('%s reads %s', (value, text) => {
  expect(formatLedgerAmount(value)).toBe(text)
})

// 120.1 of 300 is 40.033…, rounded to 40.03. In the last case the server's zeros win over the
// computed 30 and 70.
test.each([
  [{ amount: 300, usedAmount: 120.1 }, 40.03, 179.9],
  [{ amount: 100, usedAmount: 130 }, 130, -30],
  [{ amount: 100, usedAmount: 30, usedPercent: 0, remainingAmount: 0 }, 0, 0],
])('of %o this much is used and left', (budget, percent, left) => {
  expect(budgetUse(readBudget(budget))).toEqual({ percent, left })
})
