/*
 * Checks that bills are written, changed, deleted and imported once even when the server's answer
 * gets lost. A fake backend answers by path, with `book` as the bills the server holds; the answer
 * 'lost' stands for a reply that never comes, an Error for a refusal. Each test starts with one
 * bill in the book and then swaps single answers to break or restore the connection.
 */
import { beforeEach, expect, test } from 'vitest'
import { deleteBill, useMessageImport, useNewBill } from './billWrites'
import { readBill, type LedgerBillSaveRequest } from './ledgerRecords'
import { settle, useLedgerBackend } from './testing'

/**
 * Titles of the dialogs shown. Each dialog is answered with cancel, so whatever needs a yes does
 * not go on.
 */
let questions: string[]
const { backend, count } = useLedgerBackend({
  ui: { modal: async ({ title }) => (questions.push(title), { confirm: false, cancel: true }) },
})

const eggs: LedgerBillSaveRequest = {
  bookId: '1',
  type: 2,
  amount: 12.5,
  billDate: '2026-03-05',
  categoryId: '8',
  isOrderBill: 0,
}
/** as the server has them */
type Bill = LedgerBillSaveRequest & { id: string; userName: string }
/**
 * Replaced rather than emptied before each test; the answers read the variable when called and so
 * see the new array.
 */
let book: Bill[]
const amounts = () => book.map(({ amount }) => amount)

/** The server writes bills down; whether it answers is another matter. */
function write(body: unknown, isHeard = true) {
  // The id is the new length, so the second bill gets '2'. After a deletion a number can come
  // again.
  book.push({ ...(body as Bill), id: `${book.length + 1}`, userName: '张小禾' })
  return isHeard ? null : 'lost'
}
beforeEach(() => {
  questions = []
  book = [{ ...eggs, id: '1', userName: '张小禾' }]
  Object.assign(backend.answers, {
    'bill/findGroupedByPage': () => ({ list: [{ billDate: eggs.billDate, bills: [...book] }], pages: 1 }),
    'bill/add': (body: unknown) => write(body),
    'bill/update': (bill: Bill) => void (book = book.map((one) => (one.id === bill.id ? { ...one, ...bill } : one))),
  })
})

const newBill = (isShared = false) => useNewBill({ page: { isOnTop: () => true }, isShared: () => isShared })
/** The server writes the bill down, and nothing is heard of it or of the list. */
function loseAnswers(by = '张小禾') {
  // The list breaks only once the bill is sent: a look before sending still works, the look after
  // it does not.
  backend.answers['bill/add'] = (body: Bill) => {
    backend.answers['bill/findGroupedByPage'] = 'lost'
    book.push({ ...body, id: `${book.length + 1}`, userName: by })
    return 'lost'
  }
}
function hearAgain() {
  // The list now keeps to the book asked for, so a bill in book '1' is not found when looking in
  // book '2'.
  Object.assign(backend.answers, {
    'bill/findGroupedByPage': ({ bookId }: Record<string, string>) => ({
      list: [{ bills: book.filter((bill) => bill.bookId === bookId) }],
    }),
    'bill/add': (body: unknown) => write(body),
    'bill/delete': ({ id }: Record<string, string>) => void (book = book.filter((bill) => bill.id !== id)),
  })
}

test('a bill whose answer is lost is written once, beside an older one like it', async () => {
  const { prepare, make } = newBill()
  prepare(eggs)
  // Lets what prepare has started finish, so that the older bill can be known before the new one
  // goes out.
  await settle()
  backend.answers['bill/add'] = (body: unknown) => write(body, false)
  await make(eggs)
  // Two entries are the older bill and the new one. A third would mean that the lost answer had
  // led to a second sending.
  expect(amounts()).toEqual([12.5, 12.5])
})

test.each([
  ['changes the bill that came through', { ...eggs, categoryId: '9', amount: 13 }, ['1 12.5', '1 13']],
  ['takes it into another book', { ...eggs, bookId: '2' }, ['1 12.5', '2 12.5']],
])('what is changed after a lost answer %s', async (_, changed, left) => {
  const { prepare, make } = newBill()
  prepare(eggs)
  await settle()
  loseAnswers()
  await expect(make(eggs)).rejects.toThrow()
  hearAgain()
  // Within the same book the bill that came through is updated, giving '1 13'. For another book it
  // is deleted and written again there, giving '2 12.5'.
  await make(changed)
  expect(book.map(({ bookId, amount }) => `${bookId} ${amount}`)).toEqual(left)
})

test("a partner's bill of the same content is not taken for one's own", async () => {
  backend.answers['book-member/members'] = [
    { userId: '7', userName: '张小禾', isAdmin: 1 },
    { userId: '9', userName: '李麦' },
  ]
  const { prepare, make } = newBill(true)
  prepare(eggs)
  await settle()
  loseAnswers('李麦')
  await expect(make(eggs)).rejects.toThrow()
  hearAgain()
  await make(eggs)
  // The bill stored by loseAnswers carries the partner's name, so it does not count as the buyer's
  // and a third entry is written.
  expect(book.map(({ userName }) => userName)).toEqual(['张小禾', '李麦', '张小禾'])
})

test('a bill is written whether or not the list of bills comes', async () => {
  backend.answers['bill/findGroupedByPage'] = new Error('操作太频繁')
  const { prepare, make } = newBill()
  prepare(eggs)
  await make(eggs)
  expect(amounts()).toEqual([12.5, 12.5])
})

test('whoever may write and not read is asked before the same bill goes out again', async () => {
  // Without permissions and with an empty list, the bill cannot be found again after its answer is
  // lost.
  backend.answers['book-member/members'] = [{ userId: '7', userName: '张小禾', permissions: [] }]
  backend.answers['bill/findGroupedByPage'] = { list: [] }
  const { make } = newBill(true)
  backend.answers['bill/add'] = (body: unknown) => write(body, false)
  await expect(make(eggs)).rejects.toThrow()
  await expect(make(eggs)).rejects.toThrow()
  // The second attempt raises the question, which is cancelled, so bill/add stays at one call.
  expect([count('bill/add'), questions]).toEqual([1, ['上次提交没有收到结果']])
})

test('an order is noted once, whatever is chosen beside it after a lost answer', async () => {
  let waiting = [{ id: '4' }, { id: '5' }]
  const take = ({ messageIds }: Record<string, string>) =>
    void (waiting = waiting.filter(({ id }) => !messageIds?.includes(id)))
  backend.answers['message/list'] = () => waiting
  // The message is taken, but both the reply and the look afterwards are lost, so '4' is
  // remembered as unheard.
  backend.answers['message/import'] = (body: Record<string, string>) => {
    backend.answers['message/list'] = 'lost'
    return (take(body), 'lost')
  }
  const importMessages = useMessageImport()
  const place = { categoryId: '8', bookId: '1' }
  await expect(importMessages(1, { messageIds: ['4'], ...place })).rejects.toThrow()
  backend.answers['message/list'] = () => waiting
  backend.answers['message/import'] = take
  // '4' no longer waits but passes as unheard; only '5' is still waiting, so only '5' is sent.
  await importMessages(1, { messageIds: ['4', '5'], ...place })
  const sent = backend.sent.filter(([path]) => path === 'message/import').map(([, { messageIds }]) => messageIds)
  expect(sent).toEqual([['4'], ['5']])

  // what was seen to arrive excuses nothing later: another phone has noted it, perhaps in another book
  waiting = [{ id: '6' }]
  // This time the list still answers and shows '6' gone, so the import counts as done and '6' is
  // not kept as unheard.
  backend.answers['message/import'] = (body: Record<string, string>) => (take(body), 'lost')
  await importMessages(1, { messageIds: ['6'], ...place })
  await expect(importMessages(1, { messageIds: ['7'], ...place })).rejects.toThrow('已入账')
  // '7' neither waits nor is unheard, so it is refused before anything is sent and the count stays
  // at 3.
  expect(count('message/import')).toBe(3)
})

test.each([
  ['never arrived', new Error('操作太频繁'), true, 'lost'],
  ['was carried out', new Error('账单不存在'), false, 'done'],
  ['may have met a bill of another day by now', 'lost', false, 'lost'],
])('a deletion whose answer is lost and that %s', async (_, look, isThere, end) => {
  const [bill] = book as [Bill]
  // With the book empty, the look through the day finds nothing, which makes the refused look
  // count as done. When that look gets no answer at all, the result is still 'lost'.
  if (!isThere) book = []
  backend.answers['bill/delete'] = 'lost'
  backend.answers['bill/getById'] = look
  const deleting = deleteBill(readBill(bill)).then(
    () => 'done',
    () => 'lost',
  )
  expect(await deleting).toBe(end)
})

test('a correction that the buyer has not seen is not deleted with its bill', async () => {
  const [bill] = book as [Bill]
  hearAgain()
  // 1250 against the 12.5 the buyer saw makes the contents differ, so the deletion is refused and
  // the book keeps its bill.
  backend.answers['bill/getById'] = { ...bill, amount: 1250 }
  await expect(deleteBill(readBill(bill))).rejects.toThrow('账单已有改动')
  backend.answers['bill/getById'] = bill
  expect(amounts()).toEqual([12.5])
  await deleteBill(readBill(bill))
  expect(amounts()).toEqual([])
})
