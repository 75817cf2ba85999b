/*
 * Runs the record page against a simulated ledger backend: new bills, changed bills, midnight,
 * lost books, stale categories and order imports. openRecord mounts the page and hands back its
 * result with a few helpers. A test steers the server through `backend.answers`, where an Error is
 * a refusal and 'lost' is no answer, and then looks at `backend.sent`, the toasts and `backs`.
 * `hold` keeps an answer back until the function it returns is called, which fixes the order in
 * which answers arrive.
 */
import { expect, test, vi } from 'vitest'
import { watch } from 'vue'
import { inPage } from '@/host/testing'
import { personal, settle, team, useLedgerBackend } from '../ledger/testing'
import { getLedger } from '../ledger/useLedger'
import { useBillRecord } from './useBillRecord'

/**
 * How often the page went back; openRecord sets it to 0.
 */
let backs = 0
const { backend, hold, count } = useLedgerBackend({
  pages: { back: async () => void backs++ },
  ui: { pickOne: async ({ index = 0 }) => index, pickDate: async ({ value }) => value }, // he agrees to what stands there
})

async function openRecord(query: Record<string, string> = {}) {
  backs = 0
  // Only fills a gap, so a list that a test has set before opening stays. An id is the book's id
  // followed by the category type: '11' is an expense category of book 1, '12' an income category
  // there, '21' an expense category of book 2.
  backend.answers['category/list'] ??= ({ bookId, type }: Record<string, string>) => [
    { id: `${bookId}${type}`, name: Number(type) === 1 ? '鸡蛋' : '门店销售', type: Number(type) },
  ]
  const page = inPage(useBillRecord, { query })
  await settle()
  const type = (keys: string) => [...keys].forEach(page.result.pressAmountKey)
  const tiles = () => page.result.categories.value.map(({ id }) => id)
  return { ...page.result, page, type, tiles }
}
/**
 * Finds the first bill sent, no matter how many follow. Tests that save more than once and need a
 * later one look through `backend.sent` themselves.
 */
const sentBill = () => backend.sent.find(([path]) => /bill\/(add|update)/.test(path))?.[1]

test('an expense is written into the book that is named above, and the page leaves once', async () => {
  const releaseCount = hold('message/pendingCount')
  const { selectRecordCategory, type, saveLedgerBill, selectedCategory } = await openRecord()
  selectRecordCategory('11')
  await releaseCount() // a late hint takes nothing back
  expect(selectedCategory.value?.name).toBe('鸡蛋')
  type('12.5')
  // Two saves overlap and a third comes after the success, before the page has closed. Only the
  // first may reach the server.
  void saveLedgerBill()
  await saveLedgerBill()
  await settle()
  void saveLedgerBill()
  // Well past the 350 after which a saved bill closes the page, so a second way back would have
  // been counted too.
  await vi.advanceTimersByTimeAsync(1000)
  // toEqual passes over undefined properties, so the empty remark and the missing id of a new bill
  // need no mention.
  expect(sentBill()).toEqual({
    bookId: '1',
    type: 2,
    amount: 12.5,
    billDate: '2026-03-05',
    categoryId: '11',
    categoryName: '鸡蛋',
    categoryIcon: '',
    isOrderBill: 0,
  })
  expect([count('bill/add'), backs, backend.toasts]).toEqual([1, 1, ['保存成功']])
})

test('a bill of "今天" goes into the month in which it is saved, one of another day stays there', async () => {
  // Months count from 0 here, so this is 31 March, ten minutes before midnight.
  vi.setSystemTime(new Date(2026, 2, 31, 23, 50))
  const { selectRecordCategory, type, saveLedgerBill, recordDateLabel, form } = await openRecord()
  selectRecordCategory('11')
  type('12.5')
  expect(recordDateLabel.value).toBe('今天')
  vi.setSystemTime(new Date(2026, 3, 1, 0, 1))
  // A refusal leaves the page open with its entries, which allows a second save from the same
  // form.
  backend.answers['bill/add'] = new Error('操作太频繁')
  await saveLedgerBill()
  form.value.billDate = '2026-03-30'
  await saveLedgerBill()
  // Both attempts were refused, but what they sent shows the dates: the first had no chosen day
  // and took the new one, the second kept its own.
  const dates = backend.sent.filter(([path]) => path === 'bill/add').map(([, { billDate }]) => billDate)
  expect([dates, recordDateLabel.value]).toEqual([['2026-04-01', '2026-03-30'], '03月30日'])
})

test('a day that he has confirmed stays, though it was "今天" until midnight', async () => {
  vi.setSystemTime(new Date(2026, 0, 31, 23, 59))
  const { selectRecordCategory, type, saveLedgerBill, pickRecordDate, recordDateLabel } = await openRecord()
  selectRecordCategory('11')
  type('12.5')
  // The picker gives back the day it was shown, and that is written into the form. From then on it
  // counts as chosen, and midnight no longer moves it.
  await pickRecordDate()
  vi.setSystemTime(new Date(2026, 1, 1, 0, 1))
  void saveLedgerBill()
  await settle()
  expect([sentBill()?.billDate, recordDateLabel.value]).toEqual(['2026-01-31', '01月31日'])
})

test('a bill is changed with what it has by then, and only in its own book', async () => {
  const bill = { id: '6', bookId: '1', type: 1, amount: 88, billDate: '2026-02-01', categoryId: '12', remark: '蛋糕' }
  backend.answers['bill/getById'] = bill
  const { form, recordDateLabel, saveLedgerBill, editingBillId } = await openRecord({ billId: '6' })
  expect([editingBillId.value, form.value.amountText, recordDateLabel.value]).toEqual(['6', '88', '02月01日'])
  form.value.remark = '两个蛋糕'
  // Saving reads the bill again first. The amount was not touched here, so the 98 is taken over;
  // the remark was changed here, so it wins over the new one.
  backend.answers['bill/getById'] = { ...bill, amount: 98, remark: '大蛋糕' } // another phone's
  await saveLedgerBill()
  const changed = { ...bill, amount: 98, remark: '两个蛋糕', categoryName: '门店销售' }
  expect([sentBill(), backend.toasts]).toMatchObject([changed, ['修改成功']])

  // An empty reason means that another try may help: `failure` is set, but the bill is not
  // declared uneditable.
  for (const [other, reason] of [
    [{ ...bill, bookId: '2' }, '账单不属于当前账本'],
    [{ ...bill, isOrderBill: 1 }, '平台订单账单不支持修改'],
    [new Error('账单不存在'), '账单不存在'],
    [new Error('操作太频繁'), ''], // may pass
    ['lost', ''],
  ]) {
    backend.answers['bill/getById'] = other
    const { initialized, failure, uneditableReason } = await openRecord({ billId: '6' })
    expect([initialized.value, !!failure.value, uneditableReason.value]).toEqual([false, true, reason])
  }
})

test('a bill keeps the amount typed last, though the one before had no answer, and a category that fits its type', async () => {
  const bill = { id: '6', bookId: '1', type: 2, amount: 88, billDate: '2026-02-01', categoryId: '11', remark: '' }
  // The first look serves the opening and the second the reading before the first update. After
  // that no look is answered, so nobody can tell whether 98.50 arrived.
  let looks: unknown[] = [bill, bill, 'lost', 'lost']
  backend.answers['bill/getById'] = () => looks.shift()
  backend.answers['bill/update'] = 'lost'
  const { form, saveLedgerBill, selectRecordCategory } = await openRecord({ billId: '6' })
  form.value.amountText = '98.50'
  await saveLedgerBill()
  // Fails while reading the bill again. As an update has already gone out, this too is told as an
  // unknown end and not as a plain failure to load.
  await saveLedgerBill()
  expect(backend.toasts).toEqual(Array(2).fill('没有收到结果，请检查网络后查看'))

  looks = [{ ...bill, amount: 98.5, type: 1, categoryId: '12' }] // 98.5 had arrived; another phone made it an income
  backend.answers['bill/update'] = null
  // Leaves out '12', the category the other phone chose, and offers '15' as a second one for
  // expenses.
  backend.answers['category/list'] = ['11', '15'].map((id) => ({ id, type: 1 }))
  await getLedger().entries.loadCategories(1, true)
  // This equals the amount first loaded, yet it must be sent: 98.5 stands on the server by now.
  form.value.amountText = '88'
  selectRecordCategory('15')
  await saveLedgerBill()
  // Type and category are settled as a pair. Since '15' was chosen here, type 2 goes with it, and
  // the other phone's income type is not mixed in.
  expect(backend.sent.at(-1)?.[1]).toMatchObject({ amount: 88, type: 2, categoryId: '15' })
})

test.each([
  ['deleted', new Error('账单不存在'), '账单不存在'],
  ['moved into another book', { bookId: '2' }, '账单不属于当前账本'],
])('a bill that was %s while it was being changed is no more to be changed here', async (_, present, reason) => {
  const bill = { id: '6', bookId: '1', type: 2, amount: 88, categoryId: '11', billDate: '2026-02-01' }
  backend.answers['bill/getById'] = bill
  const { saveLedgerBill, uneditableReason, entryPanelVisible } = await openRecord({ billId: '6' })
  // Set only after the opening, so it is the reading just before the save that meets the change.
  backend.answers['bill/getById'] = present instanceof Error ? present : { ...bill, ...present }
  await saveLedgerBill()
  // No bill was sent, and the keypad is gone because the page no longer counts as initialized.
  expect([uneditableReason.value, entryPanelVisible.value, sentBill()]).toEqual([reason, false, undefined])
})

test('a category that another phone has deleted is offered no more once the server has refused it', async () => {
  const { selectRecordCategory, type, saveLedgerBill, form, tiles } = await openRecord()
  const refusal = new Error('记账分类不存在')
  selectRecordCategory('11')
  type('3')
  // One refusal for both ways of using a category: a bill and an import.
  backend.answers['bill/add'] = backend.answers['message/import'] = refusal
  backend.answers['category/list'] = [{ id: '13', type: 1 }]
  await saveLedgerBill()
  await settle()
  // The refusal made the page load the list again. '11' is not in it, so the choice is emptied
  // while the typed amount stays.
  expect([tiles(), form.value.categoryId, form.value.amountText]).toEqual([['13'], '', '3'])

  backend.answers['category/list'] = [{ id: '14', type: 1 }]
  backend.answers['message/list'] = [{ id: '4' }]
  // Called on the ledger directly, past the import sheet. The rejection is swallowed because only
  // the list loaded afterwards matters.
  await getLedger()
    .entries.importPendingMessages({ messageIds: ['4'], categoryId: '13' })
    .catch(() => {})
  await settle()
  expect(tiles()).toEqual(['14'])
})

test('only categories of the type and book now needed are on offer', async () => {
  const { tiles, selectRecordCategory, switchBillType, entryPanelVisible, form } = await openRecord()
  selectRecordCategory('11')
  // Holds back the list for incomes, so the page is seen while it has none to offer.
  const release = hold('category/list')
  void switchBillType(1)
  await settle()
  // Expense categories are still loaded but don't fit an income, so none is shown; without a
  // choice the keypad is hidden too.
  expect([tiles(), entryPanelVisible.value]).toEqual([[], false])
  void switchBillType(2)
  await settle()
  expect(tiles()).toEqual(['11'])
  // The answer for incomes arrives after the switch back to expenses and must not push their list
  // aside.
  await release()
  expect(tiles()).toEqual(['11'])

  selectRecordCategory('11')
  await getLedger().selectBook(team)
  await settle()
  expect([tiles(), form.value.categoryId]).toEqual([['21'], ''])
  await getLedger().selectBook(personal)
})

test('whoever is put out of his only team while he enters a bill goes on in a book of his own', async () => {
  backend.books = [team]
  const { selectRecordCategory, type, saveLedgerBill, tiles, form, categoriesStatus } = await openRecord()
  const { bookId } = getLedger().books
  const seen = [bookId.value]
  // A sync watcher notes each value the id passes through. With the default timing an empty id
  // between two books could go unseen.
  watch(bookId, (id) => seen.push(id), { flush: 'sync' })
  selectRecordCategory('21')
  type('3')
  backend.books = []
  backend.answers['bill/add'] = new Error('无权操作该账本')
  const categoriesOf = backend.answers['category/list'] as (query: Record<string, string>) => unknown
  // Refuses the lost team's categories only; for other books the answer set by openRecord still
  // holds.
  backend.answers['category/list'] = (query: Record<string, string>) =>
    query.bookId === '2' ? new Error('无权操作该账本') : categoriesOf(query)
  // The assignment gives back the new list, so `[0]` is the book just made, and later reads of the
  // list find it as well.
  backend.answers['book/add'] = () => (backend.books = [personal])[0]
  await saveLedgerBill()
  await settle()
  // Straight from the team to the new book, with no empty id between them. The page's watcher
  // skips a change from or to an empty id, so such a gap would leave the old choice standing.
  expect(seen).toEqual(['2', '1'])
  expect([tiles(), form.value.categoryId, form.value.amountText]).toEqual([['11'], '', '3'])
  expect(categoriesStatus.value).toBe('ready')
})

test('without any book there is no keypad, until another try makes one', async () => {
  backend.books = [team]
  const { selectRecordCategory, type, saveLedgerBill, entryPanelVisible, categoriesStatus, loadCategories, tiles } =
    await openRecord()
  selectRecordCategory('21')
  type('3')
  backend.books = []
  // Creating a book fails as well, so there is none to move to.
  for (const path of ['bill/add', 'category/list', 'book/add']) backend.answers[path] = new Error('无权操作该账本')
  await saveLedgerBill()
  await settle()
  expect([categoriesStatus.value, entryPanelVisible.value]).toEqual(['failed', false])
  // The id is a number here and is expected as text below.
  backend.answers['category/list'] = [{ id: 11, type: 1 }]
  backend.answers['book/add'] = () => (backend.books = [personal])[0]
  // Without a book this first asks for one, which now succeeds, and only then loads the
  // categories.
  await loadCategories()
  expect(tiles()).toEqual(['11'])
})

test('orders that another phone has noted are spoken of no more once their list has shown none', async () => {
  const { orderImport, pendingCount, page } = await openRecord()
  expect(pendingCount.value).toBe(1)
  const releaseCount = hold('message/pendingCount')
  // Asks for the count a second time, and that answer is held until the empty list has been seen.
  page.emit('show')
  backend.answers['message/list'] = []
  await orderImport.openOrderImportSheet()
  await releaseCount() // older than the list
  expect([backend.toasts, pendingCount.value]).toEqual([['暂无待入账订单'], 0])
})

test('while something else is saved the entry stays, and nothing is called saved', async () => {
  const { selectRecordCategory, type, saveLedgerBill, form } = await openRecord()
  const ledger = getLedger()
  // Keeps the import running, and with it the ledger's own `saving`, which makes the page's save
  // return before it sends anything.
  const release = hold('message/import')
  backend.answers['message/list'] = [{ id: '4' }]
  void ledger.entries.importPendingMessages({ messageIds: ['4'], categoryId: '11' })
  selectRecordCategory('11')
  type('3')
  await saveLedgerBill()
  expect([count('bill/add'), backend.toasts, form.value.amountText]).toEqual([0, [], '3'])
  await release()
  // The entry was left as it stood, so the same save now goes through without typing again.
  await saveLedgerBill()
  expect([count('bill/add'), backend.toasts]).toEqual([1, ['保存成功']])
})

test('imported orders are imported, whatever becomes of the count after them', async () => {
  // Two categories, with the one used later in second place: a sheet that simply took the first
  // would send '10'.
  backend.answers['category/list'] = ['10', '11'].map((id) => ({ id, name: id, type: 1 }))
  const { orderImport, selectRecordCategory } = await openRecord()
  backend.answers['message/list'] = [
    { id: '4', type: 1, orderAmount: 0.1 },
    { id: '5', type: 1, orderAmount: 0.2 },
  ]
  await orderImport.openOrderImportSheet()
  orderImport.toggleAllImportMessages()
  // In floating point 0.1 + 0.2 is 0.30000000000000004, so an exact 0.3 needs a total that is
  // rounded.
  expect([orderImport.selectedTotal.value, orderImport.areAllSelected.value]).toEqual([0.3, true])
  await orderImport.confirmOrderImport()
  expect([backend.toasts, count('message/import')]).toEqual([['请选择记账分类'], 0]) // for good, so none is chosen for him
  orderImport.closeOrderImportSheet()
  // The sheet takes its category from the page's choice. The picker then confirms the index it is
  // given, so '11' stays.
  selectRecordCategory('11')
  await orderImport.openOrderImportSheet()
  orderImport.toggleAllImportMessages()
  await orderImport.pickCategory()
  // Only the count that follows the import goes unanswered; this must not turn the import into a
  // failure or keep the sheet open.
  backend.answers['message/pendingCount'] = 'lost'
  await orderImport.confirmOrderImport()
  await settle()
  expect(backend.sent.find(([path]) => path === 'message/import')?.[1]).toEqual({
    messageIds: ['4', '5'],
    categoryId: '11',
    bookId: '1',
  })
  expect([backend.toasts.includes('导入成功'), orderImport.importSheetVisible.value]).toEqual([true, false])
})
