import { after } from '@/host/clock'
import { isHidden } from '@/host/frame/kit'
import { isLocal } from '../messages/message'
import { isMessageAfter } from '../messages/messageOrder'
import { chatAPI } from '../server/chatAPI'
import type { MessageBook } from './messageBook'
import type { ChatState } from './state'

const PAUSE = 500
/** ms after which a mark that was lost on its way goes out again */
const NEXT_TRY = 5000
const TRIES = 4

/** Tells the server up to where the buyer has read, once the eye rests. */
export function createReadMarks(state: ChatState, book: MessageBook) {
  /** The message that each conversation's next mark names. */
  const pending = new Map<string, string>()
  const timers = new Map<string, () => void>()

  /** What the buyer has read must not stand there as unread, here and for the shop, because one call was lost. */
  async function send(id: string, messageId: string, tries = TRIES): Promise<void> {
    const message = book.messagesOf(id).find((one) => one.messageId === messageId)
    let isLost = false
    try {
      if (message) {
        const { sequenceId, deliveryDate } = message
        await chatAPI.markConversationRead(id, { messageId, messageSequence: sequenceId, messageTime: deliveryDate })
        if (isMessageAfter(messageId, state.conversationsById[id]?.lastReadMessageId)) book.readUntil(id, message)
      }
    } catch {
      isLost = tries > 1 // then the next look at the conversation marks it again
    }
    if (pending.get(id) !== messageId) return
    if (isLost) sendLater(id, messageId, NEXT_TRY, tries - 1)
    else pending.delete(id)
  }

  function sendLater(id: string, messageId: string, ms: number, tries?: number): void {
    timers.get(id)?.()
    timers.set(
      id,
      after(ms, () => void send(id, messageId, tries)),
    )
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
      sendLater(id, messageId, PAUSE)
    },
    clear(): void {
      timers.forEach((cancel) => cancel())
      timers.clear()
      pending.clear()
    },
  }
}
