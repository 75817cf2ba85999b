import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { ChatHistoryQuery, ChatSendRequest, ChatTransport } from '../gateway/ChatTransport'
import { PelkoManager } from '../gateway/PelkoManager'
import type { OssImagePayload } from '../messages/payloads'
import type { ChatTransportMessage } from '../pelkoAdapter'
import { answered, fakePage } from '../testing'
import { createChatStore, type ChatStore } from './chatStore'

const uploads: ((payload: OssImagePayload) => void)[] = []
vi.mock('../media/upload', () => ({
  uploadChatImage: () => new Promise<OssImagePayload>((resolve) => uploads.push(resolve)),
  uploadChatVideo: vi.fn(),
}))

/** The platform's side: conversations 1 and 2 with shops, whose groups are 11 and 12; the buyer is user 5, the shops 6. */
class Platform {
  readonly messages: ChatTransportMessage[] = []
  readonly reads: string[] = []
  readonly lines = new Set<Line>()
  /** what becomes of the next message: its answer is lost, or the message itself */
  loses: '' | 'answer' | 'message' = ''
  isDown = false
  private time = 1_000_000

  say(groupId: string, text: string, senderId = '6'): ChatTransportMessage {
    const deliveryDate = new Date((this.time += 1000))
    const id = String(100 + this.messages.length)
    const message = { id, deliveryDate, text, records: [], senderId, groupId, sequenceId: '' }
    this.messages.push(message)
    if (senderId !== '5') this.lines.forEach((line) => line.hear?.(message))
    return message
  }

  record(id: string) {
    const own = this.messages.filter(({ groupId }) => groupId === `1${id}`)
    const last = own[own.length - 1]
    return {
      ...{ id, conversationType: 1, transportType: 2, pelkoGroupId: `1${id}`, title: `店${id}`, unreadCount: 0 },
      ...{ lastMessageId: last?.id, lastMessageTime: last?.deliveryDate.toISOString(), lastMessagePreview: last?.text },
    }
  }

  answer(path: string): unknown {
    const [, id = '', rest = ''] = /conversations\/(\d+)(.*)/.exec(path) ?? []
    if (path.endsWith('/session')) {
      const until = new Date(Date.now() + 3_600_000).toISOString()
      const serverTime = new Date().toISOString()
      return { pelkoUserId: '5', token: 't', gatewayUrl: 'ws://gateway.test', expiresAt: until, serverTime }
    }
    if (path.endsWith('/merchant')) return this.record('1')
    if (path.endsWith('/page')) return { list: [this.record('2')], pageNum: 1, pages: 1 }
    if (rest === '/prepare-send') return { conversationId: id, readyToSend: 1, pelkoGroupId: `1${id}` }
    if (rest === '/read') return void this.reads.push(id)
    return { ...this.record(id), shopId: `3${id}`, buyerNickname: '我', buyerAvatar: 'a.png' }
  }

  /** All connections break. */
  cut(): void {
    for (const line of [...this.lines]) line.lose()
  }
}

class Line implements ChatTransport {
  hear?: (message: ChatTransportMessage) => void
  private fail = new Set<() => void>()

  constructor(
    private readonly platform: Platform,
    private readonly onLost: () => void,
  ) {}

  async connect() {
    if (this.platform.isDown) throw new Error('down')
    this.platform.lines.add(this)
  }
  async disconnect() {
    this.platform.lines.delete(this)
  }
  isConnected = () => this.platform.lines.has(this)
  async probeConnection() {}
  lose() {
    this.platform.lines.delete(this)
    this.fail.forEach((fail) => fail())
    this.onLost()
  }
  async queryHistory({ targetId, cursor, pageSize }: ChatHistoryQuery) {
    const until = cursor?.deliveryDateEnd ?? Infinity
    const found = this.platform.messages.filter((one) => one.groupId === targetId && one.deliveryDate <= until)
    return found.reverse().slice(0, pageSize)
  }
  async sendMessage({ targetId, text }: ChatSendRequest) {
    const { loses } = this.platform
    this.platform.loses = ''
    const message = loses === 'message' ? undefined : this.platform.say(targetId, text, '5')
    if (message && !loses) return message
    return new Promise<never>((_, reject) => this.fail.add(() => reject({ code: 301 })))
  }
  subscribe(hear: (message: ChatTransportMessage) => void) {
    this.hear = hear
    return () => (this.hear = undefined)
  }
}

let platform: Platform
let store: ChatStore
let restore = () => {}
beforeEach(() => {
  vi.useFakeTimers({ now: 2_000_000 })
  platform = new Platform()
  restore = fakePage({
    httpFetch: async (url) => answered(JSON.stringify({ data: platform.answer(url) })),
  }).restore
  store = createChatStore(new PelkoManager((onLost) => new Line(platform, onLost)))
})
afterEach(() => {
  store.dispose()
  restore()
  vi.useRealTimers()
})

const settle = (ms = 0) => vi.advanceTimersByTimeAsync(ms)
const texts = () => store.activeMessages.value.map(({ text, sendState }) => `${text} ${sendState}`)

async function open() {
  await store.initialize({ scene: 'merchant-support', clientPlatform: '2', shopId: '31' })
  await store.openConversation('1')
}

it('shows a message once, as sent, when only its answer was lost', async () => {
  platform.say('11', '在吗', '5') // an earlier one of the same words is not it
  await open()
  platform.loses = 'answer'
  const lost = store.sendText('在吗').catch(() => 'failed')
  await settle()
  expect(texts()).toEqual(['在吗 sent', '在吗 sending'])
  platform.cut()
  expect(await lost).toBe('failed')
  await settle()
  expect(texts()).toEqual(['在吗 sent', '在吗 sent'])

  platform.loses = 'message'
  void store.sendText('还在吗').catch(() => {})
  await settle()
  platform.cut()
  await settle(60_000)
  expect(texts()).toEqual(['在吗 sent', '在吗 sent', '还在吗 failed'])
})

it('does not wait a minute for an answer that was lost on a living connection', async () => {
  await open()
  platform.loses = 'answer'
  const sending = store.sendText('在吗')
  await settle(10_000)
  await sending
  expect(texts()).toEqual(['在吗 sent'])
})

it('loads all that a break has kept from the buyer, and counts it as unread', async () => {
  platform.say('11', '0')
  await open()
  platform.lines.forEach((line) => (line.hear = undefined))
  for (let i = 1; i <= 130; i++) platform.say('11', String(i))
  platform.cut()
  await settle()
  expect(store.activeMessages.value.map(({ text }) => Number(text))).toEqual(Array.from({ length: 131 }, (_, i) => i))
  expect(store.activeConversation.value?.unreadCount).toBe(130)

  const last = store.activeMessages.value[130]
  store.markRead(last?.messageId ?? '')
  await settle(500)
  expect([platform.reads, store.activeConversation.value?.unreadCount]).toEqual([['1'], 0])
})

it('keeps what it knows of the open conversation, whatever the list says', async () => {
  await open()
  platform.say('11', '新的')
  await store.loadConversationPage(1, true)
  expect(store.state.conversationOrder).toHaveLength(2)
  expect(store.activeConversation.value).toMatchObject({ shopId: '31', unreadCount: 1, lastMessagePreview: '新的' })
})

it('connects again by itself, however long that takes', async () => {
  await open()
  platform.isDown = true
  platform.cut()
  await settle(100_000)
  expect(store.state.error).toBe('聊天服务器连接失败，请稍后重试')
  platform.isDown = false
  platform.say('11', '我回来了')
  await settle(30_000)
  expect([store.state.error, texts()]).toEqual(['', ['我回来了 sent']])
})

it('marks two conversations as read that were left in a hurry', async () => {
  await open()
  await store.loadConversationPage(1, true)
  for (const id of ['1', '2']) {
    await store.openConversation(id)
    const { id: messageId } = platform.say(`1${id}`, '看这里')
    store.markRead(messageId)
    store.leaveConversation()
  }
  await settle(500)
  expect(platform.reads).toEqual(['1', '2'])
})

it('sends pictures where they were chosen, one after the other, wherever the buyer is by then', async () => {
  await open()
  await store.loadConversationPage(1, true)
  const choose = (name: string) => store.sendImage(new File([], name, { type: 'image/png' }))
  const sends = [choose('1'), choose('2')]
  await store.openConversation('2')
  await settle()
  expect([uploads.length, store.state.uploads]).toEqual([1, [{ conversationId: '1' }, { conversationId: '1' }]])
  for (const preview of ['first', 'second']) {
    const file = { objectKey: 'a/b', name: 'b', mediaType: 'image/png', size: 1, width: 1, height: 1 }
    uploads.pop()?.({ kind: 'oss-image', provider: 'ali-oss', ...file, preview })
    await settle()
  }
  await Promise.all(sends)
  expect(platform.messages.map(({ groupId, text }) => `${groupId} ${text}`)).toEqual(['11 first', '11 second'])
  expect([store.activeMessages.value, store.state.uploads]).toEqual([[], []])
})
