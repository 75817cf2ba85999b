import { now } from '@/host/clock'
import { failureText } from '../messages/message'
import { chatAPI } from '../server/chatAPI'
import type { MessageBook } from './messageBook'
import type { ChatState } from './state'

/** ms between two looks at the list because of a conversation that it lacks */
const REFRESH_PAUSE = 5000

interface Parts {
  state: ChatState
  book: MessageBook
  /** Makes the answers of what runs now stale. */
  isCurrent: () => () => boolean
}

/** Loads the conversations, page by page. */
export function createConversationList({ state, book, isCurrent }: Parts) {
  let running: Promise<void> | undefined
  let isResetWanted = false
  let lastRefreshAt = 0

  async function loadPage(pageNum: number, reset: boolean): Promise<void> {
    const isValid = isCurrent()
    /** In an open conversation the list is reloaded behind the buyer's back: its failure is no news there. */
    const tell = (error: string) => {
      if (isValid() && state.activeConversationId === undefined) state.error = error
    }
    state.loading = true
    tell('')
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
    } catch (failure) {
      tell(failureText(failure, '会话加载失败'))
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

  return {
    load,
    /** Somebody has written whom the list doesn't know. */
    refreshSometimes(): void {
      const passed = now() - lastRefreshAt
      if (passed >= 0 && passed < REFRESH_PAUSE) return
      lastRefreshAt = now()
      void load(1, true)
    },
    clear(): void {
      running = undefined
      isResetWanted = false
    },
  }
}
export type ConversationList = ReturnType<typeof createConversationList>
