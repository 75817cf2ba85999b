import { after } from '@/host/clock'
import { sdkErrorCode, targetOf } from '../gateway/pelkoAdapter'
import type { PelkoManager } from '../gateway/PelkoManager'
import { isLocal, toChatMessage, type ChatTransportMessage } from '../messages/message'
import type { Failures } from './failures'
import { BEGINNING, isAfter, type MessageBook, type Position } from './messageBook'
import type { Outbox } from './outbox'
import { withMember, type ChatState, type KnownConversation } from './state'

const PAGE = 50
const SESSION_CLOSED = 301
/** ms after which a silent connection has to prove that it lives: one that the phone lost on its way never says so. */
const PATIENCE = 8000
const positionOf = ({ id, deliveryDate }: ChatTransportMessage): Position => ({ messageId: id, deliveryDate })

interface Parts {
  state: ChatState
  failures: Failures
  manager: PelkoManager
  book: MessageBook
  outbox: Outbox
  ensureSendReady: (conversation: KnownConversation) => Promise<unknown>
  /** Makes the answers of what runs now stale. */
  isCurrent: () => () => boolean
}

/** Loads what was said, and after a break of the connection all that was missed in it. */
export function createHistory({ state, failures, manager, book, outbox, ensureSendReady, isCurrent }: Parts) {
  const loads = new Map<string, { isOlder: boolean; done: Promise<boolean> }>()
  /**
   * Up to here a conversation is complete: the newest message that a load has brought. Above it some may be missing, since
   * a break keeps live ones back, and what the buyer writes on another phone never comes live.
   */
  const complete = new Map<string, Position>()

  const setComplete = (id: string, isComplete: true | undefined) => {
    state.historyCompletedByConversation = withMember(state.historyCompletedByConversation, id, isComplete)
  }

  async function query(conversation: KnownConversation, until?: Date, pageSize = PAGE) {
    const ask = async () => {
      await ensureSendReady(conversation)
      const { transportType, id } = conversation
      const targetId = targetOf(state.conversationsById[id] ?? conversation)
      const cursor = until && { deliveryDateEnd: until }
      const answer = manager.activeTransport.queryHistory({ transportType, targetId, cursor, pageSize })
      const stopWaiting = after(PATIENCE, () => void manager.ensureConnected({ probe: true }).catch(() => {}))
      return answer.finally(stopWaiting)
    }
    try {
      return await ask()
    } catch (failure) {
      if (sdkErrorCode(failure) !== SESSION_CLOSED) throw failure
      await manager.ensureConnected({ forceReconnect: true })
      return ask()
    }
  }

  function add(id: string, messages: readonly ChatTransportMessage[]): void {
    const own = messages.filter(({ senderId }) => senderId === manager.userId)
    const replaced = outbox.match(id, own)
    const added = messages.map((message) => toChatMessage(message, id, manager.userId))
    book.addMessages(id, added, replaced)
  }

  async function loadOlder(conversation: KnownConversation, isValid: () => boolean): Promise<void> {
    const { id } = conversation
    const confirmed = book.messagesOf(id).filter(({ sendState }) => sendState === 'sent')
    const until = confirmed[0]?.deliveryDate
    // the answer begins with those of the same moment, which are here already
    const again = confirmed.filter(({ deliveryDate }) => deliveryDate.getTime() === until?.getTime()).length
    const messages = await query(conversation, until, PAGE + again)
    if (!isValid()) return
    add(id, messages)
    if (messages.length < PAGE + again) setComplete(id, true)
  }

  /**
   * One page at first, and later as many as it takes to come to what is complete, and to the time of what was sent and never
   * answered.
   */
  async function loadNewest(conversation: KnownConversation, isValid: () => boolean): Promise<void> {
    const { id } = conversation
    const search = outbox.search(id)
    // before the first load there may be live messages, and none between them and the newest page
    const known = complete.get(id) ?? book.messagesOf(id).find((message) => !isLocal(message))
    const ends = [known, search.since].filter((end) => end !== undefined)
    let newest = BEGINNING
    let until: Date | undefined
    let pageSize = PAGE
    let connection: number | undefined
    for (;;) {
      const messages = await query(conversation, until, pageSize)
      if (!isValid()) return
      const isInterrupted = connection !== undefined && connection !== manager.connection
      connection = manager.connection
      add(id, messages)
      book.takeBackMissing(id, messages.map(positionOf), until)
      if (isInterrupted) {
        until = undefined // more may have been missed since the first page
        pageSize = PAGE
        continue
      }
      if (!until) newest = messages[0] ? positionOf(messages[0]) : BEGINNING
      const oldest = messages[messages.length - 1]
      const isAll = messages.length < pageSize
      if (isAll) setComplete(id, true)
      if (isAll || !oldest || ends.every((end) => !isAfter(positionOf(oldest), end))) {
        search.end()
        complete.set(id, newest)
        book.closeCount(id)
        return
      }
      until = oldest.deliveryDate
      pageSize = PAGE + messages.filter(({ deliveryDate }) => deliveryDate.getTime() === until?.getTime()).length
    }
  }

  async function load(conversation: KnownConversation, isOlder: boolean): Promise<boolean> {
    const { id } = conversation
    const isValid = isCurrent()
    const isActive = () => state.activeConversationId === id
    try {
      await (isOlder ? loadOlder : loadNewest)(conversation, isValid)
      if (!isValid()) return false
      if (isActive()) failures.end('history')
      return true
    } catch (failure) {
      if (isValid() && isActive()) failures.tell('history', failure, '历史消息加载失败')
      return false
    }
  }

  function showLoading(): void {
    const { activeConversationId: id } = state
    state.historyLoading = id !== undefined && loads.has(id)
  }

  /** Callers that want the same share it; the newest messages are never taken for loaded because older ones are. */
  function loadHistoryOf(id: string, isOlder = false): Promise<boolean> {
    const conversation = state.conversationsById[id]
    if (!conversation) return Promise.resolve(false)
    const running = loads.get(id)
    if (running?.isOlder === isOlder) {
      showLoading() // it may have begun before the conversation was opened
      return running.done
    }
    if (isOlder && state.historyCompletedByConversation[id]) return Promise.resolve(true)
    const begin = () => load(conversation, isOlder)
    const entry = { isOlder, done: running ? running.done.then(begin) : begin() }
    loads.set(id, entry)
    showLoading()
    void entry.done.finally(() => {
      if (loads.get(id) === entry) loads.delete(id)
      showLoading()
    })
    return entry.done
  }

  return {
    loadHistoryOf,
    clear(): void {
      loads.clear()
      complete.clear()
    },
  }
}
export type History = ReturnType<typeof createHistory>
