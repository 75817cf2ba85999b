import { computed, effectScope, ref } from 'vue'
import { oneAtATime, waitBriefly } from '@/base/lateAnswers'
import { forgetWithBuyer } from '@/base/login/buyerMemory'
import { isSessionValid } from '@/base/login/session'
import { invalidatePageRefresh } from '@/base/navigation/refreshGate'
import { RefusedError } from '@/base/request/request'
import { log } from '@/host/log'
import { isTeamBook } from './bookRules'
import type { LedgerBook } from './ledgerRecords'
import { createLedgerSession } from './session'
import { useLedgerBooks } from './useLedgerBooks'
import { useLedgerEntries } from './useLedgerEntries'
import { useLedgerMonth } from './useLedgerMonth'
import { useLedgerStatistics } from './useLedgerStatistics'
import { useLedgerTeam } from './useLedgerTeam'

export const LEDGER_HOME = '/pages/assistant/index'
const outdateHome = () => invalidatePageRefresh(LEDGER_HOME)

/**
 * The state that all ledger pages share, in five parts; what concerns several of them stands here. Whatever was asked
 * for another buyer, book or month than the present ones, or before something newer, is dropped.
 */
export function useLedger() {
  const session = createLedgerSession()
  const books = useLedgerBooks(session)
  /** Whoever is put out of a team is refused: the team's book must go, with all that is left of it on show. */
  function judge(failure: unknown): void {
    if (failure instanceof RefusedError && isTeamBook(books.currentBook.value)) void lookForBook()
  }
  const team = useLedgerTeam(session, books, { judge })
  const month = useLedgerMonth(session, books, { judge, outdateHome })
  const statistics = useLedgerStatistics(books, month, { judge })
  const entries = useLedgerEntries(session, books, month, { judge })
  const parts = { books, team, month, statistics, entries }
  const { takeGuard } = session

  const completeId = ref('')
  /**
   * Whether all that makes up the current book's home is here, its buyer's rights and his orders too: what comes later
   * would push away what he is about to tap. After some seconds the home goes on without.
   */
  const isHomeComplete = computed(() => completeId.value === books.bookId.value)

  async function loadBook(): Promise<void> {
    const id = books.bookId.value
    const loads = Promise.all([team.loadTeamContext(), month.loadOverview()])
    void waitBriefly(loads).then(() => {
      if (id === books.bookId.value) completeId.value = id
    })
    await loads
  }

  /** Everything of the current book that has been opened. */
  async function loadAll(): Promise<void> {
    const ends = await Promise.allSettled([loadBook(), month.loadGroupedBills(), statistics.loadStatistics()])
    for (const end of ends) if (end.status === 'rejected') throw end.reason
  }

  /** Is it still the buyer's? When the list lacks it, another one is the current one now. */
  const lookForBook = oneAtATime(async () => {
    const id = books.bookId.value
    try {
      await books.ensureBook(true)
      if (id !== books.bookId.value) await loadAll()
    } catch (failure) {
      log('error', '[assistant] 账本列表加载失败:', failure)
    }
  })

  /** Counts what the buyer has written: a home in sight follows it, any other at its next show. */
  const changes = ref(0)
  function tellHome(): void {
    outdateHome()
    changes.value++
  }

  /** The books are on their way, and their money is not asked for yet: whoever comes now finds it as it is now. */
  let opening: Promise<void> | undefined

  async function open(): Promise<void> {
    const holds = takeGuard()
    try {
      await books.ensureBook(true)
    } finally {
      opening = undefined
      // without a new list the book of before still has its money
      if (books.currentBook.value && holds()) await loadBook()
    }
  }

  return {
    ...parts,
    judge,
    isHomeComplete,
    changes,
    tellHome,

    async initialize(): Promise<void> {
      if (isSessionValid()) await (opening ??= open())
    },

    async selectBook(book: LedgerBook): Promise<void> {
      if (!takeGuard()()) return
      books.choose(book)
      await loadBook()
    },

    /** Everything of the current book anew, after a look whether it still is the buyer's. */
    async refreshAll(): Promise<void> {
      if (!isSessionValid()) return
      const holds = takeGuard()
      if (!(await books.ensureBook(true)) || !holds()) return
      await loadAll()
    },

    /** Nothing that runs counts any more; what is there waits for the same buyer. */
    endLogin(): void {
      session.end()
      opening = undefined
      for (const part of Object.values(parts)) part.stop()
    },
    reset(): void {
      session.end()
      opening = undefined
      for (const part of Object.values(parts)) part.reset()
    },
  }
}
export type Ledger = ReturnType<typeof useLedger>

let ledger: Ledger | undefined

/** The app's one ledger. It outlives the page that asks first. */
export function getLedger(): Ledger {
  ledger ??= effectScope(true).run(useLedger)
  if (!ledger) throw new Error('the scope has ended')
  return ledger
}

export const resetLedger = (): void => ledger?.reset()

forgetWithBuyer((reason) => {
  if (reason) ledger?.endLogin()
  else resetLedger() // with a cleared cache
  outdateHome()
})
