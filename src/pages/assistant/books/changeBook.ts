import { sendChange } from '@/base/request/sendChange'
import { resolveLedgerImage } from '../ledger/bookRules'
import { fetchLedgerBook, updateLedgerBook } from '../ledger/ledgerApi'
import type { LedgerBook } from '../ledger/ledgerRecords'

type BookChange = Partial<Pick<LedgerBook, 'bookName' | 'bookIcon' | 'storefrontPhoto'>>

/** Whether the book has all that is named; the server may tell a picture by its key or its address. */
export function isBookLike(book: LedgerBook, { bookName, bookIcon, storefrontPhoto }: BookChange): boolean {
  const isPicture = (kept: string, wanted = kept) => resolveLedgerImage(kept) === resolveLedgerImage(wanted)
  return (
    book.bookName === (bookName ?? book.bookName) &&
    isPicture(book.bookIcon, bookIcon) &&
    isPicture(book.storefrontPhoto, storefrontPhoto)
  )
}

/**
 * The server takes the whole book at once, and other phones change it too: each change is put on the book as it is now.
 * The answer is the book with it.
 */
export async function changeBook(id: string, change: BookChange): Promise<LedgerBook | undefined> {
  let now: LedgerBook | undefined
  async function read(): Promise<LedgerBook> {
    const book = await fetchLedgerBook(id)
    if (!book) throw new Error('账本不存在')
    now = book
    return book
  }
  await sendChange({
    of: `ledger book ${id}`,
    to: JSON.stringify(change),
    read,
    send: ({ bookType, bookName, bookIcon, storefrontPhoto }) =>
      updateLedgerBook({ id, bookType, bookName, bookIcon, storefrontPhoto, ...change }),
    isDone: async () => isBookLike(await read(), change),
  })
  return now && { ...now, ...change }
}
