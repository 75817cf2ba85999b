/*
 * Checks what the ledger's requests send and what becomes of the server's answers, against a
 * backend that stands in for the server. One test looks at a request that was sent. The others
 * come from a table: a row names a path, the raw answer, the call to make and what the call must
 * give. One body runs the rows, putting the answer in place before it asks. The rows dwell on
 * holes: null entries, absent fields, numbers that come as text, and lists that come bare or
 * wrapped.
 */
import { expect, test } from 'vitest'
import * as api from './ledgerApi'
import { useLedgerBackend } from './testing'

/**
 * Shared by the tests below: `answers` holds a function for a path, written without a leading
 * slash, and `sent` lists requests as pairs of path and data.
 */
const { backend } = useLedgerBackend()

test('a category is removed from its book', async () => {
  await api.removeLedgerCategory('4', '2')
  // The whole list is compared, so a second request would fail this, and so would the two ids
  // swapped: the category comes first, then the book.
  expect(backend.sent).toEqual([['category/delete', { id: '4', bookId: '2' }]])
})

/**
 * Page 2 matters: the answer in "days with holes" says pageNum 0, and the page asked for must come
 * back in its place.
 */
const page = { bookId: '1', billYear: 2026, billMonth: 3, pageNum: 2, pageSize: 20 }
/**
 * Sent once bare and once inside `data`; both must read as the same list of one budget.
 */
const total = { id: 9, budgetType: '1', amount: '500', usedPercent: null }
const readTotal = [{ id: '9', budgetType: 1, amount: 500 }]
/**
 * Only 1 and 4 are active. An absent status counts as active, but a null one reads as 0, so 3
 * drops out along with 2. The null entry and the book without an id go too.
 */
const books = [{ id: 1 }, null, { id: 2, status: 0 }, { id: 3, status: null }, { id: 4, status: '1' }, { id: null }]

/** What the server may send, and what the pages get of it. */
test.each<[string, path: string, sent: unknown, ask: () => Promise<unknown>, read: unknown]>([
  ['active books', 'book/list', books, api.fetchLedgerBooks, [{ id: '1' }, { id: '4' }]],
  ['books inside an object', 'book/list', { records: books }, api.fetchLedgerBooks, [{ id: '1' }, { id: '4' }]],
  ['no books', 'book/list', { list: null }, api.fetchLedgerBooks, []],
  [
    'a book that says nothing of its admin, beside one that says null',
    'book/list',
    [
      { id: 1, bookType: '1', bookName: null, ownerUserId: 7 },
      { id: 2, isAdmin: null, permissions: [null, { id: 5, status: null }] },
    ],
    api.fetchLedgerBooks,
    [
      { bookType: 1, bookName: '', bookIcon: '', ownerUserId: '7', permissions: [] },
      { isAdmin: false, permissions: [{ id: '5', permissionName: '', status: 0 }] },
    ],
  ],
  ['no book behind a code', 'book/getByInviteCode', {}, () => api.fetchLedgerBookByInviteCode('A'), null],
  ['a bill that is gone', 'bill/getById', null, () => api.fetchLedgerBill('6'), null],
  [
    'a bill that leaves out what it was asked for by',
    'bill/getById',
    { id: null, bookId: 1, type: '2', amount: '12.50', remark: null, isOrderBill: '1' },
    () => api.fetchLedgerBill('6'),
    { id: '6', bookId: '1', type: 2, amount: 12.5, remark: '', billDate: '', isOrderBill: true },
  ],
  [
    'days with holes',
    'bill/findGroupedByPage',
    {
      list: [null, { billDate: null, incomeAmount: '0.3', bills: [null, { id: 5, type: null }, { id: '' }] }, {}],
      pages: '3',
      pageNum: 0,
    },
    () => api.fetchLedgerGroupedBillPage(page),
    {
      list: [
        { billDate: '', incomeAmount: 0.3, expenseAmount: 0, bills: [{ id: '5', amount: 0, billDate: '' }] },
        { billDate: '', bills: [] },
      ],
      pageNum: 2,
      pages: 3,
      total: 0,
    },
  ],
  [
    'a month without a count, which is no 0',
    'book/monthlyStatistics',
    { incomeAmount: '8', profitRate: null, billCount: null },
    async () => Object.entries(await api.fetchLedgerMonthlyStatistics('1', 2026, 3)),
    Object.entries({ incomeAmount: 8, expenseAmount: 0, profitAmount: 0, profitRate: 0 }),
  ],
  [
    'a ranking of one side',
    'statistics/categoryRanking',
    { income: null, expense: [null, { categoryId: 8, categoryName: null, amount: '5' }] },
    () => api.fetchLedgerCategoryRanking('1', 2026, 3),
    { income: [], expense: [{ categoryId: '8', categoryName: '', amount: 5, percentage: 0 }] },
  ],
  [
    'categories of the type that was asked for',
    'category/list',
    [null, { id: 4, name: null, type: null, status: null, isPlatformType: '1' }, { id: 5, type: '1', status: '0' }],
    () => api.fetchLedgerCategories('1', 2),
    [
      { id: '4', name: '', image: '', type: 2, status: 1, isPlatformType: true },
      { id: '5', type: 1, status: 0, isPlatformType: false },
    ],
  ],
  ['icons', 'icon/list', [null, { id: 3, iconUrl: null }], api.fetchLedgerIcons, [{ id: '3', iconUrl: '' }]],
  ['a single budget', 'budget/list', total, () => api.fetchLedgerBudgets('1', 2026, 3), readTotal],
  ['budgets inside an object', 'budget/list', { data: [total] }, () => api.fetchLedgerBudgets('1', 2026, 3), readTotal],
  ['budgets without any', 'budget/list', { list: null }, () => api.fetchLedgerBudgets('1', 2026, 3), []],
  [
    'members whose rights are told, none, or not told',
    'book-member/members',
    [
      { userId: 7, isAdmin: '1', permissions: [null, { permissionId: 3, id: 30 }] },
      { userId: 8, isAdmin: 'true', memberStatus: null, permissions: [] },
      { userId: 9, userName: null, memberStatus: '2', permissions: null },
      { userId: null },
    ],
    async () =>
      (await api.fetchLedgerMembers('2')).map(({ userId, isAdmin, memberStatus, permissions }) => [
        userId,
        isAdmin,
        memberStatus,
        permissions?.map(({ permissionId }) => permissionId),
      ]),
    [
      ['7', true, 1, ['3']],
      ['8', false, 1, []],
      ['9', false, 2, undefined],
    ],
  ],
  [
    'orders that wait',
    'message/list',
    [null, { id: 4, type: null, itemTitle: null, orderAmount: '0.1' }],
    () => api.fetchLedgerMessages(2, '1'),
    [{ id: '4', type: 2, itemTitle: '', itemCount: 1, orderAmount: 0.1, orderTime: '' }],
  ],
  [
    'counts',
    'message/pendingCount',
    { orderCount: '3', refundCount: 'x' },
    api.fetchLedgerPendingCount,
    { orderCount: 3, refundCount: 0 },
  ],
  ['no setting', 'setting/get', null, () => api.fetchLedgerBookSetting('1'), { bookId: '1', autoOrderBill: 0 }],
])('the ledger reads %s', async (_, path, sent, ask, read) => {
  // Must be set before `ask` runs, as the call fetches at once.
  backend.answers[path] = () => sent
  const given = await ask()
  // toMatchObject passes over additional fields of an object but not additional entries of a list,
  // so dropped rows are really checked. Where a field must be absent, the row turns the result
  // into arrays first, as the month without a count does. The second condition is for null, whose
  // typeof is "object" too: it goes to toBe.
  if (typeof read === 'object' && read) expect(given).toMatchObject(read)
  else expect(given).toBe(read)
})
