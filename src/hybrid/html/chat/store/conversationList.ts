import { after } from '@/host/clock'
import { chatAPI } from '../server/chatAPI'
import type { Failures } from './failures'
import type { MessageBook } from './messageBook'
import type { ChatState } from './state'

/** ms between two looks at the list because of a conversation that it lacks */
const REFRESH_PAUSE = 5000

interface Parts {
  state: ChatState
  failures: Failures
  book: MessageBook
  /** Makes the answers of what runs now stale. */
  isCurrent: () => () => boolean
}

/** Loads the conversations, page by page. */
export function createConversationList({ state, failures, book, isCurrent }: Parts) {
  let running: Promise<void> | undefined
  let isResetWanted = false
  /** Set while the list rests after a look at it. */
  let stopResting: (() => void) | undefined
  let isMissed = false

  async function loadPage(pageNum: number, reset: boolean): Promise<void> {
    const isValid = isCurrent()
    /** In an open conversation the list is reloaded behind the buyer's back: its failure is no news there. */
    const isShown = () => isValid() && state.activeConversationId === undefined
    state.loading = true
    if (isShown()) failures.clear() // the list has nothing else to tell
    try {
      const page = await chatAPI.getConversationPage(pageNum)
      if (!isValid()) return
      const before = state.conversationsById
      // a buyer who has scrolled through several pages keeps them, and the place there
      const isBegunAnew = reset && state.pageNum <= 1
      if (isBegunAnew) {
        const open = before[state.activeConversationId ?? '']
        state.conversationsById = open ? { [open.id]: open } : {}
      }
      book.upsertConversations(page.list, before)
      state.pageNum = reset ? Math.max(page.pageNum, state.pageNum) : page.pageNum
      state.totalPages = page.pages
      // all of its rows may be of a kind that is not shown
      if (!state.conversationOrder.length && pageNum < page.pages) await loadPage(pageNum + 1, false)
    } catch (failure) {
      if (isShown()) failures.tell('list', failure, '会话加载失败')
    } finally {
      if (isValid()) state.loading = false
    }
  }

  /** A wish to begin anew is never lost, only put off until the running load has ended. */
  function load(pageNum = state.pageNum + 1, reset = false): Promise<void> {
    if (running) {
      isResetWanted ||= reset
      return running
    }
    if (!reset && pageNum > state.totalPages) return Promise.resolve()
    const started = loadPage(reset ? 1 : pageNum, reset).then(() => {
      if (running !== started) return undefined
      running = undefined
      if (!isResetWanted) return undefined
      isResetWanted = false
      return load(1, true)
    })
    running = started
    return started
  }

  /** Somebody has written whom the list doesn't know. */
  function refreshSometimes(): void {
    isMissed = !!stopResting
    if (isMissed) return
    stopResting = after(REFRESH_PAUSE, () => {
      stopResting = undefined
      if (isMissed) refreshSometimes()
    })
    void load(1, true)
  }

  return {
    load,
    refreshSometimes,
    clear(): void {
      running = undefined
      isResetWanted = isMissed = false
      stopResting?.()
      stopResting = undefined
    },
  }
}
export type ConversationList = ReturnType<typeof createConversationList>
