import { everyRecord } from '@/base/lists/everyRecord'
import { sameAccount } from '@/base/lateAnswers'
import type { OwnPage } from '@/base/navigation/useOwnPage'
import { lookInTime, untilShown } from '@/base/request/behind'
import { DroppedError } from '@/base/request/droppedError'
import { RefusedError, UnansweredError, UnknownEndError } from '@/base/request/request'
import { sendChange } from '@/base/request/sendChange'
import { useWish } from '@/base/request/wish'
import {
  createLedgerBill,
  fetchLedgerBill,
  fetchLedgerGroupedBillPage,
  fetchLedgerMessages,
  importLedgerMessages,
  removeLedgerBill,
  updateLedgerBill,
} from './ledgerApi'
import type { LedgerBill, LedgerBillSaveRequest, LedgerGroupedBillQuery, LedgerPendingType } from './ledgerRecords'
import { toCents } from './money'
import { readOthersBills } from './othersBills'

/** Money that is written down twice, or not at all, is a wrong book: every write here is carried out once. */

/** What two bills must share to be the same entry. */
const contentOf = (bill: LedgerBill | LedgerBillSaveRequest): string =>
  [bill.bookId, bill.type, bill.billDate, bill.categoryId, toCents(bill.amount), bill.remark?.trim()].join('|')

/** All bills of a day, or those that fit `of`. */
function fetchDay(
  { bookId, billDate }: Pick<LedgerBill, 'bookId' | 'billDate'>,
  of: Partial<LedgerGroupedBillQuery> = {},
): Promise<LedgerBill[]> {
  const [billYear = 0, billMonth = 0, billDay = 0] = billDate.split('-').map(Number)
  return everyRecord(async (page) => {
    const query = { bookId, billYear, billMonth, billDay, ...of, ...page }
    const { list, total } = await fetchLedgerGroupedBillPage(query)
    return { list: list.flatMap(({ bills }) => bills), total: total || undefined }
  })
}

interface NewBillOptions {
  page: Pick<OwnPage, 'isOnTop'>
  /** others write into the book too */
  isShared: (bookId: string) => boolean
}

/** One new bill, from its first letter until it is written. */
export function useNewBill({ page, isShared }: NewBillOptions) {
  const judges = new Map<string, ReturnType<typeof readOthersBills>>()

  function judgeOf(bookId: string): ReturnType<typeof readOthersBills> {
    const judge = judges.get(bookId) ?? readOthersBills(bookId)
    judges.set(bookId, judge)
    judge.catch(() => judges.delete(bookId))
    return judge
  }

  return useWish<LedgerBillSaveRequest, LedgerBill>({
    page,
    send: async (bill) => void (await createLedgerBill(bill)),
    async list(bill) {
      const { bookId, type, categoryId } = bill
      const isOthers = isShared(bookId) ? await judgeOf(bookId) : () => false
      const bills = await fetchDay(bill, { type, isOrderBill: 0, categoryIds: [categoryId] })
      return bills.filter((one) => !isOthers(one))
    },
    placeOf: ({ bookId, type, billDate, categoryId }) => [bookId, type, billDate, categoryId].join(),
    idOf: ({ id }) => id,
    holds: (one, bill) => contentOf(one) === contentOf(bill),
    async correct(made, bill, again) {
      if (made.bookId === bill.bookId) return updateBill({ ...bill, id: made.id })
      await deleteBill(made) // a bill stays in its book
      return again()
    },
  })
}

export const updateBill = (bill: LedgerBillSaveRequest & { id: string }): Promise<void> =>
  sendChange({
    of: `ledger bill ${bill.id}`,
    to: contentOf(bill),
    send: () => updateLedgerBill(bill),
    async isDone() {
      const now = await fetchLedgerBill(bill.id)
      return now !== null && contentOf(now) === contentOf(bill)
    },
  })

export const deleteBill = (bill: LedgerBill): Promise<void> =>
  sendChange({
    of: `ledger bill ${bill.id}`,
    to: 'deleted',
    /** What another phone has corrected since goes only after the buyer has seen it. */
    async read() {
      const present = await fetchLedgerBill(bill.id).catch((failure: unknown) => {
        if (failure instanceof UnansweredError) throw failure
        return null // the deletion itself tells why
      })
      if (present && contentOf(present) !== contentOf(bill)) throw new RefusedError('账单已有改动，请确认后再删除')
    },
    send: () => removeLedgerBill(bill.id),
    async isDone() {
      // a refusal may have other reasons; without an answer it may stand on the day to which another phone has moved it
      const present = await fetchLedgerBill(bill.id).catch((failure: unknown) => {
        if (failure instanceof UnansweredError) throw failure
        return null
      })
      if (present) return false
      return !(await fetchDay(bill)).some(({ id }) => id === bill.id)
    },
  })

/**
 * Takes orders and refunds into a book, each once: those that no longer wait are in one. Another phone has chosen that
 * book, so they are no success here.
 */
export function useMessageImport() {
  /** They went out, and were not seen to arrive: when they wait no more they may have come from here. */
  let unheard: readonly string[] = []

  return async function importMessages(
    type: LedgerPendingType,
    { messageIds, ...place }: { messageIds: string[]; categoryId: string; bookId: string },
  ): Promise<void> {
    async function findWaiting(): Promise<string[]> {
      const waiting = await fetchLedgerMessages(type, place.bookId)
      return messageIds.filter((id) => waiting.some((one) => one.id === id))
    }
    const isSameAccount = sameAccount()
    const left = await findWaiting()
    if (!isSameAccount()) throw new DroppedError()
    if (!messageIds.every((id) => left.includes(id) || unheard.includes(id)))
      throw new RefusedError('所选订单有的已入账，请重新选择')
    if (!left.length) return
    const areTaken = (waiting: string[]) => !waiting.length
    try {
      await importLedgerMessages({ ...place, messageIds: left })
      await untilShown(async () => areTaken(await findWaiting()))
    } catch (failure) {
      const isAnswered = !(failure instanceof UnansweredError)
      const waiting = isAnswered ? left : await lookInTime(findWaiting, areTaken).catch(() => undefined)
      if (!isAnswered && waiting?.length !== 0) unheard = [...unheard, ...left] // it may even be on its way still
      if (waiting?.length !== 0 && isSameAccount()) throw waiting ? failure : new UnknownEndError()
    }
    if (!isSameAccount()) throw new DroppedError()
  }
}
