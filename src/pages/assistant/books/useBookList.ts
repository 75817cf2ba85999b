import { computed, shallowRef } from 'vue'
import { redirectToLogin } from '@/base/login/authCoordinator'
import { createPageRefreshGate, invalidatePageRefresh } from '@/base/navigation/refreshGate'
import { goBack } from '@/base/navigation/router'
import { showReason } from '@/base/request/showError'
import { log } from '@/host/log'
import { onPageShow } from '@/host/pages'
import { useUserStore } from '@/shared/account/userStore'
import type { LedgerBook } from '../ledger/ledgerRecords'
import { getLedger, LEDGER_HOME } from '../ledger/useLedger'

const PAGE = '/pages/assistant/book-list'

/** The buyer's books; a tap makes one the current one. */
export function useBookList() {
  const ledger = getLedger()
  const { books, bookId, booksLoading, loadBooks } = ledger.books
  const user = useUserStore()
  const loadFailure = shallowRef<unknown>()
  const gate = createPageRefreshGate(PAGE, Infinity)
  gate.markPageRefreshed() // the books that are known will do, until he is told to look for one

  async function load(): Promise<void> {
    loadFailure.value = undefined
    const { markRefreshed } = gate.startRefresh()
    try {
      await loadBooks(gate.shouldRefreshPage())
      markRefreshed()
    } catch (failure) {
      loadFailure.value = failure
      if (books.value.length) showReason(failure, '账本加载失败，请重试') // else the page itself tells
      log('error', '[assistant] 账本列表加载失败:', failure)
    }
  }
  onPageShow(() => {
    if (user.isLoggedIn) void load()
    else redirectToLogin(PAGE)
  })

  let isLeaving = false
  /** The page below shows the book and loads it: nobody waits for that here. */
  async function switchLedgerBook(book: LedgerBook): Promise<void> {
    if (isLeaving) return
    isLeaving = true
    void ledger.selectBook(book)
    invalidatePageRefresh(LEDGER_HOME)
    await goBack()
    isLeaving = false
  }

  return {
    books,
    bookId,
    isLoading: computed(() => booksLoading.value || !user.isLoggedIn),
    loadFailure,
    load,
    switchLedgerBook,
    canCreateTeamBook: computed(() => user.userInfo?.certStatus === 2),
  }
}
