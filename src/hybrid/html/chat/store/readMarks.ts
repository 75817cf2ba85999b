import { after } from '@/host/clock'
import { isHidden } from '@/host/frame/kit'
import { isLocal } from '../messages/message'
import { isMessageAfter } from '../messages/messageOrder'
import { chatAPI } from '../server/chatAPI'
import type { MessageBook } from './messageBook'
import type { ChatState } from './state'

const PAUSE = 500

/** Tells the server up to where the buyer has read, once the eye rests. */
export function createReadMarks(state: ChatState, book: MessageBook) {
  /** The message that each conversation's next mark names. */
  const pending = new Map<string, string>()
  const timers = new Map<string, () => void>()

  async function send(id: string, messageId: string): Promise<void> {
    const message = book.messagesOf(id).find((one) => one.messageId === messageId)
    try {
      if (!message) return
      const { sequenceId, deliveryDate } = message
      await chatAPI.markConversationRead(id, { messageId, messageSequence: sequenceId, messageTime: deliveryDate })
      if (isMessageAfter(messageId, state.conversationsById[id]?.lastReadMessageId)) book.readUntil(id, message)
    } catch {
      // the next look at the conversation marks it again
    } finally {
      if (pending.get(id) === messageId) pending.delete(id)
    }
  }

  return {
    markRead(messageId: string): void {
      const id = state.activeConversationId
      const conversation = id && state.conversationsById[id]
      const message = id && book.messagesOf(id).find((one) => one.messageId === messageId)
      if (!conversation || !message || message.isSelf || isLocal(message)) return
      if (conversation.unreadCount <= 0 || isHidden()) return
      const next = book.messagesOf(id).find((one) => one.messageId === pending.get(id)) // unless it was taken back
      if (!isMessageAfter(messageId, next?.messageId ?? conversation.lastReadMessageId)) return
      pending.set(id, messageId)
      timers.get(id)?.()
      timers.set(
        id,
        after(PAUSE, () => void send(id, messageId)),
      )
    },
    clear(): void {
      timers.forEach((cancel) => cancel())
      timers.clear()
      pending.clear()
    },
  }
}
