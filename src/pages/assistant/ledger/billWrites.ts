import { isHandledAuthError } from '@/base/login/authError'
import { UnansweredError } from '@/base/request/request'
import { sendOnce } from '@/base/request/sendOnce'
import { timedId } from '@/base/uniqueId'
import {
  createLedgerBill,
  fetchLedgerBill,
  fetchLedgerGroupedBillPage,
  fetchLedgerMessages,
  importLedgerMessages,
  removeLedgerBill,
  updateLedgerBill,
} from './ledgerApi'
import type { LedgerBill, LedgerBillSaveRequest, LedgerPendingType } from './ledgerRecords'
import { toCents } from './money'

/** Money that is written down twice, or not at all, is a wrong book: every write here is carried out once. */

/** What two bills must share to be the same entry. */
const contentOf = (bill: LedgerBill | LedgerBillSaveRequest): string =>
  [bill.bookId, bill.type, bill.billDate, bill.categoryId, toCents(bill.amount), bill.remark?.trim()].join('|')

type Place = Pick<LedgerBillSaveRequest, 'bookId' | 'type' | 'billDate' | 'categoryId'>

/** The bills by hand of that day and category, as the server has them now. */
async function fetchNeighbours(bill: Place): Promise<LedgerBill[]> {
  const [billYear = 0, billMonth = 0, billDay = 0] = bill.billDate.split('-').map(Number)
  const found: LedgerBill[] = []
  for (let pageNum = 1, pages = 1; pageNum <= pages; pageNum++) {
    const of = { bookId: bill.bookId, type: bill.type, isOrderBill: 0, categoryIds: [bill.categoryId] }
    const query = { ...of, billYear, billMonth, billDay, pageNum, pageSize: 100, count: true }
    const answer = await fetchLedgerGroupedBillPage(query)
    found.push(...answer.list.flatMap((day) => day.bills))
    pages = answer.pages
  }
  return found
}

/**
 * One new bill, from its first letter until it is written. When an answer is lost the book is asked whether it came,
 * and what the buyer changes after that changes the bill that is there. `isOthers` tells which bill can't be his.
 */
export function useNewBill(isOthers: (bill: LedgerBill) => boolean) {
  const entry = timedId('ledger entry')
  /** what stood beside the new bill before it was sent: none of that is the new one */
  let before: { place: string; ids: Promise<Set<string>> } | undefined
  let sent: { bill: LedgerBillSaveRequest; known: Set<string> } | undefined
  let made: LedgerBill | undefined

  /** Call it as soon as the place of the bill is known: then saving waits for nothing but itself. */
  function prepare(bill: Place): Promise<Set<string>> {
    const place = [bill.bookId, bill.type, bill.billDate, bill.categoryId].join()
    if (before?.place === place) return before.ids
    const ids = fetchNeighbours(bill).then((list) => new Set(list.map(({ id }) => id)))
    const mine = (before = { place, ids })
    ids.catch(() => {
      if (before === mine) before = undefined
    })
    return ids
  }

  async function findMade(): Promise<LedgerBill | undefined> {
    if (!sent) return undefined
    const { bill, known } = sent
    const isMade = (one: LedgerBill) => !known.has(one.id) && contentOf(one) === contentOf(bill) && !isOthers(one)
    return (await fetchNeighbours(bill)).find(isMade)
  }

  async function save(bill: LedgerBillSaveRequest): Promise<void> {
    if (!made) {
      const found = await sendOnce<LedgerBill | null>(entry, {
        async send() {
          sent = { bill, known: await prepare(bill) }
          await createLedgerBill(bill)
          return null
        },
        find: findMade,
      })
      if (!found || contentOf(found) === contentOf(bill)) return
      made = found
    }
    if (made.bookId === bill.bookId) return updateBill({ ...bill, id: made.id })
    await deleteBill(made.id) // a bill stays in its book
    made = undefined
    await save(bill)
  }

  return { prepare, save }
}

/** An answered refusal says that there is no such bill, or none that this buyer may see. */
async function findBill(id: string): Promise<LedgerBill | null> {
  try {
    return await fetchLedgerBill(id)
  } catch (failure) {
    if (failure instanceof UnansweredError || isHandledAuthError(failure)) throw failure
    return null
  }
}

export async function updateBill(bill: LedgerBillSaveRequest & { id: string }): Promise<void> {
  await sendOnce(`ledger bill ${bill.id} ${contentOf(bill)}`, {
    send: () => updateLedgerBill(bill).then(() => true),
    async find() {
      const now = await findBill(bill.id)
      return now && contentOf(now) === contentOf(bill) ? true : undefined
    },
  })
}

export async function deleteBill(id: string): Promise<void> {
  await sendOnce(`ledger delete ${id}`, {
    send: () => removeLedgerBill(id).then(() => true),
    find: async () => ((await findBill(id)) ? undefined : true),
  })
}

/** Takes orders and refunds into a book, each once: those that no longer wait are in one. */
export function useMessageImport() {
  /** One went out, and nobody knows what became of it. The next may hold some of the same messages, and others. */
  let isUnheard = false

  return async function importMessages(
    type: LedgerPendingType,
    { messageIds, ...place }: { messageIds: string[]; categoryId: string; bookId: string },
  ): Promise<void> {
    async function findWaiting(): Promise<string[]> {
      const waiting = await fetchLedgerMessages(type, place.bookId)
      return messageIds.filter((id) => waiting.some((one) => one.id === id))
    }
    const left = isUnheard ? await findWaiting() : messageIds
    if (!left.length) return
    isUnheard = true
    try {
      await importLedgerMessages({ ...place, messageIds: left })
      isUnheard = false
    } catch (failure) {
      isUnheard = failure instanceof UnansweredError
      if (!isUnheard || (await findWaiting().catch(() => left)).length) throw failure
    }
  }
}
