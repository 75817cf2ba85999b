import { isLocal, type ChatMessage } from '../messages/message'
import { compareMessagePositions, compareMessages, isMessageAfter } from '../messages/messageOrder'
import { previewFor, type ChatMessageType } from '../messages/payloads'
import type { ChatConversation } from '../server/conversations'
import { withMember, type ChatState, type KnownConversation } from './state'

/** A message's place in the order of its conversation. */
export interface Position {
  deliveryDate: Date
  messageId: string
}
/** Before all messages */
export const BEGINNING: Position = { deliveryDate: new Date(0), messageId: '' }

interface LastMessage {
  lastMessageId?: string
  lastMessageTime?: Date
  lastMessagePreview: string
  lastMessageType?: ChatMessageType
}

export const isAfter = (one: Position, other?: Position): boolean =>
  compareMessagePositions(one.deliveryDate, one.messageId, other?.deliveryDate, other?.messageId) > 0

const lastOf = ({ messageId, deliveryDate, payload, messageType }: ChatMessage): LastMessage => ({
  lastMessageId: messageId,
  lastMessageTime: deliveryDate,
  lastMessagePreview: previewFor(payload),
  lastMessageType: messageType === 'unsupported' ? undefined : messageType,
})

const positionOf = ({ lastMessageId, lastMessageTime }: LastMessage): Position | undefined =>
  lastMessageTime && { deliveryDate: lastMessageTime, messageId: lastMessageId ?? '' }

/**
 * Conversations and their messages, from three sources that overtake each other: the server's records, its history and
 * the live messages.
 */
export function createMessageBook(state: ChatState, connectionNow: () => number) {
  /** The newest message of each conversation that the gateway knows, listed here or not. */
  const confirmedLast = new Map<string, LastMessage>()
  /** The newest message that `unreadCount` has counted. */
  const newestCounted = new Map<string, Position>()
  /** Up to here it has left none out; live messages may come before those that a break has kept back. */
  const countedUntil = new Map<string, Position>()

  const messagesOf = (id: string): readonly ChatMessage[] => state.messagesByConversation[id] ?? []

  function newestConfirmed(id: string): ChatMessage | undefined {
    const messages = messagesOf(id)
    for (let i = messages.length - 1; i >= 0; i--) {
      const message = messages[i]
      if (message && !isLocal(message)) return message
    }
    return undefined
  }

  function rebuildConversationOrder(): void {
    const timeOf = (id: string) => state.conversationsById[id]?.lastMessageTime?.getTime() ?? -Infinity
    const newestFirst = (a: string, b: string) => (timeOf(a) === timeOf(b) ? 0 : timeOf(b) - timeOf(a))
    state.conversationOrder = Object.keys(state.conversationsById).sort(newestFirst)
  }

  function isAfterLast(last: LastMessage | undefined, message: Position): boolean {
    const position = last && positionOf(last)
    return !!position && isAfter(position, message)
  }

  let connection = 0
  /** Of each conversation the last message that came before this connection. */
  let lastBefore = new Map<string, Position>()
  function followConnection(): void {
    if (connection === connectionNow()) return
    connection = connectionNow()
    lastBefore = new Map([...confirmedLast].map(([id, last]) => [id, positionOf(last) ?? BEGINNING]))
  }

  /** Lays a record of the server over what is known: it may be older than a live message. */
  function merged(record: ChatConversation, known?: KnownConversation): KnownConversation {
    const { id, lastMessageId, lastMessageTime, lastMessagePreview, lastMessageType } = record
    const last = { lastMessageId, lastMessageTime, lastMessagePreview, lastMessageType }
    const position = positionOf(last)
    const confirmed = confirmedLast.get(id)
    if (!confirmed || (position && !isAfterLast(confirmed, position))) confirmedLast.set(id, last)

    const counted = newestCounted.get(id)
    const knowsMore = !!counted && (!position || isAfter(counted, position))
    const hasReadMore =
      !!known?.lastReadMessageId &&
      known.lastReadMessageId !== record.lastReadMessageId &&
      isMessageAfter(known.lastReadMessageId, record.lastReadMessageId)
    if (!known || !(knowsMore || hasReadMore)) {
      if (position) {
        newestCounted.set(id, position)
        countedUntil.set(id, position)
      }
      return { ...known, ...record, ...confirmedLast.get(id) }
    }
    const { unreadCount, lastReadMessageId, lastReadTime } = known
    return {
      ...known,
      ...record,
      ...confirmedLast.get(id),
      unreadCount,
      ...(hasReadMore && { lastReadMessageId, lastReadTime }),
    }
  }

  function upsertConversations(records: readonly ChatConversation[], base = state.conversationsById): void {
    followConnection()
    const conversations = { ...state.conversationsById }
    for (const record of records) conversations[record.id] = merged(record, base[record.id])
    state.conversationsById = conversations
    rebuildConversationOrder()
  }

  function change(id: string, fields: Partial<KnownConversation>): void {
    const conversation = state.conversationsById[id]
    if (!conversation) return
    const changed = { ...conversation, ...fields }
    state.conversationsById = { ...state.conversationsById, [id]: changed }
    if (changed.lastMessageTime !== conversation.lastMessageTime) rebuildConversationOrder()
  }

  /**
   * Puts messages in their places. `replaced` are the local copies whose real messages these are. What others wrote is
   * unread when it is new here and to the count.
   */
  function addMessages(id: string, added: readonly ChatMessage[], replaced: readonly string[] = []): void {
    followConnection()
    const byId = new Map(added.map((message) => [message.messageId, message]))
    const list = messagesOf(id).flatMap((message) => {
      if (message.clientMessageId && replaced.includes(message.clientMessageId)) return []
      const again = byId.get(message.messageId)
      byId.delete(message.messageId)
      return again ? { ...message, ...again } : message
    })
    const fresh = [...byId.values()]
    state.messagesByConversation = withMember(
      state.messagesByConversation,
      id,
      [...list, ...fresh].sort(compareMessages),
    )

    const confirmed = added.filter((message) => !isLocal(message))
    const newest = [...confirmed].sort(compareMessages).pop()
    if (newest && !isAfterLast(confirmedLast.get(id), newest)) confirmedLast.set(id, lastOf(newest))

    const unread = fresh.filter((message) => !message.isSelf && isAfter(message, countedUntil.get(id)))
    const counted = unread.sort(compareMessages).slice(-1)[0]
    if (counted && isAfter(counted, newestCounted.get(id))) newestCounted.set(id, counted)

    const conversation = state.conversationsById[id]
    if (conversation) {
      change(id, { ...confirmedLast.get(id), unreadCount: conversation.unreadCount + unread.length })
    }
  }

  /** The other side has taken these back: nobody is to read them any more, or to act on them. */
  function takeBack(id: string, messageIds: readonly string[]): void {
    const messages = messagesOf(id).filter(({ messageId }) => !messageIds.includes(messageId))
    const left = messages.length ? messages : undefined
    state.messagesByConversation = withMember(state.messagesByConversation, id, left)
    const last = newestConfirmed(id)
    if (messageIds.includes(confirmedLast.get(id)?.lastMessageId ?? '')) {
      if (last) confirmedLast.set(id, lastOf(last))
      else confirmedLast.delete(id)
    }
    if (messageIds.includes(newestCounted.get(id)?.messageId ?? '')) {
      if (last) newestCounted.set(id, last)
      else newestCounted.delete(id)
    }
    const conversation = state.conversationsById[id]
    if (!conversation) return
    const unread = messageIds.filter((one) => isMessageAfter(one, conversation.lastReadMessageId)).length
    change(id, { ...confirmedLast.get(id), unreadCount: Math.max(0, conversation.unreadCount - unread) })
  }

  return {
    messagesOf,
    newestConfirmed,
    upsertConversations,
    change,
    addMessages,
    newestKnown(id: string): Position | undefined {
      const last = confirmedLast.get(id)
      return last && positionOf(last)
    },
    /** No message is missing here: what comes next is new to the count. */
    closeCount(id: string): void {
      const newest = newestConfirmed(id)
      if (newest && isAfter(newest, countedUntil.get(id))) countedUntil.set(id, newest)
    },
    takeBack,
    /**
     * One page of the history, newest first, up to `until`. What others have said in its time, and an earlier connection has
     * brought, was taken back in the break if it is missing.
     */
    takeBackMissing(id: string, page: readonly Position[], until?: Date): void {
      followConnection()
      const held = new Set(page.map(({ messageId }) => messageId))
      const oldest = page[page.length - 1]
      const missing = messagesOf(id).filter(
        (one) =>
          !one.isSelf &&
          !held.has(one.messageId) &&
          oldest &&
          one.deliveryDate > oldest.deliveryDate &&
          !(until && one.deliveryDate > until) &&
          !isAfter(one, lastBefore.get(id)),
      )
      const missingIds = missing.map(({ messageId }) => messageId)
      if (missing.length) takeBack(id, missingIds)
    },
    /** The server knows that the buyer has read up to here: unread is what comes after it, here already or not yet. */
    readUntil(id: string, read: ChatMessage): void {
      const unread = messagesOf(id).filter((message) => !message.isSelf && isAfter(message, read))
      countedUntil.set(id, read)
      change(id, { unreadCount: unread.length, lastReadMessageId: read.messageId })
    },

    /** For a copy that the gateway has not confirmed. */
    setSendState(id: string, clientMessageId: string, sendState: 'sending' | 'failed'): void {
      const messages = messagesOf(id).map((message) =>
        message.clientMessageId === clientMessageId && isLocal(message) ? { ...message, sendState } : message,
      )
      state.messagesByConversation = { ...state.messagesByConversation, [id]: messages }
    },

    /** The conversation goes on somewhere else: what was said before is not there. */
    forgetMessages(id: string): void {
      state.messagesByConversation = withMember(state.messagesByConversation, id, undefined)
      state.historyCompletedByConversation = withMember(state.historyCompletedByConversation, id, undefined)
      state.preparedSendByConversation = withMember(state.preparedSendByConversation, id, undefined)
    },

    clear(): void {
      confirmedLast.clear()
      newestCounted.clear()
      countedUntil.clear()
    },
  }
}
export type MessageBook = ReturnType<typeof createMessageBook>
