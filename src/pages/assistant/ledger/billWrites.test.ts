import { beforeEach, expect, test } from 'vitest'
import { deleteBill, useMessageImport, useNewBill } from './billWrites'
import type { LedgerBillSaveRequest } from './ledgerRecords'
import { useLedgerBackend } from './testing'

const { backend, count } = useLedgerBackend()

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
let book: Bill[]
const amounts = () => book.map(({ amount }) => amount)

/** The server writes bills down; whether it answers is another matter. */
function write(body: unknown, isHeard = true) {
  book.push({ ...(body as Bill), id: `${book.length + 1}`, userName: '张小禾' })
  return isHeard ? null : 'lost'
}
beforeEach(() => {
  book = [{ ...eggs, id: '1', userName: '张小禾' }]
  Object.assign(backend.answers, {
    'bill/findGroupedByPage': () => ({ list: [{ billDate: eggs.billDate, bills: [...book] }], pages: 1 }),
    'bill/add': (body: unknown) => write(body),
    'bill/update': (bill: Bill) => void (book = book.map((one) => (one.id === bill.id ? { ...one, ...bill } : one))),
  })
})

test('a bill whose answer is lost is written once, beside an older one like it', async () => {
  backend.answers['bill/add'] = (body: unknown) => write(body, false)
  await useNewBill(() => false).save(eggs)
  expect(amounts()).toEqual([12.5, 12.5])
})

test('what is changed after a lost answer changes the bill that came through', async () => {
  const { prepare, save } = useNewBill(() => false)
  backend.answers['bill/add'] = (body: unknown) => {
    backend.answers['bill/findGroupedByPage'] = 'lost'
    return write(body, false)
  }
  await expect(save(eggs)).rejects.toThrow()
  const changed = { ...eggs, categoryId: '9', amount: 13 }
  await expect(save(changed)).rejects.toThrow() // a failing look sends nothing
  expect(count('bill/add')).toBe(1)
  backend.answers['bill/findGroupedByPage'] = () => ({ list: [{ bills: [...book] }], pages: 1 })
  await prepare(changed)
  await save(changed)
  expect(amounts()).toEqual([12.5, 13])
})

test('a bill that came through unheard follows the buyer into another book', async () => {
  const { save } = useNewBill(() => false)
  backend.answers['bill/add'] = (body: unknown) => {
    backend.answers['bill/findGroupedByPage'] = 'lost'
    return write(body, false)
  }
  await expect(save(eggs)).rejects.toThrow()
  Object.assign(backend.answers, {
    'bill/findGroupedByPage': ({ bookId }: Record<string, string>) => ({
      list: [{ bills: book.filter((bill) => bill.bookId === bookId) }],
      pages: 1,
    }),
    'bill/add': (body: unknown) => write(body),
    'bill/delete': ({ id }: Record<string, string>) => void (book = book.filter((bill) => bill.id !== id)),
  })
  await save({ ...eggs, bookId: '2' })
  expect(book.map(({ bookId }) => bookId)).toEqual(['1', '2'])
})

test("a partner's bill of the same content is not taken for one's own", async () => {
  const { save } = useNewBill(({ userName }) => userName === '李麦')
  backend.answers['bill/add'] = (body: Bill) => {
    book.push({ ...body, id: '9', userName: '李麦' })
    return 'lost'
  }
  await expect(save(eggs)).rejects.toThrow()
  backend.answers['bill/add'] = (body: unknown) => write(body)
  await save(eggs)
  expect(book.map(({ userName }) => userName)).toEqual(['张小禾', '李麦', '张小禾'])
})

test('an order is noted once, whatever is chosen beside it after a lost answer', async () => {
  let waiting = [{ id: '4' }, { id: '5' }]
  const take = ({ messageIds }: Record<string, string>) =>
    void (waiting = waiting.filter(({ id }) => !messageIds?.includes(id)))
  backend.answers['message/list'] = 'lost'
  backend.answers['message/import'] = (body: Record<string, string>) => (take(body), 'lost')
  const importMessages = useMessageImport()
  const place = { categoryId: '8', bookId: '1' }
  await expect(importMessages(1, { messageIds: ['4'], ...place })).rejects.toThrow()
  backend.answers['message/list'] = () => waiting
  backend.answers['message/import'] = take
  await importMessages(1, { messageIds: ['4', '5'], ...place })
  const sent = backend.sent.filter(([path]) => path === 'message/import').map(([, { messageIds }]) => messageIds)
  expect(sent).toEqual([['4'], ['5']])
})

test('a bill that is gone counts as deleted, whoever heard of it', async () => {
  backend.answers['bill/delete'] = 'lost'
  backend.answers['bill/getById'] = new Error('账单不存在')
  await deleteBill('1')
  backend.answers['bill/getById'] = 'lost'
  await expect(deleteBill('2')).rejects.toThrow()
})
