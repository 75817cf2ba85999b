/*
 * Drives the one shared ledger through its public parts against a faked backend, and checks above
 * all what may still land in the state when answers come late, get lost or are refused. Tests open
 * the ledger, set what the backend answers by path, hold some paths back, change book, month or
 * login meanwhile, and then look at the state and at the requests sent. An answer is worked out
 * when the request is made and delivered on release, so the order of hold, call, settle and
 * changed answer decides what counts as old. The usual profit is book id times 100 plus month: 103
 * is book 1 in March, the faked present.
 */
import { expect, test, vi } from 'vitest'
import { clearSession } from '@/base/login/clearSession'
import { useUserStore } from '@/shared/account/userStore'
import type { LedgerBill, LedgerBillSaveRequest } from './ledgerRecords'
import { personal, settle, team, useLedgerBackend } from './testing'
import { getLedger, resetLedger, type Ledger } from './useLedger'

/**
 * Called once at the top, because it registers the hooks that give each test a new backend state
 * and reset the ledger afterwards. The backend object stays the same and has its fields replaced,
 * so it may be destructured here.
 */
const { backend, hold, count } = useLedgerBackend()

/**
 * The ledger is a single instance for the whole file, so a test starts clean only because the hook
 * after the one before has reset it. Opening already loads book list, rights and overview: answers
 * meant for that first load must be set before this call.
 */
async function openLedger() {
  const ledger = getLedger()
  await ledger.initialize()
  return ledger
}
/**
 * Bills carry nothing but an id, so a day's sum can't be derived from them: a sum that shows up in
 * an expectation came with the day itself.
 */
const day = (billDate: string, ids: string[], expenseAmount = 0) => ({
  billDate,
  expenseAmount,
  bills: ids.map((id) => ({ id })),
})

test('a buyer without a book gets his own one, also when the answer to that is lost', async () => {
  backend.books = []
  // The comma expression creates the book on the server and then evaluates to "lost", so the
  // request throws although its work is done.
  backend.answers['book/add'] = () => ((backend.books = [personal]), 'lost')
  const ledger = await openLedger()
  expect([ledger.books.currentBook.value, backend.storage.content.get('assistant_selected_book_id')]).toEqual([
    personal,
    '1',
  ])
  // The rescue reads the list again and doesn't send a second add, which could leave the buyer
  // with two books.
  expect(count('book/add')).toBe(1)
})

test('the month and book on show have their own money, whatever answers late', async () => {
  const ledger = await openLedger()
  expect(ledger.month.summary.value?.profitAmount).toBe(103)

  // The April request has to be on its way before the next hold replaces this one. Its answer,
  // 104, is fixed by then and becomes the late one.
  const release = hold('book/monthlyStatistics')
  const ends: string[] = []
  void ledger.month.setMonth(2026, 4).then(() => ends.push('April'))
  await settle()
  expect([ledger.month.summary.value, ledger.month.summary.status]).toEqual([undefined, 'waiting'])
  // A second hold on the same path takes the place of the first in the map; releasing the first
  // leaves it alone, so the two answers can be let go one after the other.
  const releaseNewer = hold('book/monthlyStatistics')
  void ledger.selectBook(team).then(() => ends.push('team'))
  await settle()
  await release()
  expect([ledger.month.summary.value, ends]).toEqual([undefined, []]) // whoever asked waits for what counts
  await releaseNewer()
  // Book 2 in April gives 2 * 100 + 4 = 204, and now both callers are done, the one who asked for
  // April too.
  expect([ledger.month.summary.value?.profitAmount, ends.length]).toEqual([204, 2])
})

test('what could not be loaded says so, and stays when it is for the same month', async () => {
  const ledger = await openLedger()
  for (const path of ['book/monthlyStatistics', 'bill/findByPage', 'message/pendingCount'])
    backend.answers[path] = 'lost'
  await ledger.month.loadOverview()
  // The lost reload was for March again, so the earlier 103 and the one bill still are true enough
  // to show. The count of messages, 1 before, falls back to zeros instead.
  expect([ledger.month.summary.value?.profitAmount, ledger.month.bills.value.length]).toEqual([103, 1])
  expect(ledger.month.pendingMessageCount.value).toEqual({ orderCount: 0, refundCount: 0 })
  await ledger.month.setMonth(2026, 4)
  expect([ledger.month.summary.value, ledger.month.bills.value]).toEqual([undefined, []])
  // The budget was not among the lost paths. A path without an answer of its own gets null with a
  // success code, which counts as loaded.
  expect([ledger.month.summary.status, ledger.month.bills.status, ledger.month.budget.status]).toEqual([
    ...['failed', 'failed', 'ready'],
  ])
})

test('a bill saved while the overview loads is in the next one, and its caller waits for it', async () => {
  const ledger = await openLedger()
  const release = hold('book/monthlyStatistics')
  void ledger.month.loadOverview()
  // Without this the first request might be asked after the answer below has changed, and both
  // loads would bring 1.
  await settle()
  backend.answers['book/monthlyStatistics'] = { profitAmount: 1 }
  const reloaded = ledger.month.loadOverview()
  await release()
  await reloaded
  expect(ledger.month.summary.value?.profitAmount).toBe(1)
})

test('the day list joins a day that a page has cut, and follows month and filters', async () => {
  const ledger = await openLedger()
  await ledger.month.setBillFilters({ type: 2 })
  // The day list has not been opened yet, so a changed filter has nothing to renew and sends
  // nothing.
  expect(count('bill/findGroupedByPage')).toBe(0)
  backend.answers['bill/findGroupedByPage'] = { list: [day('2026-03-05', ['a', 'b'], 9)], pageNum: 1, pages: 2 }
  await ledger.month.loadGroupedBills()
  // The second page starts with the day that the first one ended with and repeats bill b. Joined,
  // the day holds a, b and c once each, under the newer sum 12 instead of 9 or 21.
  backend.answers['bill/findGroupedByPage'] = {
    list: [day('2026-03-05', ['b', 'c'], 12), day('2026-03-04', ['d'])],
    pageNum: 2,
    pages: 2,
  }
  // Two calls for the next page at the same time share one request: the count below is 2, first
  // page included.
  await Promise.all([ledger.month.loadGroupedBills(false), ledger.month.loadGroupedBills(false)])
  expect(ledger.month.groupedBills.value.map((one) => [one.expenseAmount, one.bills.map(({ id }) => id)])).toEqual([
    [12, ['a', 'b', 'c']],
    [0, ['d']],
  ])
  expect([ledger.month.hasMoreGroupedBills.value, count('bill/findGroupedByPage')]).toEqual([false, 2])

  const release = hold('bill/findGroupedByPage')
  void ledger.month.setBillSearchKeyword(' 鸡蛋 ')
  await settle()
  expect([ledger.month.groupedBills.value, ledger.month.groupedBills.status]).toEqual([[], 'waiting'])
  // The held request has its answer already, so this one can only reach the newer question. The
  // blank keyword asked next is trimmed away and sent as none.
  backend.answers['bill/findGroupedByPage'] = { list: [day('2026-03-01', ['e'])] }
  const newer = ledger.month.setBillSearchKeyword('  ')
  await release()
  await newer
  expect(ledger.month.groupedBills.value).toMatchObject([day('2026-03-01', ['e'])])
  expect(backend.sent.filter(([path]) => path === 'bill/findGroupedByPage').map(([, query]) => query.keyword)).toEqual([
    ...[undefined, undefined, '鸡蛋', undefined, undefined], // both pages that were held
  ])
})

test('a long month is read a few pages at a time until another question comes, and a saved amount needs no answer', async () => {
  const ledger = await openLedger()
  backend.answers['bill/findGroupedByPage'] = ({ pageNum }: Record<string, string>) => ({
    list: [{ billDate: '2026-03-05', expenseAmount: 40, bills: [{ id: `bill ${pageNum}`, type: 2, amount: 3 }] }],
    pages: 12,
    total: 12,
  })
  await ledger.month.loadGroupedBills()
  // Twelve pages are held after this, so a renewal has twelve to read again.
  for (let page = 2; page <= 12; page++) await ledger.month.loadGroupedBills(false)
  const before = count('bill/findGroupedByPage')
  const release = hold('bill/findGroupedByPage')
  const renewal = ledger.month.loadGroupedBills()
  await settle()
  // All answers are held back, so these five are what the renewal asks for at once, before it has
  // heard anything.
  expect(count('bill/findGroupedByPage') - before).toBe(5)

  const [bill] = ledger.month.groupedBills.value[0]?.bills ?? []
  // The change shows while the renewal still waits: the day's 40 loses the old 3 and gains the new
  // 10, which makes 47.
  if (bill) ledger.month.showChange({ ...bill, type: 2, amount: 10, isOrderBill: 0 })
  const [shown] = ledger.month.groupedBills.value
  expect([shown?.expenseAmount, shown?.bills[0]?.amount]).toEqual([47, 10])

  void ledger.month.setBillFilters({ type: 1 })
  await release()
  await renewal
  // Five pages of the renewal and one for the new filter. Had the renewal gone on, its other seven
  // pages would be counted too.
  expect(count('bill/findGroupedByPage') - before).toBe(6)
})

// With 3 bills the older day is complete, and its sum is 2 * 15.95 = 31.9. With 20 it may go on,
// so the 19 known bills (303.05) are not trusted and the day's own sum from the grouped answer,
// 99, is shown. Within this test `count` is the number of bills and hides the helper of that name.
test.each([
  ['ends', 3, 31.9],
  ['goes on behind the first page', 20, 99],
])('the latest bills stand under their own days with whole sums, also when one %s', async (_, count, sum) => {
  const list = Array.from({ length: count }, (_, i) => ({
    id: i + 1,
    type: 2,
    billDate: i ? '2026-03-04' : '2026-03-05',
    amount: i ? 15.95 : 100,
  }))
  backend.answers['bill/findByPage'] = { list }
  backend.answers['bill/findGroupedByPage'] = { list: [day('2026-03-04', ['2'], 99)] }
  const ledger = await openLedger()
  expect(ledger.month.recentDays.value.map((one) => [one.expenseAmount, one.bills.map(({ id }) => id)])).toEqual([
    [100, ['1']],
    [sum, ['2', '3']],
  ])
})

test('days without a date keep their own sums, and stay off the chart', async () => {
  const ledger = await openLedger()
  const undated = (id: number, expenseAmount: number) => ({ billDate: null, expenseAmount, bills: [{ id }] })
  // Two days share the date null. Joined as one day they would lose a sum, so 5 and 7 must both
  // come out.
  backend.answers['bill/findGroupedByPage'] = { list: [undated(1, 5), day('2026-03-05', ['2'], 9), undated(3, 7)] }
  await Promise.all([ledger.month.loadGroupedBills(), ledger.statistics.loadStatistics()])
  expect(ledger.month.groupedBills.value.map((one) => one.expenseAmount)).toEqual([5, 9, 7])
  expect(ledger.statistics.latestDays.value.map((one) => one.expenseAmount)).toEqual([9])
})

test("the statistics' sums are as new as their days, and nothing older stays beside them", async () => {
  const ledger = await openLedger()
  const { summary, categoryRanking, latestDays } = ledger.statistics
  const eggs = { categoryId: '1', categoryName: '鸡蛋' }
  backend.answers['statistics/categoryRanking'] = { income: [], expense: [eggs] }
  backend.answers['book/monthlyStatistics'] = { profitAmount: 1534 }
  await ledger.statistics.loadStatistics()
  expect([summary.value?.profitAmount, categoryRanking.value.expense.length]).toEqual([1534, 1])

  backend.answers['statistics/categoryRanking'] = 'lost'
  backend.answers['bill/findGroupedByPage'] = { list: [day('2026-03-05', ['1'], 9)] }
  // The rejection, if there is one, is swallowed here: what matters is the state that the load
  // leaves behind.
  await ledger.statistics.loadStatistics().catch(() => {})
  expect([latestDays.value.length, categoryRanking.status]).toEqual([1, 'failed'])
})

// Day 5 is cut by the page border and must be counted once. Day 1 ends the second page of three
// and might go on, so it is left out and the chart runs from 2 to 9, oldest first.
test('the chart has whole days, of as many pages as it takes', async () => {
  const ledger = await openLedger()
  const pages = [
    [9, 8, 7, 6, 5].map((n) => day(`2026-03-0${n}`, [`${n}`], n)),
    [5, 4, 3, 2, 1].map((n) => day(`2026-03-0${n}`, [`${n}b`], n)),
  ]
  // A request that carries a type gets an empty list, so the chart would stay empty if the filter
  // set below for the month's bills reached its query.
  backend.answers['bill/findGroupedByPage'] = ({ pageNum, type }: Record<string, string>) => ({
    list: type ? [] : pages[Number(pageNum) - 1],
    pages: 3,
  })
  await ledger.month.setBillFilters({ type: 1 })
  await ledger.statistics.loadStatistics()
  expect(ledger.statistics.latestDays.value.map((one) => one.expenseAmount)).toEqual([2, 3, 4, 5, 6, 7, 8, 9])
  expect(count('bill/findGroupedByPage')).toBe(2)
})

test('a team that the buyer left, or that put him out, is gone; one that he just joined stays', async () => {
  const ledger = await openLedger()
  await ledger.selectBook(team)
  // The first list held team 2, so its absence now means that the buyer is out, and the personal
  // book takes over. Book 3 below has never been in a list, so its absence there only means that
  // the list is behind.
  backend.books = [personal]
  await ledger.refreshAll()
  expect([ledger.books.currentBook.value, ledger.books.selectedBookId.value]).toEqual([personal, '1'])

  const joined = { ...team, id: '3' }
  ledger.books.addBook(joined)
  await ledger.selectBook(joined)
  await ledger.refreshAll() // this list doesn't know it yet
  expect([ledger.books.currentBook.value?.id, ledger.books.books.value.length]).toEqual(['3', 2])

  backend.books = [personal, joined]
  const release = hold('book/list')
  void ledger.books.loadBooks(true) // knows nothing of the leaving
  await settle()
  backend.books = [personal]
  ledger.books.dropBook('3')
  // Keeping a book replaces an entry that is there and never adds one, so the late change can't
  // bring the dropped book back.
  ledger.books.keepBook(joined) // a change that was on its way is answered
  expect([ledger.books.currentBook.value, ledger.books.books.value]).toEqual([personal, [personal]])
  // Dropping the book cancelled the running load, so this starts a new one. Its request is held by
  // the same hold, and the release delivers both answers, of which the older still has book 3.
  const fresh = ledger.books.loadBooks(true, { selectPersonalBook: true })
  await release()
  expect(await fresh).toEqual([personal])
})

test('a book read back late does not become the current one again', async () => {
  const ledger = await openLedger()
  await ledger.selectBook(team)
  const release = hold('book/getById')
  backend.answers['book/getById'] = { ...team, inviteCode: 'NEW' }
  const read = ledger.books.rereadBook('2')
  await settle()
  await ledger.selectBook(personal)
  await release()
  // The guard on the login still holds here; the read is dropped because book 2 is no longer the
  // current one when its answer comes.
  expect([await read, ledger.books.currentBook.value]).toEqual([undefined, personal])
})

test('rights are those of the own row, else of the grants, and none when nobody tells', async () => {
  const asMember = { ...team, isAdmin: false }
  // The row is the buyer's own by its user id 7. Its name is out of date on purpose: the members
  // show the nickname of the login instead.
  const row = {
    bookId: '2',
    userId: '7',
    userName: '旧名',
    permissions: [{ permissionCode: 'LEDGER_BUDGET_VIEW' }, {}],
  }
  backend.answers['book-member/members'] = [row]
  const ledger = await openLedger()
  expect(ledger.team.canEditMonthlyBudget.value).toBe(true) // his own book
  await ledger.selectBook(asMember)
  expect([ledger.team.canViewMonthlyBudget.value, ledger.team.canEditMonthlyBudget.value]).toEqual([true, false])
  expect([ledger.team.members.value[0]?.userName, ledger.team.isTeamAdmin.value]).toEqual(['张小禾', false])

  backend.answers['book-member/members'] = 'lost'
  backend.answers['permission/current'] = [{ permissionCode: 'LEDGER_BUDGET_EDIT' }]
  await ledger.team.loadTeamContext()
  expect([ledger.team.members.value, ledger.team.canEditMonthlyBudget.value]).toEqual([[], true])
  backend.answers['permission/current'] = 'lost'
  await ledger.team.loadTeamContext()
  expect(ledger.team.canViewMonthlyBudget.value).toBe(false)

  // The grants are still lost and the row lists only the right to view, so the right to edit comes
  // from being admin.
  backend.answers['book-member/members'] = [{ ...row, isAdmin: true }]
  await ledger.team.loadTeamContext()
  expect([ledger.team.isTeamAdmin.value, ledger.team.canEditMonthlyBudget.value]).toEqual([true, true])
})

test('the categories on offer are those asked for last, and every caller gets his own', async () => {
  const ledger = await openLedger()
  backend.answers['category/list'] = ({ bookId, type }: Record<string, string>) => [{ id: `${bookId}-${type}` }]
  const release = hold('category/list')
  const [expense, again] = [ledger.entries.loadCategories(1), ledger.entries.loadCategories(1, true)]
  await settle()
  // The request for type 1 already waits on its promise, so clearing the map frees later requests
  // without letting that one go.
  backend.held.clear()
  expect(await ledger.entries.loadCategories(2)).toMatchObject([{ id: '1-2' }])
  await release()
  expect([await expense, await again, ledger.entries.categories.value]).toMatchObject([
    [{ id: '1-1' }],
    [{ id: '1-1' }],
    [{ id: '1-2' }],
  ])
  // One request for type 2 and one for type 1, which both of its callers shared although the
  // second asked with true.
  expect(count('category/list')).toBe(2)
  await ledger.selectBook(team)
  expect(ledger.entries.categories.value).toEqual([])
})

test('nothing of one buyer reaches the next', async () => {
  const ledger = await openLedger()
  const release = hold('book/list')
  const loading = ledger.refreshAll()
  await settle()
  // The reset raises the session's generation, so the guards taken before it fail. The list on its
  // way is dropped, and the now empty books don't lead to a first book being created.
  resetLedger()
  await release()
  await loading
  expect([
    ledger.books.books.value,
    ledger.month.summary.value,
    ledger.month.pendingMessageCount.value.orderCount,
  ]).toEqual([[], undefined, 0])
})

test('after his own new login the ledger goes on with its book and month', async () => {
  const ledger = await openLedger()
  await ledger.selectBook(team)
  await ledger.month.setMonth(2020, 3)
  // Ending a login with a reason stops what runs but leaves the state in place. The month 2020
  // would not survive a full reset.
  clearSession('server-expired')
  useUserStore().setSession({ token: 'c.d', expiresAt: null, userInfo: { userId: '7', userType: 1, username: '' } })
  await ledger.initialize()
  expect([ledger.books.currentBook.value?.id, ledger.month.month.value.year]).toEqual(['2', 2020])
})

test('a second save is told that nothing was sent', async () => {
  const ledger = await openLedger()
  const release = hold('bill/add')
  const eggs = { bookId: '1', type: 2, amount: 12.5 } as LedgerBillSaveRequest
  const first = ledger.entries.saveBill(eggs)
  const taking = ledger.entries.importPendingMessages({ messageIds: ['4'], categoryId: '5' })
  // These two must answer while the first save is still held: if either waited for it, the release
  // below would never be reached.
  expect([await ledger.entries.saveBill(eggs), await taking]).toEqual([false, false])
  await release()
  expect([await first, ledger.entries.saving.value, count('bill/add')]).toEqual([true, false, 1])
  await vi.runAllTimersAsync()
})

test('a save in the moment in which the login ends leaves the next one free', async () => {
  const ledger = await openLedger()
  clearSession('server-expired')
  await ledger.entries.saveBill({ bookId: '1', type: 2, amount: 12.5 } as LedgerBillSaveRequest).catch(() => {})
  // Left at true, it would have every later save answered with false, as in the test before.
  expect(ledger.entries.saving.value).toBe(false)
})

test('the month follows the calendar until the buyer picks another one', async () => {
  const ledger = await openLedger()
  const monthAfter = async (date: Date) => {
    vi.setSystemTime(date)
    await ledger.month.loadOverview()
    return [ledger.month.month.value.month, ledger.month.summary.value?.profitAmount]
  }
  expect(await monthAfter(new Date(2026, 3, 1))).toEqual([4, 104])
  await ledger.month.setMonth(2026, 2)
  expect(await monthAfter(new Date(2026, 4, 1))).toEqual([2, 102])
  // May is the present month at this point, so picking it puts the ledger back on the calendar,
  // and in June it moves on to 6. February, picked in April, stayed. Dates count months from 0,
  // setMonth from 1.
  await ledger.month.setMonth(2026, 5)
  expect(await monthAfter(new Date(2026, 5, 1))).toEqual([6, 106])
})

test('a partner who deletes while the days are paged hides no bill, and a renewal keeps as many as were there', async () => {
  const ledger = await openLedger()
  let bills = ['a', 'b', 'c', 'd', 'e', 'f']
  backend.answers['bill/findGroupedByPage'] = ({ pageNum }: Record<string, string>) => ({
    list: [day('2026-03-05', bills.slice(Number(pageNum) * 2 - 2, Number(pageNum) * 2))],
    pages: Math.ceil(bills.length / 2),
    total: bills.length,
  })
  const shown = () => ledger.month.groupedBills.value.flatMap((one) => one.bills.map(({ id }) => id)).join('')
  await ledger.month.loadGroupedBills()
  bills = ['b', 'c', 'd', 'e', 'f']
  // After a is gone, page 2 is d and e, and c has slipped to page 1, which was read before. Simply
  // adding the page would give abde; the pages already shown must be read again to get bcde.
  await ledger.month.loadGroupedBills(false)
  expect(shown()).toBe('bcde')
  await ledger.month.loadGroupedBills()
  expect(shown()).toBe('bcde')
})

test('a deleted bill is taken off sums once, when newer ones lack it already', async () => {
  backend.answers['book/monthlyStatistics'] = { expenseAmount: 75 }
  const ledger = await openLedger()
  const [bill] = ledger.month.bills.value as [LedgerBill]
  // The drop is prepared while the sum is 75 and carried out when a newer one, 3, is there. Taking
  // the bill's 5 off that would show -2.
  const drop = ledger.month.prepareDrop(bill)
  backend.answers['book/monthlyStatistics'] = { expenseAmount: 3 }
  // With this lost, the old bill list stays on show, so the drop still has a bill to remove
  // although the sum is new.
  backend.answers['bill/findByPage'] = 'lost'
  await ledger.month.loadOverview()
  drop()
  expect([ledger.month.summary.value?.expenseAmount, ledger.month.bills.value]).toEqual([3, []])
})

test.each([
  ['bills', 'bill/findGroupedByPage', (ledger: Ledger) => ledger.month.loadGroupedBills()],
  ['categories', 'category/list', (ledger: Ledger) => ledger.entries.loadCategories(1)],
  ['members', 'book-member/members', (ledger: Ledger) => ledger.team.loadTeamContext()],
])("whoever is refused a team's %s looks whether it still is his", async (_, path, load) => {
  const ledger = await openLedger()
  await ledger.selectBook(team)
  backend.books = [personal]
  const list = [day('2026-03-05', ['a'])]
  backend.answers['bill/findGroupedByPage'] = { list }
  // An Error makes the backend answer with a failure code, which is a refusal, unlike "lost". Book
  // 1 is answered normally, so the reload after the switch succeeds.
  backend.answers[path] = ({ bookId }: Record<string, string>) => (bookId === '2' ? new Error('账本不存在') : { list })
  await load(ledger).catch(() => {})
  // The look at the book list is started without being awaited by the load that was refused, so it
  // needs this time to switch books and load everything of the personal one.
  await settle()
  expect([
    ledger.books.currentBook.value,
    ledger.month.summary.value?.profitAmount,
    ledger.month.groupedBills.value.length,
  ]).toEqual([...[personal, 103, 1]])
})
