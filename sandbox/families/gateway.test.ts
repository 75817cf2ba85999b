/*
 * Runs the app's own chat client against the sandbox's gateway. The first two tests use real
 * sockets and cover a talk with a shop, then recalls, edits and losses. The last swaps the sockets
 * for wires in memory, which a seeded loop moves frame by frame and cuts at random, while two
 * talkers resend and catch up until all their texts are through. What each of them knows is then
 * compared with what the gateway has stored.
 */
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { WebSocket } from 'ws'
import type { HostSocket } from '@/host/frame/kit'
import { replaceHost } from '@/host/testing'
import { compareMessageIds } from '@/hybrid/html/chat/messages/messageOrder'
import { PelkoClient } from '@/hybrid/html/chat/pelko-client/PelkoClient'
import type { Message } from '@/hybrid/html/chat/pelko-client/services/MessageService'
import { db, named } from '../kit'
import { startSandbox, type Sandbox } from '../server'
import { Line } from './gateway'

let sandbox: Sandbox
beforeAll(async () => {
  sandbox = await startSandbox()
})
// All tests share one server, so each starts from a reset state.
beforeEach(() => sandbox.control('reset'))
afterAll(() => sandbox.close())

interface Buyer {
  buyerId: string
  token: string
}
interface Session {
  pelkoUserId: string
  token: string
  gatewayUrl: string
}
const newBuyer = () => sandbox.control('buyer.create') as Buyer

/**
 * Calls a chat route as this buyer and unwraps the `data` of the answer.
 */
async function post<T>(path: string, { token }: Buyer, body: object = {}): Promise<T> {
  const response = await fetch(`http://127.0.0.1:${sandbox.port}/api.sandbox.test/apis/im/buyer/chat/${path}`, {
    method: 'POST',
    headers: { 'content-type': 'application/json', authorization: `Bearer ${token}` },
    body: JSON.stringify(body),
  })
  return (await response.json()).data
}

it('serves a buyer who writes to a shop, until the login ends', async () => {
  // Makes the ws package's class the global WebSocket for this test; the last step takes it away
  // again.
  vi.stubGlobal('WebSocket', WebSocket)
  const buyer = newBuyer()
  const { gatewayUrl, pelkoUserId: userId, token: password } = await post<Session>('session', buyer)
  const conversation = await post<{ id: string; pelkoGroupId: string }>('conversations/merchant', buyer, {
    shopId: named('shop.full'),
  })
  const { userService, messageService, driver } = new PelkoClient({ wsUrl: gatewayUrl })
  // Hears just what comes after the call, so it has to be called before whatever brings the
  // message.
  const arrival = () => new Promise<Message>((resolve) => messageService.addMessageListener(resolve))

  // A refused login leaves the connection without a session, so the next line can log in on the
  // same one.
  await expect(userService.login({ userId, password: 'wrong' })).rejects.toMatchObject({ code: 2011 })
  await userService.login({ userId, password })
  await driver.sendHeartbeat()
  // The buyer has no conversation with this target, which the gateway answers with 1106.
  await expect(messageService.sendMessage({ targetId: '1', text: '在吗' })).rejects.toMatchObject({ code: 1106 })

  const target = { isGroupMessage: true, targetId: conversation.pelkoGroupId }
  const { data: id, timestamp } = await messageService.sendMessage({ ...target, text: '高筋面粉有货吗？' })
  const answer = arrival()
  // Moves the sandbox's clock on instead of waiting for the shop's reply; the listener above is
  // already in place.
  sandbox.control('clock.advance', { ms: 1500 })
  const { id: answerId, text, groupId } = await answer
  expect([groupId, text]).toEqual([conversation.pelkoGroupId, expect.stringContaining('您好')])

  const history = await messageService.queryMessages({ areGroupMessages: true, fromIds: [target.targetId] })
  // Oldest first, as the query didn't ask for descending. The stored date must be the very
  // timestamp that the sender was given.
  expect(history.data).toMatchObject([
    { id, deliveryDate: timestamp, sequenceId: 1, senderId: userId },
    { id: answerId },
  ])
  const listed = () => post<{ list: object[] }>('conversations/page', buyer, { pageNum: 1 })
  expect((await listed()).list).toMatchObject([{ title: '麦田物语烘焙原料', lastMessagePreview: text, unreadCount: 1 }])
  // Reading up to the shop's reply takes the unread count from 1 to 0.
  await post(`conversations/${conversation.id}/read`, buyer, { messageId: answerId })
  expect((await listed()).list).toMatchObject([{ lastReadMessageId: answerId, unreadCount: 0 }])

  // Listens before the login is ended, because the gateway sends its notice and closes the
  // connection right after.
  const offline = new Promise((resolve) => userService.addOnOfflineListener(resolve))
  sandbox.control('login.expire')
  expect(await offline).toMatchObject({ closeStatus: 600, reason: '登录已失效，请重新登录' })
  await driver.close()
  vi.unstubAllGlobals()
})

it('takes messages back, writes them anew, and loses what a test wants lost', async () => {
  vi.stubGlobal('WebSocket', WebSocket)
  const [one, two] = [newBuyer(), newBuyer()]
  // The two need a conversation first: without one the gateway refuses messages between them.
  await post('conversations/recruit', one, { peerBuyerId: two.buyerId })
  const enter = async (buyer: Buyer) => {
    const { gatewayUrl, pelkoUserId, token } = await post<Session>('session', buyer)
    // The short timeout matters for the lost answer below, where the client has to give up by
    // itself.
    const client = new PelkoClient({ wsUrl: gatewayUrl, requestTimeout: 500 })
    await client.userService.login({ userId: pelkoUserId, password: token })
    return { ...client, messages: client.messageService, id: pelkoUserId }
  }
  const [sender, reader] = [await enter(one), await enter(two)]
  const recalled = new Promise((resolve) =>
    reader.messages.addMessageListener((_, { recalledMessageIds }) => {
      // The listener also runs for ordinary messages, whose list of recalled ids is empty; they
      // must not settle the promise.
      if (recalledMessageIds.length) resolve(recalledMessageIds)
    }),
  )
  const target = { targetId: reader.id }
  const { data: wrong } = await sender.messages.sendMessage({ ...target, text: '十箱' })
  const { data: unclear } = await sender.messages.sendMessage({ ...target, text: '两相' })
  // The reader can see the message but didn't send it, so taking it back is refused with 5101.
  await expect(reader.messages.recallMessage({ messageId: wrong })).rejects.toMatchObject({ code: 5101 })
  await sender.messages.recallMessage({ messageId: wrong })
  await sender.messages.updateSentMessage({ messageId: unclear, text: '两箱' })
  expect(await recalled).toEqual([wrong])

  // The gateway stores this message and stays silent: the sender sees a timeout, yet the text is
  // in the history below.
  sandbox.control('chat.lose', { what: 'answer' })
  await expect(sender.messages.sendMessage({ ...target, text: '谢谢' })).rejects.toMatchObject({ code: 102 })
  // Here the connection ends before the message is stored, so the text must not turn up.
  sandbox.control('chat.lose', { what: 'message' })
  await expect(sender.messages.sendMessage({ ...target, text: '再见' })).rejects.toMatchObject({ code: 301 })
  // Asked by the reader, whose connection is still open; the loss above closed the sender's.
  const { data } = await reader.messages.queryMessages({ fromIds: [sender.id] })
  expect(data.map(({ text }) => text)).toEqual(['两箱', '谢谢'])
  await Promise.all([sender.driver.close(), reader.driver.close()])
  vi.unstubAllGlobals()
})

/** The same numbers in every run (mulberry32). */
function seeded(seed: number): () => number {
  return () => {
    seed = (seed + 0x6d2b79f5) | 0
    let t = Math.imul(seed ^ (seed >>> 15), 1 | seed)
    t = (t + Math.imul(t ^ (t >>> 7), 61 | t)) ^ t
    // `>>> 0` makes the 32 bits unsigned, so the result is at least 0 and below 1.
    return ((t ^ (t >>> 14)) >>> 0) / 2 ** 32
  }
}

/** A connection in memory. What either end sends is on its way until `step` lets it arrive or `cut` loses it. */
class Wire implements HostSocket {
  /**
   * 0 connecting, 1 open, 2 closing, 3 closed, as in the WebSocket standard.
   */
  readyState: HostSocket['readyState'] = 0
  onopen = () => {}
  onmessage = (_bytes: Uint8Array) => {}
  onclose = (_event: { code: number; reason: string }) => {}
  private toGateway: Uint8Array[] = []
  private toClient: Uint8Array[] = []
  /**
   * The gateway's real connection class, run without a server. It joins the same set as all other
   * lines, so messages are relayed from wire to wire. Each frame is copied before it is queued.
   */
  private readonly line = new Line(
    (frame) => this.toClient.push(Uint8Array.from(frame)),
    () => this.cut(),
  )

  send(bytes: Uint8Array): void {
    if (this.readyState === 1) this.toGateway.push(bytes)
  }
  /**
   * Just marks the wire; the next `step` ends it, so the client hears of the close later and not
   * within its own call.
   */
  close(): void {
    if (this.readyState < 2) this.readyState = 2
  }

  /**
   * Opening and closing need a step too, so a wire that isn't open counts as busy.
   */
  get isBusy(): boolean {
    return this.readyState !== 1 || this.toGateway.length + this.toClient.length > 0
  }
  step(random: () => number): void {
    if (this.readyState === 2) return this.cut()
    if (this.readyState === 0) {
      // Set before `onopen` runs, since `send` drops everything while the wire isn't open.
      this.readyState = 1
      return this.onopen()
    }
    // With frames under way in both directions a random number picks one; otherwise the direction
    // that has any goes. Order within a direction is kept.
    const forward = this.toGateway.length > 0 && (!this.toClient.length || random() < 0.5)
    const frame = (forward ? this.toGateway : this.toClient).shift()
    if (frame && forward) this.line.receive(frame)
    else if (frame) this.onmessage(frame)
  }
  /**
   * Frames still queued are never delivered. The line leaves the gateway first, so nothing more is
   * relayed to it, and then the client is told with 1006, the code for a connection lost without a
   * closing handshake.
   */
  cut(): void {
    this.readyState = 3
    this.line.closed()
    this.onclose({ code: 1006, reason: '' })
  }
}

/** A buyer who sends texts to another one, whatever the connection does, and keeps all that both have said. */
class Talker {
  /** texts by message id */
  readonly known = new Map<string, string>()
  /**
   * Ids in the order in which the listener got them; what is read from the history isn't included.
   */
  readonly heard: string[] = []
  readonly acknowledged: [id: string, text: string][] = []
  private readonly texts = new Set<string>()
  private client?: PelkoClient
  /** No message up to this one is missing in `known`. */
  private complete = '0'

  constructor(
    private readonly session: Session,
    private readonly peerId: string,
  ) {}

  /**
   * Goes on to the next text when the last is known to be stored, which keeps them in order. Texts
   * must be unique, because a known text counts as sent.
   */
  async sendAll(texts: string[]): Promise<void> {
    for (const text of texts) {
      while (!(await this.send(text)));
    }
  }

  private learn(id: unknown, text: unknown): void {
    this.known.set(String(id), String(text))
    this.texts.add(String(text))
  }

  private async send(text: string): Promise<boolean> {
    const client = this.client?.userService.isLoggedIn ? this.client : await this.connect()
    // the last try may have arrived, and only its answer been lost
    if (this.texts.has(text)) return true
    try {
      const { data: id } = await client.messageService.sendMessage({ targetId: this.peerId, text })
      this.learn(id, text)
      this.acknowledged.push([id, text])
      return true
    } catch {
      // A failure doesn't tell whether the message arrived. The next try finds out, once `connect`
      // has read the history.
      return false
    }
  }

  /** Logs in and reads what was missed, as often as it takes. */
  async connect(): Promise<PelkoClient> {
    // Fixed before the attempts begin: one that breaks while catching up may leave newer messages
    // known above a gap, and the mark must not jump over it.
    if (this.client) this.complete = [...this.known.keys()].sort(compareMessageIds).at(-1) ?? '0'
    void this.client?.close()
    this.client = undefined
    for (;;) {
      const client = new PelkoClient({ wsUrl: 'ws://gateway.test' })
      // Added before the login, so that no message slips through between the login and the history
      // query.
      client.messageService.addMessageListener(({ id, text }) => {
        this.heard.push(String(id))
        this.learn(id, text)
      })
      try {
        await client.userService.login({ userId: this.session.pelkoUserId, password: this.session.token })
        await this.catchUp(client)
        // Kept after catching up, so a client in use has no gap behind it.
        this.client = client
        return client
      } catch {
        void client.close()
      }
    }
  }

  /**
   * Reads pages backwards from the newest message until one comes back short or reaches
   * `complete`. The end date is inclusive, so the oldest moment of a page is read again: if 3 of
   * 50 messages share it, the next page asks for 53 and still has room for 50 new ones.
   */
  private async catchUp(client: PelkoClient): Promise<void> {
    let deliveryDateEnd: Date | undefined
    let maxCount = 50
    for (;;) {
      // The peer's id picks the conversation, and the gateway returns what both sides said in it.
      // That is how a talker finds its own texts whose answers were lost.
      const query = { areGroupMessages: false, fromIds: [this.peerId], deliveryDateEnd, maxCount, descending: true }
      const { data: page } = await client.messageService.queryMessages(query)
      for (const { id, text } of page) this.learn(id, text)
      const oldest = page.at(-1)
      // An empty page is also short, so `oldest` is there whenever its id matters.
      if (page.length < maxCount || compareMessageIds(String(oldest?.id), this.complete) <= 0) return
      deliveryDateEnd = oldest?.deliveryDate ?? undefined
      // those of its moment come again, and the clock of a busy machine may stand still for more than a page
      maxCount = 50 + page.filter(({ deliveryDate }) => Number(deliveryDate) === Number(deliveryDateEnd)).length
    }
  }
}

it('carries 10,000 messages over connections that break: none lost, none doubled, all in order', async () => {
  const buyers = [newBuyer(), newBuyer()] as const
  await post('conversations/recruit', buyers[0], { peerBuyerId: buyers[1].buyerId })
  const [one, two] = [await post<Session>('session', buyers[0]), await post<Session>('session', buyers[1])]
  const talkers = [new Talker(one, two.pelkoUserId), new Talker(two, one.pelkoUserId)] as const
  // The number in front tells whose text it is and keeps the two sets apart.
  const texts = talkers.map((_, who) => Array.from({ length: 5000 }, (_, i) => `${who}:${i}`))

  const random = seeded(20_261)
  let wires: Wire[] = []
  const restore = replaceHost({
    kit: {
      openSocket() {
        const wire = new Wire()
        // Every reconnect opens another wire, which the loop below then picks up.
        wires.push(wire)
        return wire
      },
    },
  })
  let cuts = 0
  let talking = true
  // When all is sent, both connect once more, to read whatever the other said in the meantime. The
  // loop ends even if this fails, and the error then comes out where `talk` is awaited.
  const talk = Promise.all(talkers.map((talker, who) => talker.sendAll(texts[who] ?? [])))
    .then(() => Promise.all(talkers.map((talker) => talker.connect())))
    .finally(() => (talking = false))
  while (talking) {
    wires = wires.filter(({ readyState }) => readyState !== 3)
    const busy = wires.filter(({ isBusy }) => isBusy)
    // With no busy wire this is undefined, and the round does nothing but wait.
    const wire = busy[Math.floor(random() * busy.length)]
    // About one move in a hundred breaks the wire instead of delivering.
    if (wire && random() < 0.01) {
      cuts++
      wire.cut()
    } else wire?.step(random)
    // Gives the clients' promises time to run before the next move.
    await new Promise(setImmediate)
  }
  const clients = await talk
  clients.forEach((client) => void client.close())
  wires.forEach((wire) => wire.cut())
  restore()

  const stored = (db.chat.conversations.at(-1)?.messages ?? []).map(({ id, text }) => [id, text] as const)
  // Makes sure the connections really were broken often; the checks below would mean little
  // otherwise.
  expect(cuts).toBeGreaterThan(300)
  expect(stored).toHaveLength(10_000)
  for (const [who, { known, heard, acknowledged }] of talkers.entries()) {
    // One comparison shows that nothing is lost, doubled or out of order.
    expect(stored.map(([, text]) => text).filter((text) => text.startsWith(`${who}:`))).toEqual(texts[who])
    const byId = new Map(stored)
    // Every id that a sender was given must belong to the very text it sent.
    expect(acknowledged.filter(([id, text]) => byId.get(id) !== text)).toEqual([])
    expect([...known].sort(([a], [b]) => compareMessageIds(a, b))).toEqual(stored)
    // Live messages may have gaps, which the history fills, but none may come twice or out of
    // order.
    expect(heard).toEqual([...new Set(heard)].sort(compareMessageIds))
  }
}, 120_000)
