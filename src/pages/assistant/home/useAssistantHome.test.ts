/*
 * Runs the ledger's home against a mocked backend and checks when it loads again and what stays
 * right when requests fail or overlap. `openHome` mounts the page once, and its `show` stands for
 * coming back to it. The number of requests for the monthly statistics serves as the count of
 * loads.
 */
import { expect, test, vi } from 'vitest'
import { invalidatePageRefresh } from '@/base/navigation/refreshGate'
import { inPage } from '@/host/testing'
import type { LedgerBill } from '../ledger/ledgerRecords'
import { settle, team, useLedgerBackend } from '../ledger/testing'
import { LEDGER_HOME } from '../ledger/useLedger'
import { useAssistantHome } from './useAssistantHome'
import { useBillRows } from './useBillRows'
import { usePendingImport } from './usePendingImport'

const { backend, hold, count } = useLedgerBackend({ ui: { modal: async () => ({ confirm: true, cancel: false }) } })
const loads = () => count('book/monthlyStatistics')

async function openHome() {
  // Marks the home as stale, so that its first show loads whatever an earlier test has left fresh.
  invalidatePageRefresh(LEDGER_HOME)
  const page = inPage(useAssistantHome)
  await settle()
  const show = async () => {
    page.emit('show')
    await settle()
  }
  return { ...page.result, show }
}

test('the home loads again when it is stale, old, or could not load all of it', async () => {
  const { show } = await openHome()
  await show()
  // The second show finds the page fresh, so only the opening has loaded.
  expect(loads()).toBe(1)
  backend.answers['budget/list'] = 'lost'
  invalidatePageRefresh(LEDGER_HOME)
  await show()
  await show()
  // The stale mark causes load 2. It misses the budget, which makes the page stale again, so the
  // next show causes load 3.
  expect(loads()).toBe(3)
  backend.answers['budget/list'] = []
  await show()
  await vi.advanceTimersByTimeAsync(300_000)
  await show()
  // Load 4 gets the budget and leaves the page fresh; load 5 comes from the 300,000 ms that have
  // passed since.
  expect(loads()).toBe(5)
})

test('a bill saved while the home still loads is on it at the next show', async () => {
  const release = hold('book/monthlyStatistics')
  const { ledger, show } = await openHome()
  backend.answers['book/monthlyStatistics'] = { profitAmount: 7 }
  // Falls within the first load. That load marked the page as fresh when it began, not when it
  // ends, so this mark survives it.
  invalidatePageRefresh(LEDGER_HOME) // the record page has saved it
  // Lets the second load through while the first still waits. The first is released last and must
  // not replace the 7.
  backend.held.clear()
  await show()
  await release()
  expect([loads(), ledger.month.summary.value?.profitAmount]).toEqual([2, 7])
})

test('a refund that the record page has heard of brings its sum along at the next show, and no older one', async () => {
  const sums = (refundCount: number) => {
    backend.answers['message/pendingCount'] = { orderCount: 0, refundCount }
    backend.answers['book/groups'] = [{ type: 2, pendingCount: refundCount, totalAmount: refundCount * 80 }]
  }
  sums(0)
  const { ledger, reload, show } = await openHome()
  const { pendingRows } = usePendingImport(ledger, reload)
  sums(1)
  // Only the count is asked for again. The groups still belong to a count of 0, so the total must
  // be undefined until the next show brings 1 * 80 = 80.
  await ledger.month.loadPendingCount()
  expect(pendingRows.value[1]).toEqual({ type: 2, count: 1, total: undefined })
  await show()
  expect(pendingRows.value[1]).toEqual({ type: 2, count: 1, total: 80 })
})

test('without any book the page says that it failed, and tries again', async () => {
  backend.answers['book/list'] = 'lost'
  const { hasNoBook, open } = await openHome()
  // No toast, because the page shows the missing book itself.
  expect([hasNoBook.value, backend.toasts]).toEqual([true, []])
  delete backend.answers['book/list']
  await open()
  expect(hasNoBook.value).toBe(false)
})

test('after a team was left its place has the money of the next book, with or without a new list', async () => {
  const { ledger, show } = await openHome()
  await ledger.selectBook(team)
  // From here on no new list of books can be had, so the next book has to come from what is
  // already known.
  backend.answers['book/list'] = 'lost'
  ledger.books.dropBook('2')
  invalidatePageRefresh(LEDGER_HOME)
  await show()
  expect([ledger.month.summary.status, ledger.month.summary.value?.profitAmount]).toEqual(['ready', 103])
  expect(ledger.isHomeComplete.value).toBe(true)
})

test('a deleted bill and its money are gone although nothing can be loaded after it', async () => {
  backend.answers['book/monthlyStatistics'] = { incomeAmount: 10, expenseAmount: 5.3, profitAmount: 4.7, billCount: 3 }
  const { ledger, reload } = await openHome()
  const { deleteLedgerBill } = useBillRows(ledger, reload)
  const [bill] = ledger.month.bills.value as [LedgerBill]
  // Neither the bills nor the sums can be loaded after the delete, so what is shown must be worked
  // out from what was there.
  for (const path of ['bill/findByPage', 'book/monthlyStatistics']) backend.answers[path] = 'lost'
  // Two taps on the same bill at once must send a single delete.
  await Promise.all([deleteLedgerBill(bill), deleteLedgerBill(bill)])
  await settle()
  expect([ledger.month.bills.value, count('bill/delete')]).toEqual([[], 1])
  // The bill was an expense of 5: 5.3 - 5 = 0.3 spent, 4.7 + 5 = 9.7 profit, and 3 - 1 = 2 bills.
  expect(ledger.month.summary.value).toMatchObject({ expenseAmount: 0.3, profitAmount: 9.7, billCount: 2 })
  expect(backend.toasts).toContain('已删除')
  expect(backend.toasts).not.toContain('删除失败，请重试')
})

test.each(['list', 'book', 'month'])('when a %s has no bills left, the right to read them may be gone', async (of) => {
  const granted = (...codes: string[]) => [
    { userId: '7', permissions: codes.map((permissionCode) => ({ permissionCode })) },
  ]
  backend.answers['book-member/members'] = granted('LEDGER_BILL_VIEW_ALL')
  const { ledger, switchAssistantTab, reload, changeLedgerMonth } = await openHome()
  await ledger.selectBook({ ...team, isAdmin: false })
  const mayRead = () => ledger.team.hasPermission('LEDGER_BILL_VIEW_ALL')
  // Read before the backend's answer changes, to show that the right was there at first.
  const before = mayRead()
  backend.answers['book-member/members'] = granted()
  backend.answers['bill/findByPage'] = { list: [] }
  // Three ways to an empty list: the grouped bills of the detail tab, the bills of another month,
  // and those of the same month loaded again. Each must fetch the team's rights anew.
  if (of === 'list') await switchAssistantTab('detail')
  else await (of === 'month' ? changeLedgerMonth('2025-12') : reload())
  expect([before, mayRead()]).toEqual([true, false])
})
