/*
 * Drives `PelkoManager` through losses, refusals, probes and resets with transports that the test
 * scripts. `createTransport` records each connection in `transports`, and the faked `httpFetch`
 * numbers the logins it gives out, so the two counts tell whether the manager reconnected with the
 * old login or fetched a new one. `fates` sets how the coming `connect` calls end, in order. One
 * test uses the real transport over fake sockets instead, for the login timeout.
 */
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { fakeGateway } from '../pelko-client/testing'
import { answered, fakePage } from '../testing'
import type { ChatTransport, OnLost } from './ChatTransport'
import { PelkoManager } from './PelkoManager'

let sessions: number
let isHidden: boolean
/** what the next connections do, one word each; "" is all well */
let fates: string[]
let transports: { lose: OnLost; probe: () => Promise<void>; token: string; isOpen: boolean }[]
let page: ReturnType<typeof fakePage>
let manager: PelkoManager

const createTransport = (onLost: OnLost): ChatTransport => {
  // The test's handle on the connection; the transport returned below reads its state from here.
  const own: (typeof transports)[number] = {
    token: '',
    isOpen: false,
    probe: async () => {},
    // Closed before the manager is told, so that a look at `isConnected` from within the callback
    // sees the loss.
    lose(reason) {
      own.isOpen = false
      onLost(reason)
    },
  }
  transports.push(own)
  return {
    async connect({ token }) {
      own.token = token
      const fate = fates.shift()
      // The `requestId` makes `isRefusal` take this for the gateway's own no rather than a broken
      // network.
      if (fate === 'refused') throw { requestId: '1', code: 2011 }
      if (fate === 'hangs') await new Promise(() => {})
      own.isOpen = true
    },
    async disconnect() {
      own.isOpen = false
    },
    isConnected: () => own.isOpen,
    // Looked up at each call, so a test can swap `own.probe` after the connection is made.
    probeConnection: () => own.probe(),
    queryHistory: async () => [],
    sendMessage: () => Promise.reject(),
    subscribe: () => () => {},
  }
}

beforeEach(() => {
  // The clock starts at one second and the logins last until one hour, so none expires during a
  // test.
  vi.useFakeTimers({ now: 1000 })
  ;[sessions, isHidden, fates, transports] = [0, false, [], []]
  page = fakePage({
    isHidden: () => isHidden,
    httpFetch: async () => {
      const until = new Date(3_600_000).toISOString()
      const serverTime = new Date().toISOString()
      const session = {
        pelkoUserId: '5',
        token: `t${++sessions}`,
        gatewayUrl: 'wss://gateway.test',
        expiresAt: until,
        serverTime,
      }
      return answered(JSON.stringify({ data: session }))
    },
  })
  manager = new PelkoManager(createTransport)
})
afterEach(() => {
  page.restore()
  vi.useRealTimers()
})

it('gives all who ask one connection, and a new one with the same login when that is lost', async () => {
  // Both ask before the first connection is up and have to share that one attempt.
  const [one, two] = await Promise.all([manager.ensureConnected(), manager.ensureConnected()])
  expect([one === two, transports.length, manager.state.value]).toEqual([true, 1, 'connected'])
  transports[0]?.lose()
  expect(manager.state.value).toBe('disconnected')
  await manager.ensureConnected()
  transports[0]?.lose() // the old one has nothing more to say
  expect([transports.length, sessions, manager.state.value, manager.connection]).toEqual([2, 1, 'connected', 2])
})

it('drops a login that the gateway refuses, and connects with a new one', async () => {
  await manager.ensureConnected()
  fates = ['refused']
  transports[0]?.lose()
  await manager.ensureConnected()
  // The lost connection's login is tried once more, is refused, and only then gives way to `t2`.
  expect(transports.map(({ token }) => token)).toEqual(['t1', 't1', 't2'])

  // Now `t2` is refused and so is the fresh `t3`: after a second refusal in a row the manager
  // gives up and fetches no fourth login.
  fates = ['refused', 'refused']
  transports[2]?.lose()
  await expect(manager.ensureConnected()).rejects.toThrow('聊天服务器连接失败，请稍后重试')
  expect([manager.state.value, sessions, manager.userId]).toEqual(['failed', 3, ''])
})

it('keeps a connection that answers a probe and replaces one that does not', async () => {
  const first = await manager.ensureConnected()
  expect(await manager.ensureConnected({ probe: true })).toBe(first)
  const [transport] = transports
  if (transport) transport.probe = () => Promise.reject()
  expect(await manager.ensureConnected({ probe: true })).not.toBe(first)

  let isAlive = () => {}
  const [, second] = transports
  // Left open until the test answers it, so that a forced reconnect can start in the middle of the
  // probe.
  if (second) second.probe = () => new Promise((resolve) => (isAlive = resolve))
  const probing = manager.ensureConnected({ probe: true })
  void manager.ensureConnected({ forceReconnect: true })
  isAlive()
  await probing
  // The first, its replacement and the forced one: the probe that was overtaken adds no fourth.
  expect(transports).toHaveLength(3)
})

it('gives up a connection on which the login is not answered, and tries another', async () => {
  const { sockets, restore } = fakeGateway()
  onTestFinished(restore)
  manager = new PelkoManager()
  const connecting = manager.ensureConnected()
  // Moves no time, but lets pending promises run until the manager has opened its socket.
  await vi.advanceTimersByTimeAsync(0)
  sockets[0]?.open()
  await vi.advanceTimersByTimeAsync(10_000)
  // 10 seconds are the transport's login timeout; `readyState` 2 means the socket is closing,
  // while the manager is still trying.
  expect([sockets[0]?.readyState, manager.state.value]).toEqual([2, 'connecting'])
  sockets[0]?.drop()
  await vi.advanceTimersByTimeAsync(0)
  sockets[1]?.open()
  await vi.advanceTimersByTimeAsync(0)
  sockets[1]?.answer()
  await connecting
  // A single login for two sockets: silence is no refusal, so the same one is used again.
  expect([sockets.length, sessions, manager.state.value]).toEqual([2, 1, 'connected'])
})

it('leaves the chat to another phone of which a dying connection tells, unless the buyer is back at this one', async () => {
  await manager.ensureConnected()
  const probe = () => {
    const [transport] = transports.slice(-1)
    // The probe itself succeeds, but the news of the other phone arrives while it runs.
    if (transport) transport.probe = async () => transport.lose({ isPushedOut: true })
    return manager.ensureConnected({ probe: true })
  }
  const now = () => [manager.isPushedOut.value, manager.state.value, transports.length]
  await expect(probe()).rejects.toThrow('聊天已在其他设备上打开')
  expect(now()).toEqual([true, 'disconnected', 1])
  // After `takeBack` the same news leads to a new connection, which raises the count by one each
  // round.
  for (const made of [2, 3]) {
    manager.takeBack()
    await probe()
    expect(now()).toEqual([false, 'connected', made])
  }
  // Outside a probe the news counts again, although the buyer had taken the chat back before.
  transports[2]?.lose({ isPushedOut: true })
  expect(now()).toEqual([true, 'disconnected', 3])
})

it('leaves a hidden page alone, but for its first connection', async () => {
  isHidden = true
  await manager.ensureConnected()
  // The refused probe leaves the connection alone: it is still up, and no second one was made.
  await expect(manager.ensureConnected({ probe: true })).rejects.toThrow('页面已隐藏')
  expect([manager.state.value, transports.length]).toEqual(['connected', 1])
})

it('lets no attempt outlive a reset', async () => {
  await manager.ensureConnected()
  // With `true` the login survives: the next attempt runs on it, and `sessions` stays at 1. The
  // plain reset further down drops it, so the last connection needs a second login.
  await manager.reset(true)
  fates = ['hangs']
  const attempt = manager.ensureConnected()
  // Lets the attempt get as far as the `connect` that does not return, so the reset meets it
  // there.
  await vi.advanceTimersByTimeAsync(0)
  await manager.reset()
  expect([manager.state.value, manager.userId, sessions]).toEqual(['idle', '', 1])
  await manager.ensureConnected()
  expect([manager.state.value, sessions]).toEqual(['connected', 2])
  void attempt
})
