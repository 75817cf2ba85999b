/*
 * Runs the whole client against a fake gateway under a fake clock, so a test decides when a socket
 * opens, answers or drops and how much time passes. Most tests start from loggedIn, act through
 * the services or the driver, call settle so that promised work reaches the socket, and then play
 * the gateway's part. Failures are checked by their numeric code, since that is what callers get
 * to tell them apart. The gateway and the timers are set up anew before a test and put back after
 * it, so no socket or pending timeout leaks into the next.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { replaceHost } from '@/host/testing'
import { PelkoClient, type PelkoClientOptions } from './PelkoClient'
import { fakeGateway, type GatewaySocket } from './testing'

let gateway: ReturnType<typeof fakeGateway>
beforeEach(() => {
  // The clock stands still until a test advances it, which lets the time limits below be checked
  // to the millisecond.
  vi.useFakeTimers({ now: 1_000_000 })
  gateway = fakeGateway()
})
afterEach(() => {
  gateway.restore()
  vi.useRealTimers()
})

/** Lets everything run that waits for a promise. */
const settle = () => vi.advanceTimersByTimeAsync(0)

const newest = (): GatewaySocket => {
  const socket = gateway.sockets.at(-1)
  if (!socket) throw new Error('The client has opened no socket')
  return socket
}

const user = { userId: '42', password: 'secret' }

/**
 * The order matters: login creates the socket at once but can send its request only when that is
 * open, and settle gives it the chance to do so before the answer comes. Awaiting login any
 * earlier would hang, as nothing else moves the fake gateway.
 */
async function loggedIn(options?: PelkoClientOptions) {
  const client = new PelkoClient(options)
  const login = client.userService.login(user)
  newest().open()
  await settle()
  newest().answer()
  await login
  return { client, socket: newest() }
}

const query = (client: PelkoClient) => client.messageService.queryMessages()

describe('connecting', () => {
  it('knows its own address, and fails after half a minute without giving up the socket', async () => {
    const { driver } = new PelkoClient()
    // The expectation is attached before the clock moves, so that the rejection finds a handler
    // when it happens and is not reported as unhandled.
    const connecting = expect(driver.connect()).rejects.toMatchObject({ code: 1 })
    expect(newest().url).toBe('ws://127.0.0.1:10510')
    await vi.advanceTimersByTimeAsync(30_000)
    await connecting
    newest().open()
    expect(driver.isConnected).toBe(true)
  })

  it('stays on its connection when asked for another address', async () => {
    const { driver } = new PelkoClient('ws://one.test')
    const connecting = driver.connect()
    newest().open()
    await connecting
    // Another address is refused with 300, while a connect without one succeeds on the open
    // connection and creates no second socket.
    await expect(driver.connect({ wsUrl: 'ws://two.test' })).rejects.toMatchObject({ code: 300 })
    await driver.connect()
    expect(gateway.sockets).toHaveLength(1)
    expect(driver.isConnected).toBe(true)
  })

  it('tells why a connection could not be had, its listeners first', async () => {
    const { driver } = new PelkoClient('ws://one.test')
    const heard: unknown[] = []
    driver.addOnDisconnectedListener((info) => heard.push(info))
    const failing = driver.connect().catch((info) => heard.push(info))
    newest().drop(1013, 'full')
    await failing
    // The listener and the rejected promise get equal records; wasConnected is false because the
    // socket dropped before it had opened.
    const info = { wasConnected: false, wsUrl: 'ws://one.test', code: 1013, reason: 'full' }
    expect(heard).toEqual([info, info])
  })

  it('ends what ran on a closing socket when the next one takes its place, and nothing later', async () => {
    const { client, socket: old } = await loggedIn()
    const offline = vi.fn()
    client.userService.addOnOfflineListener(offline)
    const waiting = expect(query(client)).rejects.toMatchObject({ code: 301 })
    await settle()

    // Without a settle in between, this query is still under way when the disconnect begins,
    // whereas the one above has had time to go out. Both must end with 301, and the new login must
    // not have to wait for the old socket's close event.
    const justSent = expect(query(client)).rejects.toMatchObject({ code: 301 })
    const disconnecting = client.driver.disconnect()
    const login = client.userService.login(user)
    await Promise.all([waiting, justSent, disconnecting])
    expect(offline).toHaveBeenCalledOnce()

    newest().open()
    await settle()
    newest().answer()
    await login
    // The close event of the old socket comes late, when the new session stands; it must neither
    // end that session nor tell the offline listeners a second time.
    old.drop()
    expect(client.driver.isConnected).toBe(true)
    expect(client.userService.isLoggedIn).toBe(true)
    expect(offline).toHaveBeenCalledOnce()
    const messages = query(client)
    await settle()
    newest().answer()
    await expect(messages).resolves.toMatchObject({ code: 1000, data: [] })
  })

  it('closes a socket that was replaced while it opened, once its own caller knows', async () => {
    const { driver } = new PelkoClient()
    const first = driver.connect()
    const second = driver.connect()
    const [old, current] = gateway.sockets
    current?.open()
    await second
    // The replaced socket is still connecting (0) and is left alone until it opens. Then the first
    // caller's promise resolves, the socket goes to closing (2), and its end does not touch the
    // current connection.
    expect(old?.readyState).toBe(0)
    old?.open()
    await first
    expect(old?.readyState).toBe(2)
    old?.drop()
    expect(driver.isConnected).toBe(true)
  })
})

describe('requests', () => {
  it('needs a session, and no second one', async () => {
    const client = new PelkoClient()
    await expect(query(client)).rejects.toMatchObject({ code: 301 })
    await expect(client.driver.sendHeartbeat()).rejects.toMatchObject({ code: 301 })
    const { client: online, socket } = await loggedIn()
    await expect(online.userService.login({ ...user, userId: '43' })).rejects.toMatchObject({ code: 300 })
    // The refused second login wrote nothing to the socket.
    expect(socket.sent).toEqual([])
  })

  it('settles by the code of its answer', async () => {
    const { client, socket } = await loggedIn()
    const outcomes = [
      [{ code: 1099 }, { code: 1099 }],
      [
        { code: 1100, reason: 'no' },
        { code: 1100, reason: 'no', message: expect.stringMatching(/^\d+:1100:no:undefined$/) },
      ],
      [{ code: undefined }, { code: 200, reason: 'The code is missing' }],
    ] as const
    for (const [answer, outcome] of outcomes) {
      // Turning a rejection into a value lets one loop check both outcomes: 1099 still resolves,
      // 1100 rejects, and a missing code is reported as 200.
      const result = query(client).catch((failure) => failure)
      await settle()
      socket.answer(answer)
      expect(await result).toMatchObject(outcome)
    }
  })

  it('finds answers by their ids, whatever their order', async () => {
    const { client, socket } = await loggedIn()
    const sending = ['a', 'b', 'c'].map((text) => client.messageService.sendMessage({ targetId: '7', text }))
    await settle()
    for (const { requestId, createMessageRequest } of socket.requests().reverse()) {
      // The answer is built from the text of its own request: 'a' has the character code 97 and
      // gets '197'. The answers go out as c, b, a, yet the results must stand in the order of
      // sending.
      socket.push({ requestId, code: 1000, data: { long: `1${createMessageRequest?.text?.charCodeAt(0)}` } })
    }
    expect((await Promise.all(sending)).map(({ data }) => data)).toEqual(['197', '198', '199'])
  })

  it('gives up after a minute; a later answer reaches the listeners only', async () => {
    const { client, socket } = await loggedIn()
    const listener = vi.fn()
    client.driver.addNotificationListener(listener)
    const waiting = expect(query(client)).rejects.toMatchObject({ code: 102 })
    await vi.advanceTimersByTimeAsync(60_000)
    await waiting
    socket.answer()
    expect(listener).toHaveBeenCalledOnce()
  })

  it('is no answer when it passes on the request of another user, even under the same id', async () => {
    const { client, socket } = await loggedIn()
    const done = vi.fn()
    void query(client).then(done)
    await settle()
    const requestId = socket.requests()[0]?.requestId
    socket.push({
      requestId,
      code: 1000,
      relayedRequest: { updateTypingStatusRequest: { isGroupMessage: false, toId: '42' } },
    })
    await settle()
    expect(done).not.toHaveBeenCalled()
  })

  it('keeps the least time between two requests', async () => {
    const { client } = await loggedIn({ minRequestInterval: 1000 })
    await vi.advanceTimersByTimeAsync(1000)
    // Exactly 1000 ms after the login is still too early; 1001 ms is enough. The refused query
    // does not start the interval again, or the next one would fail too.
    await expect(query(client)).rejects.toMatchObject({ code: 101 })
    await vi.advanceTimersByTimeAsync(1)
    void query(client)
    await settle()
    expect(newest().requests()).toHaveLength(1)
  })

  it('drops frames that it can not read, and survives listeners that fail', async () => {
    const log = vi.fn()
    const restore = replaceHost({ log: { log } })
    const { client, socket } = await loggedIn()
    const listener = vi.fn()
    client.driver.addNotificationListener(() => {
      throw new Error('careless')
    })
    client.driver.addNotificationListener(listener)
    // The frame announces five bytes for field 6 and holds one, so decoding fails before a
    // listener hears of it.
    socket.onmessage(Uint8Array.of(0x32, 5, 97))
    expect(listener).not.toHaveBeenCalled()
    socket.push({ code: 1000 })
    expect(listener).toHaveBeenCalledOnce()
    expect(log.mock.calls.map(([, text]) => text)).toEqual([
      'Failed to parse PelkoNotification',
      'A notification listener failed',
    ])
    restore()
  })
})

describe('heartbeats', () => {
  // Counts the empty frames and empties the record of what was sent, so that the next count begins
  // from here.
  const heartbeats = (socket: GatewaySocket) => socket.sent.splice(0).filter((frame) => !frame.length).length

  it('go out when nothing was sent for longer than two minutes', async () => {
    const { client, socket } = await loggedIn()
    await vi.advanceTimersByTimeAsync(120_000)
    expect(heartbeats(socket)).toBe(0)
    await vi.advanceTimersByTimeAsync(12_000)
    expect(heartbeats(socket)).toBe(1)
    // A query a minute keeps the connection from being idle that long. None is answered, so they
    // run into their timeout, which the empty catch swallows.
    for (let minute = 0; minute < 5; minute++) {
      void query(client).catch(() => {})
      await vi.advanceTimersByTimeAsync(60_000)
    }
    expect(heartbeats(socket)).toBe(0)
  })

  it('are answered all at once: by an empty frame, by a refusal, by the end of the connection', async () => {
    const { client, socket } = await loggedIn()
    const two = () => Promise.allSettled([client.driver.sendHeartbeat(), client.driver.sendHeartbeat()])
    const answered = two()
    socket.onmessage(new Uint8Array())
    expect(await answered).toMatchObject([{ status: 'fulfilled' }, { status: 'fulfilled' }])

    const refused = two()
    // A refused heartbeat comes back under the id -100, and both waiting callers fail with it.
    socket.push({ requestId: '-100', code: 1100 })
    const refusal = { reason: { code: 1100, requestId: '-100' } }
    expect(await refused).toMatchObject([refusal, refusal])

    const lost = two()
    socket.drop()
    expect(await lost).toMatchObject([{ reason: { code: 301 } }, { reason: { code: 301 } }])
    expect(client.driver.isHeartbeatRunning).toBe(false)
  })
})

it('closes whole, also without ever having connected', async () => {
  await new PelkoClient().close()
  const { client, socket } = await loggedIn()
  const waiting = expect(query(client)).rejects.toMatchObject({ code: 301 })
  await settle()
  const closing = client.close()
  // The query has to fail on the close itself, before the socket reports its end.
  await waiting
  socket.drop()
  await closing
})

it('refuses to share a connection among pages', () => {
  expect(() => new PelkoClient({ useSharedContext: true })).toThrow(
    'Cannot use the shared context because the browser does not support SharedWorker',
  )
})
