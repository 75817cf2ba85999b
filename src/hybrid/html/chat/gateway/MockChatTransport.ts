/*
 * Stands in for a gateway without any network: `connect` stores the user, `queryHistory` makes up
 * a short talk with the target, and `sendMessage` returns what was sent as a delivered message.
 * The stored user decides who is sender and who recipient, so `connect` belongs before both.
 */
import { now } from '@/host/clock'
import type { ChatTransportMessage } from '../messages/message'
import type { ChatLoginSession } from '../server/chatAPI'
import type { ChatHistoryQuery, ChatSendRequest, ChatTransport } from './ChatTransport'

/** Of all mock connections of the page. */
let lastId = 900_000
/**
 * Counts on across connections, so a reconnect does not hand out an id twice.
 */
const nextId = () => String(++lastId)

/** A gateway in memory, for work on the views without a network: see VITE_CHAT_MOCK in `.env`. */
export class MockChatTransport implements ChatTransport {
  private userId = '80001'
  private isOpen = false
  private listeners = new Set<(message: ChatTransportMessage) => void>()

  async connect({ pelkoUserId }: ChatLoginSession): Promise<void> {
    this.userId = pelkoUserId
    this.isOpen = true
  }

  async disconnect(): Promise<void> {
    this.isOpen = false
    // Subscriptions end with the connection; whoever listens has to subscribe again after the next
    // `connect`.
    this.listeners.clear()
  }

  isConnected(): boolean {
    return this.isOpen
  }

  async probeConnection(): Promise<void> {
    if (!this.isOpen) throw new Error('聊天连接已断开')
  }

  async queryHistory({ transportType, targetId }: ChatHistoryQuery): Promise<ChatTransportMessage[]> {
    const isGroup = transportType === 2
    // A private message names its recipient: the target for the user's own words, the user for the
    // other side's.
    const message = (sequenceId: string, ago: number, senderId: string, text: string): ChatTransportMessage => ({
      id: nextId(),
      deliveryDate: new Date(now() - ago),
      text,
      records: [],
      senderId,
      sequenceId,
      ...(isGroup ? { groupId: targetId } : { recipientId: senderId === this.userId ? targetId : this.userId }),
    })
    // Made before the reply, so the older message also gets the lower id.
    const greeting = message('1', 60_000, isGroup ? '81000' : targetId, '您好，很高兴为您服务')
    // Newest first, as the interface asks: 30 seconds ago stands before 60.
    return [message('2', 30_000, this.userId, '我想咨询一下'), greeting]
  }

  async sendMessage({ transportType, targetId, text, records }: ChatSendRequest): Promise<ChatTransportMessage> {
    const id = nextId()
    // The sent message goes back to the caller alone; listeners hear nothing of it.
    return {
      id,
      deliveryDate: new Date(now()),
      text,
      records,
      senderId: this.userId,
      sequenceId: id,
      ...(transportType === 2 ? { groupId: targetId } : { recipientId: targetId }),
    }
  }

  subscribe(listener: (message: ChatTransportMessage) => void): () => void {
    this.listeners.add(listener)
    return () => void this.listeners.delete(listener)
  }
}
