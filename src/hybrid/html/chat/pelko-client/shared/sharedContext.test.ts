/*
 * Tests several clients that share one connection, with the worker's program running in the test's
 * own process. `beforeEach` joins each page to it by a pair of fake ports, and the worker's
 * sockets are gateway ends that the test opens, answers and drops by hand. Messages arrive in
 * microtasks, so a test calls `settle` before it looks at the effect of a step. Fake timers stay
 * on throughout.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { replaceHost } from '@/host/testing'
import { PelkoClient } from '../PelkoClient'
import { GatewaySocket } from '../testing'
import { runSharedContext, type PageRequest, type SharedWorkerScope } from './runSharedContext'

let sockets: GatewaySocket[]
let undo = () => {}
/** what the first page still has to hear, while it sleeps */
let unheard: (() => void)[] | undefined

/** The worker in this process, with ports that copy what passes through them. */
beforeEach(() => {
  sockets = []
  unheard = undefined
  let first: unknown
  class WorkerSocket extends GatewaySocket {
    binaryType = ''
    constructor(url: string) {
      super(url)
      sockets.push(this)
    }
  }
  const scope = { onconnect: null, WebSocket: WorkerSocket } as unknown as SharedWorkerScope
  runSharedContext(scope)
  undo = replaceHost({
    kit: {
      canShareWorker: () => true,
      sharedWorker() {
        const pass = (to: { onmessage: ((event: { data: never }) => void) | null }, message: unknown) => {
          // Copied when it is sent, as a real port does, so later changes by the sender don't show
          // on the other side.
          const copy = structuredClone(message) as never
          const arrive = () => to.onmessage?.({ data: copy })
          // While `unheard` is a list, messages to the first page wait there in order; what that
          // page sends still gets through.
          if (to === first && unheard) unheard.push(arrive)
          else queueMicrotask(arrive)
        }
        const page = { onmessage: null, postMessage: (message: PageRequest) => pass(worker, message) }
        const worker = { onmessage: null, postMessage: (message: unknown) => pass(page, message) }
        // The page that a test opens first is the one that can be put to sleep.
        first ??= page
        scope.onconnect?.({ ports: [worker] })
        return page as unknown as MessagePort
      },
    },
  })
  vi.useFakeTimers()
})
afterEach(() => {
  undo()
  vi.useRealTimers()
})

/**
 * Advancing by 0 ms lets pending microtasks and due timers run without moving the clock.
 */
const settle = () => vi.advanceTimersByTimeAsync(0)
const openPage = () => new PelkoClient({ wsUrl: 'ws://im.test', useSharedContext: true })
/** The worker's sockets hand out buffers, as a browser's do. */
const arrive = (socket: GatewaySocket) => {
  const { onmessage } = socket
  socket.onmessage = ((bytes: Uint8Array) =>
    onmessage({ data: bytes.slice().buffer } as never)) as GatewaySocket['onmessage']
}

async function logIn(page: PelkoClient, password = 'secret'): Promise<GatewaySocket> {
  const login = page.userService.login({ userId: '42', password })
  await settle()
  const socket = sockets[sockets.length - 1] as GatewaySocket
  // A second page finds the socket already open, and wrapping its handler or opening it again
  // would disturb the first page.
  if (socket.readyState === 0) {
    arrive(socket)
    socket.open()
  }
  await settle()
  // A page that joins an open session sends no request, so there may be nothing to answer.
  if (socket.sent.length) socket.answer()
  await login
  return socket
}

it('gives the second page the session of the first, on one connection', async () => {
  const [first, second] = [openPage(), openPage()]
  const socket = await logIn(first)
  await logIn(second)
  // The 0 shows that the second login sent nothing to the gateway: the first one's request was
  // taken out when it was answered.
  expect([sockets.length, second.userService.isLoggedIn, socket.sent.length]).toEqual([1, true, 0])

  const heard = vi.fn()
  second.messageService.addMessageListener(heard)
  socket.push({ requesterId: '7', relayedRequest: { createMessageRequest: { messageId: '1', text: '在吗' } } })
  await settle()
  expect(heard).toHaveBeenCalledOnce()

  await first.close()
  // 1 is open: the connection stays as long as one page is left.
  expect([socket.readyState, second.driver.isConnected]).toEqual([1, true])
  await second.close()
  // 2 is closing, since the fake socket reaches 3 only by `drop`.
  expect(socket.readyState).toBe(2)
})

it('lets nobody in who does not know the password', async () => {
  const [owner, stranger] = [openPage(), openPage()]
  const socket = await logIn(owner)
  const heard = vi.fn()
  stranger.driver.addNotificationListener(heard)
  await expect(stranger.userService.login({ userId: '42', password: 'guess' })).rejects.toMatchObject({
    reason: 'The session was opened with another password',
  })
  socket.push({ requesterId: '7', relayedRequest: { createMessageRequest: { text: 'secret' } } })
  await settle()
  expect([stranger.userService.userInfo, heard.mock.calls]).toEqual([{}, []])
})

it('keeps the password of a session when a tab wakes up that knows only the one before', async () => {
  const [sleeping, owner, stranger] = [openPage(), openPage(), openPage()]
  const earlier = await logIn(sleeping)
  await logIn(owner)
  // The test keeps its own reference, because `unheard` is cleared before the messages are
  // delivered.
  const heard = (unheard = [] as (() => void)[])
  earlier.drop()
  await settle()
  await logIn(owner)
  unheard = undefined
  // Delivered one at a time, so that whatever the waking page sends in response to one reaches the
  // worker before the next arrives.
  for (const hear of heard) {
    hear()
    await settle()
  }
  expect(sockets).toHaveLength(2)
  await expect(stranger.userService.login({ userId: '42', password: 'guess' })).rejects.toMatchObject({
    reason: 'The session was opened with another password',
  })
})

it('takes the login back from a page that leaves while it logs in', async () => {
  const [leaving, staying] = [openPage(), openPage()]
  const login = leaving.userService.login({ userId: '42' })
  // The login is left behind unfinished, and a failure that nobody handles would fail the test
  // run.
  login.catch(() => {})
  await settle()
  arrive(sockets[0] as GatewaySocket)
  sockets[0]?.open()
  await settle()
  const refused = staying.userService.login({ userId: '42' })
  await expect(refused).rejects.toThrow('Another session is logging in')
  // Throws away the leaving page's request, or `answer` in `logIn` would answer it in place of the
  // staying page's.
  sockets[0]?.sent.splice(0)

  await leaving.close()
  await logIn(staying)
  // The login was free again at once, without waiting for it to expire, and the connection was
  // kept.
  expect([staying.userService.isLoggedIn, sockets.length]).toEqual([true, 1])
})
