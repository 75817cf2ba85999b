/*
 * Tests the budget page against a simulated backend whose lists and answers change in the middle
 * of an action, as if other phones were at work or the network had failed. They cover the loading
 * states, a change of book or month, saves that meet newer data, and the arithmetic of progress
 * and remainder.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { inPage } from '@/host/testing'
import { settle, team, useLedgerBackend } from '../ledger/testing'
import { readBudget } from '../ledger/ledgerRecords'
import { getLedger } from '../ledger/useLedger'
import { budgetProgress, budgetRemaining, useBudgetPage } from './useBudgetPage'

const { backend, count, hold } = useLedgerBackend({ pages: { back: async () => {} } })

async function openBudget() {
  const page = inPage(useBudgetPage)
  // Closing the page after each test keeps its handlers and watchers from reacting to the next
  // one.
  onTestFinished(page.close)
  await settle()
  return { ...page.result, page }
}
const total = { id: '9', budgetType: 1, amount: 500 }

test('before the list is there nothing can be edited, and nothing is 0', async () => {
  backend.answers['budget/list'] = 'lost'
  const { status, open } = await openBudget()
  expect(status.value).toBe('failed')
  backend.answers['budget/list'] = { data: [total] }
  await open()
  expect(status.value).toBe('ready')
})

test('a buyer put out of the team sees no budget of it, and no ¥0 either', async () => {
  await getLedger().initialize()
  await getLedger().selectBook(team)
  // The amount repeats the id of the book asked for, so 2 below proves the team's budget and 1 the
  // personal book's.
  backend.answers['budget/list'] = ({ bookId }: Record<string, string>) => [{ ...total, amount: Number(bookId) }]
  const { status, totalBudget } = await openBudget()
  expect([status.value, totalBudget.value?.amount]).toEqual(['ready', 2])
  getLedger().books.dropBook('2')
  // Checked before anything settles: the team's budget must be gone at once, not when the next
  // answer arrives.
  expect(status.value).toBe('waiting')
  await settle()
  expect([status.value, totalBudget.value?.amount]).toEqual(['ready', 1])
})

test('over the turn of a month no budget is set for the month before, and the new one is no ¥0', async () => {
  // Months count from 0 in `Date`: this is 31 March, ten minutes before midnight.
  vi.setSystemTime(new Date(2026, 2, 31, 23, 50))
  let kept = [{ ...total, month: 3 }]
  backend.answers['budget/list'] = ({ month }: Record<string, string>) =>
    kept.filter((one) => one.month === Number(month))
  backend.answers['budget/add'] = ({ budgetMonth, amount }: Record<string, string>) =>
    void (kept = [...kept, { ...total, id: '10', amount: Number(amount), month: Number(budgetMonth) }])
  const { totalInput, totalBudget, totalEditing, editTotal, saveMonthlyBudget, status, page } = await openBudget()
  editTotal()
  totalInput.value = '600'
  vi.setSystemTime(new Date(2026, 3, 1, 0, 1))
  const release = hold('budget/list')
  const saving = saveMonthlyBudget()
  await settle()
  // While April's list is on its way the total is undefined rather than 0, which would read as a
  // budget of nothing.
  expect([status.value, totalBudget.value]).toEqual(['waiting', undefined])
  await release()
  await saving
  // The first save is dropped at the turn of the month: nothing was added, the typed 600 is still
  // there, and the buyer reads one message, without an error beside it.
  expect([kept.length, totalInput.value, backend.toasts]).toEqual([1, '600', ['已进入新的月份，请查看后再操作']])
  // The second save finds no total for April and adds one; March keeps its 500.
  await saveMonthlyBudget()
  expect(kept.map(({ month, amount }) => [month, amount])).toEqual([
    [3, 500],
    [4, 600],
  ])

  // a phone that has slept over midnight
  editTotal()
  vi.setSystemTime(new Date(2026, 4, 1, 0, 1))
  // Showing the page again is enough to notice that May has begun, and the open editor stays open.
  page.emit('show')
  await settle()
  expect([totalEditing.value, backend.toasts.at(-1)]).toEqual([true, '已进入新的月份，请查看后再操作'])
})

test('what is there is changed, whichever phone has set it; while nobody knows, nothing is sent', async () => {
  const { totalInput, totalBudget, saveMonthlyBudget, totalEditing, editTotal } = await openBudget()
  editTotal()
  totalInput.value = '600'
  backend.answers['budget/list'] = 'lost'
  // The list is read before the write, so when that read fails no budget is added and the editor
  // stays open.
  await saveMonthlyBudget()
  expect([count('budget/add'), backend.toasts.slice(-1), totalEditing.value]).toEqual([0, ['保存失败，请重试'], true])

  let kept = [total, { ...total, id: '10' }] // two phones were at it at once
  backend.answers['budget/list'] = () => kept
  backend.answers['budget/update'] = (body: typeof total) =>
    void (kept = kept.map((one) => (one.id === body.id ? body : one)))
  backend.answers['budget/delete'] = ({ id }: Record<string, string>) =>
    void (kept = kept.filter((one) => one.id !== id))
  // Of the two totals the first is updated to 600 and the second deleted; adding a third would be
  // wrong.
  await saveMonthlyBudget()
  expect([count('budget/add'), kept.length, totalBudget.value?.amount]).toEqual([0, 1, 600])
  expect([backend.toasts.slice(-1), totalEditing.value]).toEqual([['预算已保存'], false])
})

test("a budget moved to another category keeps the amount that another phone has set, and one's own new amount counts", async () => {
  let kept = { id: '9', budgetType: 2, categoryId: '4', amount: 500 }
  backend.answers['category/list'] = [{ id: '4' }, { id: '5' }]
  const list = (backend.answers['budget/list'] = () => [kept])
  const update = (body: typeof kept) => void (kept = { ...kept, ...body })
  const { openBudgetEditor, editorCategoryId, editorAmount, saveCategoryBudget, categoryBudgets } = await openBudget()
  openBudgetEditor(categoryBudgets.value[0])
  editorCategoryId.value = '5'
  // The form was filled with 500 and the buyer changes just the category, so the 600 set meanwhile
  // has to survive his save.
  kept = { ...kept, amount: 600 }
  backend.answers['budget/update'] = (body: typeof kept) => {
    update(body)
    // The update lands, but both its answer and the list that could confirm it are lost.
    return (backend.answers['budget/list'] = 'lost')
  }
  await saveCategoryBudget() // without an answer, so he does it again
  backend.answers['budget/list'] = list
  backend.answers['budget/update'] = update
  await saveCategoryBudget()
  expect(kept).toMatchObject({ categoryId: '5', amount: 600 })

  openBudgetEditor(categoryBudgets.value[0])
  editorAmount.value = '700'
  // Now the other phone changes both fields. The buyer typed 700 and left the category alone, so
  // his amount wins and the category 4 from the other phone stays.
  kept = { ...kept, categoryId: '4', amount: 650 }
  await saveCategoryBudget()
  expect(kept).toMatchObject({ categoryId: '4', amount: 700 })
})

test('a budget that another phone has moved is changed there, and the one in its old place stays', async () => {
  const moved = { id: '9', budgetType: 2, categoryId: '4', amount: 500 }
  const added = { id: '10', budgetType: 2, categoryId: '4', amount: 80 }
  backend.answers['category/list'] = [{ id: '4' }, { id: '5' }]
  backend.answers['budget/list'] = [moved]
  const { openBudgetEditor, editorAmount, saveCategoryBudget, categoryBudgets } = await openBudget()
  openBudgetEditor(categoryBudgets.value[0])
  editorAmount.value = '700'
  // Budget 9 has moved to category 5 and another one, 10, stands in category 4. Looking up by
  // category would overwrite 10; the id leads to the right one.
  backend.answers['budget/list'] = [added, { ...moved, categoryId: '5' }]
  await saveCategoryBudget()
  const writes = backend.sent.filter(([path]) => /^budget.(update|delete|add)/.test(path))
  expect(writes).toEqual([['budget/update', expect.objectContaining({ id: '9', categoryId: '5', amount: 700 })]])
})

test('without an answer the list tells whether it was saved', async () => {
  const { totalInput, saveMonthlyBudget } = await openBudget()
  // The add is stored but its answer is lost; the list read afterwards shows 500, which is taken
  // as saved.
  backend.answers['budget/add'] = () => ((backend.answers['budget/list'] = [total]), 'lost')
  totalInput.value = '500'
  await saveMonthlyBudget()
  expect(backend.toasts.slice(-1)).toEqual(['预算已保存'])
})

// An overspent budget stops at 100 percent with 0 left, and 50 of 200 gives 25 percent with 150
// left. An amount of 0 must not divide into NaN, and 0.3 less 0.1 must be exactly 0.2, which plain
// floating point misses.
test.each([
  [{ usedPercent: 130, remainingAmount: -20 }, 100, 0],
  [{ usedAmount: 50, amount: 200 }, 25, 150],
  [{ amount: 0 }, 0, 0],
  [{ usedPercent: 33.5, usedAmount: 0.1, amount: 0.3 }, 33.5, 0.2],
])('%o', (budget, percent, left) => {
  const read = readBudget(budget)
  expect([budgetProgress(read), budgetRemaining(read)]).toEqual([percent, left])
})
