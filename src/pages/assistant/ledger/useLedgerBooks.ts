import { computed, ref, shallowRef } from 'vue'
import { newestForAll, oneAtATime } from '@/base/lateAnswers'
import { lookInTime, untilShown } from '@/base/request/behind'
import { readStorage, writeStorage } from '@/base/storage'
import { SELECTED_LEDGER_BOOK_KEY } from '@/base/storageKeys'
import { toText } from '@/base/values'
import { createLedgerBook, fetchLedgerBook, fetchLedgerBooks } from './ledgerApi'
import type { LedgerBook } from './ledgerRecords'
import type { LedgerSession, LedgerSessionGuard } from './session'

export const PERSONAL_BOOK_NAME = '我的个人账本'

/** The buyer's books, and the one that everything here is about. */
export function useLedgerBooks({ takeGuard }: LedgerSession) {
  const books = shallowRef<LedgerBook[]>([])
  const currentBook = shallowRef<LedgerBook>()
  const storedBookId = () => toText(readStorage(SELECTED_LEDGER_BOOK_KEY))
  const selectedBookId = ref(storedBookId())
  const bookId = computed(() => currentBook.value?.id ?? '')

  /** Books that a list of the server has held: when a later list lacks one, the buyer is out. */
  const listedIds = new Set<string>()

  /** Whoever is put out of his only book gets a new one: until then the pages stay with the one that they are about. */
  let isMakingSure = false

  const firstOf = (list: LedgerBook[]) => list.find((book) => book.bookType === 2) ?? list[0]
  const listed = (list: LedgerBook[], id: string) => list.find((book) => book.id === id)

  function choose(book: LedgerBook | undefined): void {
    currentBook.value = book
    selectedBookId.value = bookId.value
    if (book) writeStorage(SELECTED_LEDGER_BOOK_KEY, selectedBookId.value)
  }

  function takeList(list: LedgerBook[], selectPersonalBook: boolean): void {
    const current = currentBook.value
    const isNew = !listed(list, bookId.value) && !listedIds.has(bookId.value)
    books.value = current && isNew ? [...list, current] : list
    for (const { id } of list) listedIds.add(id)
    const kept = listed(books.value, bookId.value) ?? listed(list, selectedBookId.value || storedBookId())
    const next = (selectPersonalBook ? undefined : kept) ?? firstOf(list)
    if (next || !isMakingSure) choose(next)
  }

  const list = newestForAll(async (isNewest, selectPersonalBook: boolean) => {
    const holds = takeGuard()
    const answer = await fetchLedgerBooks()
    if (holds() && isNewest()) takeList(answer, selectPersonalBook)
  })
  let running = Promise.resolve()

  /** Without `force` what is known is enough. Callers that ask meanwhile share a running load, and its choice. */
  async function loadBooks(force = false, { selectPersonalBook = false } = {}): Promise<LedgerBook[]> {
    if (!force && books.value.length) return books.value
    const holds = takeGuard()
    if (!list.isLoading.value) running = list.run(selectPersonalBook)
    await running
    return holds() ? books.value : []
  }

  /** A book as it is now. One that is gone meanwhile stays away. */
  function keepBook(book: LedgerBook): void {
    books.value = books.value.map((one) => (one.id === book.id ? book : one))
    if (book.id === bookId.value) currentBook.value = book
  }

  /** Just created or joined. */
  function addBook(book: LedgerBook): void {
    list.cancel() // what it brings is older than this
    listedIds.delete(book.id)
    if (listed(books.value, book.id)) keepBook(book)
    else books.value = [...books.value, book]
  }

  /** Left or dissolved: it goes at once, whatever a later load says or fails to say. */
  function dropBook(id: string): void {
    list.cancel() // what it brings is older than this
    books.value = books.value.filter((book) => book.id !== id)
    if (id === bookId.value) choose(firstOf(books.value))
  }

  /** Reads one book anew, and answers with it while it still is the current one. */
  async function rereadBook(id: string): Promise<LedgerBook | undefined> {
    const holds = takeGuard()
    const book = await fetchLedgerBook(id)
    if (!holds() || id !== bookId.value || book?.id !== id) return undefined
    keepBook(book)
    return book
  }

  async function makeFirstBook(holds: LedgerSessionGuard): Promise<void> {
    let problem: { failure: unknown } | undefined
    const made = await createLedgerBook({ bookType: 2, bookName: PERSONAL_BOOK_NAME }).catch((failure: unknown) => {
      problem = { failure }
      return null
    })
    if (!holds()) return
    if (made) {
      // until the records show it, whoever asks for its bills hears that there is no such book
      await untilShown(async () => listed(await fetchLedgerBooks(), made.id) !== undefined)
      if (!holds()) return
      addBook(made)
      return choose(made)
    }
    // when its answer is lost, or another phone was faster, the list has it all the same
    const list = await lookInTime(
      () => (holds() ? loadBooks(true) : Promise.resolve([])),
      ({ length }) => length > 0 || !holds(),
    )
    if (problem && holds() && !list.length) throw problem.failure
  }

  const ensure = () =>
    oneAtATime(async (): Promise<LedgerBook | undefined> => {
      const holds = takeGuard()
      isMakingSure = true
      try {
        await loadBooks(true)
        if (holds() && !books.value.length) await makeFirstBook(holds)
      } finally {
        isMakingSure = false
        if (holds() && currentBook.value && !books.value.length) choose(undefined)
      }
      return holds() ? currentBook.value : undefined
    })
  let runEnsure = ensure()

  /** Makes sure that there is a book to write into. */
  async function ensureBook(force = false): Promise<LedgerBook | undefined> {
    return currentBook.value && !force ? currentBook.value : runEnsure()
  }

  function stop(): void {
    list.cancel()
    runEnsure = ensure()
  }

  function reset(): void {
    stop()
    listedIds.clear()
    books.value = []
    currentBook.value = undefined
    selectedBookId.value = '' // what is stored stays for the same buyer's return
  }

  return {
    books,
    currentBook,
    selectedBookId,
    booksLoading: list.isLoading,
    bookId,
    loadBooks,
    ensureBook,
    choose,
    keepBook,
    addBook,
    dropBook,
    rereadBook,
    stop,
    reset,
  }
}
export type LedgerBooks = ReturnType<typeof useLedgerBooks>
