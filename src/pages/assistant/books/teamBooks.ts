import { invalidatePageRefresh } from '@/base/navigation/refreshGate'
import type { OwnPage } from '@/base/navigation/useOwnPage'
import { UnansweredError } from '@/base/request/request'
import { sendChange } from '@/base/request/sendChange'
import { showError } from '@/base/request/showError'
import { useWish } from '@/base/request/wish'
import { log } from '@/host/log'
import { isBookAdmin, isTeamBook } from '../ledger/bookRules'
import { createLedgerBook, fetchLedgerBookByInviteCode, fetchLedgerBooks, joinLedgerBook } from '../ledger/ledgerApi'
import type { LedgerBook, LedgerBookSaveRequest } from '../ledger/ledgerRecords'
import { LEDGER_HOME, type Ledger } from '../ledger/useLedger'
import { changeBook, isBookLike } from './changeBook'

const INVALID_INVITE = '邀请码无效或已过期'

/** The team that a code invites to. */
export async function findInvitingBook(inviteCode: string): Promise<LedgerBook> {
  const book = await fetchLedgerBookByInviteCode(inviteCode)
  if (!book || !isTeamBook(book) || book.status !== 1) throw new Error(INVALID_INVITE)
  return book
}

/** A server that didn't answer has said nothing about the code. */
export function showInviteFailure(failure: unknown): void {
  showError(failure, failure instanceof UnansweredError ? '查询失败，请重试' : INVALID_INVITE)
}

/** The buyer has the book now, whether or not a list comes after it: it is the one to go on with. */
function goOnWith(ledger: Ledger, book: LedgerBook | undefined): void {
  if (book) {
    ledger.books.addBook(book)
    void ledger.selectBook(book)
  }
  invalidatePageRefresh(LEDGER_HOME)
  ledger.books.loadBooks(true).catch((failure: unknown) => log('error', '[assistant] 账本列表加载失败:', failure))
}

/** `invited`: the book that the code was looked up for. */
export async function joinTeamBook(ledger: Ledger, inviteCode: string, invited: LedgerBook): Promise<void> {
  let joined: LedgerBook | null | undefined
  await sendChange({
    of: `ledger book ${invited.id}`,
    to: 'joined',
    send: async () => void (joined = await joinLedgerBook({ inviteCode })),
    async isDone() {
      const found = (await fetchLedgerBooks()).find(({ id }) => id === invited.id)
      joined ??= found
      return found !== undefined
    },
  })
  goOnWith(ledger, joined ?? invited)
}

/** A team's book that is created once, however often the buyer corrects it before he hears of it. */
export const useNewTeamBook = (page: Pick<OwnPage, 'isOnTop'>) =>
  useWish<LedgerBookSaveRequest, LedgerBook>({
    page,
    send: createLedgerBook,
    list: async () => (await fetchLedgerBooks()).filter((book) => isBookAdmin(book)),
    idOf: ({ id }) => id,
    holds: isBookLike,
    correct: ({ id }, { bookIcon = '', storefrontPhoto = '', bookName }) =>
      changeBook(id, { bookName, bookIcon, storefrontPhoto }),
  })

export async function createTeamBook(
  ledger: Ledger,
  wish: ReturnType<typeof useNewTeamBook>,
  wanted: LedgerBookSaveRequest,
): Promise<void> {
  const made = await wish.make(wanted)
  const { bookName, bookIcon = '', storefrontPhoto = '' } = wanted
  goOnWith(ledger, made && { ...made, bookName, bookIcon, storefrontPhoto })
}
