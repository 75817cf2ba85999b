import type { Dice } from '../../../../../tests/roads/chaos/dice'
import type { ChatHistoryQuery, ChatSendRequest, ChatTransport, OnLost } from '../gateway/ChatTransport'
import type { ChatTransportMessage } from '../messages/message'
import { answered } from '../testing'

const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))

/**
 * The other end of the chat: conversations 1 to 3 with shops, whose groups are 11 to 13. The buyer is user 5, the shops
 * are user 6. All goes well and at once, unless chance has a hand in it.
 */
export class Platform {
  readonly messages: ChatTransportMessage[] = []
  readonly lines = new Set<Line>()
  /** the conversations of the read marks that came */
  readonly reads: string[] = []
  /** the conversations on the list's pages; above 3 they are of a kind that this client doesn't know */
  listed = [['1', '2', '3']]
  /** what becomes of the next message: its answer is lost, or the message itself */
  loses: '' | 'answer' | 'message' = ''
  isDown = false
  /** it takes logins, and ends their connections at once */
  isRestarting = false
  logins = 0
  /** what the server says of a product that the buyer wants to show */
  productCard: object = {}
  /** who is logged in */
  buyerId = '5'
  /** share of the requests that end without an answer, acted upon or not */
  failing = 0
  /** ms that this clock is ahead of the phone's */
  ahead = 0
  private readonly lastRead: Record<string, number> = {}

  constructor(readonly luck?: Dice) {}

  get time(): number {
    return Date.now() + this.ahead
  }
  /** ms that something takes on its way */
  delay = (most: number) => this.luck?.upTo(most) ?? 0
  isLost = () => this.luck?.chance(this.failing) ?? false

  say(groupId: string, text: string, senderId = '6', records: readonly Uint8Array[] = []): ChatTransportMessage {
    const id = String(100 + this.messages.length)
    const message = {
      id,
      deliveryDate: new Date(this.time),
      text,
      records: [...records],
      senderId,
      groupId,
      sequenceId: '',
    }
    this.messages.push(message)
    if (senderId === '5') this.lastRead[groupId.slice(1)] = Number(id)
    else this.lines.forEach((line) => line.bring(() => line.hear?.(message)))
    return message
  }
  messagesOf = (id: string) => this.messages.filter(({ groupId }) => groupId === `1${id}`)
  unreadOf = (id: string) =>
    this.messagesOf(id).filter((one) => one.senderId !== '5' && Number(one.id) > (this.lastRead[id] ?? 0)).length

  private record(id: string) {
    const [last] = this.messagesOf(id).slice(-1)
    return {
      id,
      conversationType: Number(id) > 3 ? 3 : 1,
      transportType: 2,
      pelkoGroupId: `1${id}`,
      title: `店${id}`,
      lastMessageId: last?.id,
      lastMessageTime: last?.deliveryDate.toISOString(),
      lastMessagePreview: last?.text,
      unreadCount: this.unreadOf(id),
      lastReadMessageId: String(this.lastRead[id] ?? ''),
    }
  }

  private answer(path: string, body = '{}'): unknown {
    const [, id = '', rest = ''] = /conversations\/(\d+)(.*)/.exec(path) ?? []
    if (path.endsWith('/session')) {
      const [serverTime, expiresAt] = [0, 3_600_000].map((ms) => new Date(this.time + ms).toISOString())
      return { pelkoUserId: this.buyerId, token: 't', gatewayUrl: 'ws://gateway.test', expiresAt, serverTime }
    }
    if (path.endsWith('/merchant')) return this.record('1')
    if (path.endsWith('/page')) {
      const { pageNum } = JSON.parse(body)
      const list = this.listed[pageNum - 1]?.map((one) => this.record(one))
      return { list, pageNum, pages: this.listed.length }
    }
    if (rest === '/prepare-send') return { conversationId: id, readyToSend: 1, pelkoGroupId: `1${id}` }
    if (rest.startsWith('/product-cards')) return this.productCard
    if (rest !== '/read') return { ...this.record(id), shopId: `3${id}`, buyerNickname: '我', buyerAvatar: 'a.png' }
    this.reads.push(id)
    this.lastRead[id] = Math.max(this.lastRead[id] ?? 0, JSON.parse(body).messageId)
    return undefined
  }

  httpFetch = async (url: string, { body }: { body?: unknown }) => {
    if (this.luck) await wait(this.delay(150))
    if (this.isLost()) throw new TypeError('Failed to fetch')
    const data = this.answer(url, body as string | undefined)
    if (this.luck) await wait(this.delay(150))
    if (this.isLost()) throw new TypeError('Failed to fetch')
    return answered(JSON.stringify({ data }))
  }

  /** All connections break. */
  cut(reason?: Parameters<OnLost>[0]): void {
    for (const line of [...this.lines]) line.lose(reason)
  }
}

/** One connection to the platform's gateway. */
export class Line implements ChatTransport {
  hear?: (message: ChatTransportMessage) => void
  /** Nothing comes through any more, and nobody has told the phone. */
  isSilent = false
  private readonly waiting = new Set<() => void>()
  private lastArrival = 0

  constructor(
    private readonly platform: Platform,
    private readonly onLost: OnLost,
  ) {}

  isConnected = () => this.platform.lines.has(this)

  /** Things arrive in the order in which they were sent. */
  bring(arrive: () => void): void {
    const { luck, time, delay } = this.platform
    const pass = () => this.isConnected() && !this.isSilent && arrive()
    if (!luck) return void pass()
    this.lastArrival = Math.max(this.lastArrival, time + delay(120))
    setTimeout(pass, this.lastArrival - time)
  }

  async connect() {
    if (this.platform.luck) await wait(this.platform.delay(200))
    if (this.platform.isDown || this.platform.isLost()) throw new Error('down')
    this.platform.lines.add(this)
    this.platform.logins++
    if (this.platform.isRestarting) setTimeout(() => this.lose())
  }
  async disconnect() {
    this.platform.lines.delete(this)
    this.waiting.forEach((fail) => fail())
  }
  lose(reason?: Parameters<OnLost>[0]) {
    void this.disconnect()
    this.onLost(reason)
  }

  /** `act` answers undefined when the answer is lost. */
  private ask<T>(act: () => T | undefined, timeout = 60_000): Promise<T> {
    return new Promise((resolve, reject) => {
      const fail = () => reject({ code: 301 })
      if (!this.isConnected()) return fail()
      this.waiting.add(fail)
      setTimeout(() => reject({ code: 102 }), timeout)
      const take = () => {
        if (this.isSilent || !this.isConnected()) return
        const answer = act()
        if (answer !== undefined) this.bring(() => resolve(answer))
      }
      if (this.platform.luck) setTimeout(take, this.platform.delay(80))
      else take()
    })
  }

  async probeConnection() {
    await this.ask(() => true, 5000)
  }
  queryHistory({ targetId, cursor, pageSize }: ChatHistoryQuery) {
    const until = cursor?.deliveryDateEnd ?? Infinity
    const { platform } = this
    return this.ask(() =>
      platform
        .messagesOf(targetId.slice(1))
        .filter(({ deliveryDate }) => deliveryDate <= until)
        .reverse()
        .slice(0, pageSize),
    )
  }
  sendMessage({ targetId, text, records }: ChatSendRequest) {
    const { platform } = this
    return this.ask(() => {
      const { loses } = platform
      platform.loses = ''
      const message = loses === 'message' ? undefined : platform.say(targetId, text, '5', records)
      return loses ? undefined : message
    })
  }
  subscribe(hear: (message: ChatTransportMessage) => void) {
    this.hear = hear
    return () => (this.hear = undefined)
  }
}
