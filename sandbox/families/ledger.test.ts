/*
 * Checks the ledger through its routes, mostly with the small client that `ledgerOf` builds around
 * a token. The three tests cover sums, budgets and paging in a fresh book, the rights of a member
 * whose admin widens and then ends them, and the way a paid order becomes a bill. The last two use
 * seeded books and therefore compare with known bills or with counts taken beforehand.
 */
import { expect, it } from 'vitest'
import { emit } from '../kit'
import { useSandbox } from '../testing'
import { partsOf } from './order'

const { call, control, logIn, named, newBuyer } = useSandbox()

interface Category {
  id: string
  name: string
}

/** A buyer's ledger by the names of its calls. */
function ledgerOf(token: string) {
  const get = async (path: string, query: object = {}) =>
    (await call(`apis/ledger/buyer/${path}?${new URLSearchParams(query as Record<string, string>)}`, { token })).data
  const post = (path: string, body: object = {}) => call(`apis/ledger/buyer/${path}`, { token, body })
  // Category ids are made when a book is created, so they have to be looked up by name. The result
  // is undefined when the type has no such category.
  const category = async (bookId: string, type: number, name: string) =>
    ((await get('category/list', { bookId, type })) as Category[]).find((one) => one.name === name)?.id
  // An expense has bill type 2 while its category has type 1. `more` is spread last and can
  // override any field.
  const spend = async (bookId: string, amount: number, more: object = {}) =>
    post('bill/add', {
      bookId,
      type: 2,
      amount,
      billDate: '2026-03-05',
      categoryId: await category(bookId, 1, '鸡蛋'),
      ...more,
    })
  const march = (bookId: string) => ({ bookId, year: 2026, month: 3 })
  return { get, post, category, spend, march }
}

it('adds up a new book to the cent, and pages by bills with whole days', async () => {
  const { get, post, category, spend, march } = ledgerOf(newBuyer().token)
  const book = (await post('book/add', { bookType: 2, bookName: '我的个人账本' })).data.id
  // Chosen because 0.1 + 0.2 is not exactly 0.3 in floating point. In cents it is 10 + 20 + 1250 =
  // 1280.
  for (const amount of [0.1, 0.2, 12.5]) await spend(book, amount)
  await post('budget/add', { bookId: book, budgetYear: 2026, budgetMonth: 3, budgetType: 1, amount: 100 })
  // An income with an expense category is refused, so the count below stays at 3.
  expect((await spend(book, 5, { type: 1 })).message).toBe('记账分类与账单类型不符')
  expect(await get('book/monthlyStatistics', march(book))).toMatchObject({ expenseAmount: 12.8, billCount: 3 })
  expect(await get('budget/list', march(book))).toMatchObject([
    { usedAmount: 12.8, remainingAmount: 87.2, usedPercent: 12.8 },
  ])
  // Three bills on one day with two to a page: page 2 holds a single bill, yet the day's sum must
  // cover all three.
  const days = { bookId: book, billYear: 2026, billMonth: 3, pageSize: 2, pageNum: 2 }
  const [day] = (await post('bill/findGroupedByPage', days)).data.list
  expect([day.expenseAmount, day.bills.length]).toEqual([12.8, 1])
  expect(await category(book, 2, '鸡蛋')).toBeUndefined()
})

it("holds a member's rights, and shows a removed one nothing", async () => {
  const [book, member] = [named('book.member'), ledgerOf(await logIn())]
  const admin = ledgerOf(await logIn('13800138002'))
  await admin.spend(book, 30)
  await member.spend(book, 12)
  // A pair: the expense in the month's statistics, then the number of bills the member can list.
  // Widening one must not widen the other unasked.
  const sums = async () => {
    const { expenseAmount } = await member.get('book/monthlyStatistics', member.march(book))
    return [
      expenseAmount,
      (await member.post('bill/findByPage', { bookId: book, billYear: 2026, billMonth: 3 })).data?.total,
    ]
  }
  // The admin spent 30 and the member 12; without further rights the member sees his own bill
  // alone.
  expect(await sums()).toEqual([12, 1])
  const grant = (permissionIds: string[]) =>
    admin.post('permission/save', { bookId: book, userId: named('demo'), permissionIds })
  // Saving replaces the whole set of rights. With '702' the sum rises to 42 while the list stays
  // at one bill; with '703' instead, both cover everything.
  await grant(['702'])
  expect(await sums()).toEqual([42, 1])
  await grant(['703'])
  expect(await sums()).toEqual([42, 2])
  await admin.post(`book-member/member/remove?bookId=${book}&userId=${named('demo')}`)
  expect(await member.get('book/monthlyStatistics', member.march(book))).toBeUndefined()
  expect((await member.get('book/list')).map((one: { id: string }) => one.id)).not.toContain(book)
})

it('notes a purchase once, by hand or by itself', async () => {
  const [book, ledger] = [named('book.personal'), ledgerOf(await logIn())]
  // A part with nothing to pay would leave no message, so one with an amount is picked.
  const [bought] = partsOf(named('demo')).filter((one) => one.payable > 0)
  const event = { buyerId: named('demo'), orderId: bought?.orderId ?? '', subOrderId: bought?.id ?? '', lines: [] }
  const orders = async () => (await ledger.get('message/pendingCount')).orderCount
  // Counts the bills of all books, read directly from the family's state.
  const bills = async () => (control('state', { family: 'ledger' }) as { bills: unknown[] }).bills.length
  const before = [await orders(), await bills()] as const
  emit('order.paid', event)
  expect(await orders()).toBe(before[0] + 1)
  // The list has the latest message first, so this is the one just caused.
  const [message] = await ledger.get('message/list', { type: 1, bookId: book })
  const taken = { messageIds: [message.id], bookId: book, categoryId: await ledger.category(book, 1, '原料采购') }
  await ledger.post('message/import', taken)
  // The repeat is deliberate: the second import of the same message must not add a second bill.
  await ledger.post('message/import', taken)
  expect([await orders(), await bills()]).toEqual([before[0], before[1] + 1])
  await ledger.post('setting/save', { bookId: book, autoOrderBill: 1 })
  emit('order.paid', event)
  // With automatic bills on, the purchase goes straight into the book: the waiting count does not
  // move and the bills grow by one more.
  expect([await orders(), await bills()]).toEqual([before[0], before[1] + 2])
})
