import { invalidatePageRefresh } from '@/base/navigation/refreshGate'
import { UnansweredError } from '@/base/request/request'
import { sendOnce } from '@/base/request/sendOnce'
import { showError } from '@/base/request/showError'
import { log } from '@/host/log'
import { isTeamBook } from '../ledger/bookRules'
import { createLedgerBook, fetchLedgerBookByInviteCode, fetchLedgerBooks, joinLedgerBook } from '../ledger/ledgerApi'
import type { LedgerBook, LedgerBookSaveRequest } from '../ledger/ledgerRecords'
import { LEDGER_HOME, type Ledger } from '../ledger/useLedger'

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
    ledger.addBook(book)
    void ledger.selectBook(book)
  }
  invalidatePageRefresh(LEDGER_HOME)
  ledger.loadBooks(true).catch((failure: unknown) => log('error', '[assistant] 账本列表加载失败:', failure))
}

/** `invited`: the book that the code was looked up for. */
export async function joinTeamBook(ledger: Ledger, inviteCode: string, invited: LedgerBook): Promise<void> {
  const joined = await sendOnce<LedgerBook | null>(`ledger join ${inviteCode}`, {
    send: () => joinLedgerBook({ inviteCode }),
    find: async () => (await fetchLedgerBooks()).find(({ id }) => id === invited.id),
  })
  goOnWith(ledger, joined ?? invited)
}

export async function createTeamBook(ledger: Ledger, body: LedgerBookSaveRequest): Promise<void> {
  const before = (await ledger.loadBooks()).map(({ id }) => id)
  const find = async () =>
    (await fetchLedgerBooks()).find(
      (book) => isTeamBook(book) && book.bookName === body.bookName && !before.includes(book.id),
    )
  const created = await sendOnce<LedgerBook | undefined>(`ledger create ${body.bookName}`, {
    send: async () => (await createLedgerBook(body)) ?? find().catch(() => undefined),
    find,
  })
  goOnWith(ledger, created)
}
