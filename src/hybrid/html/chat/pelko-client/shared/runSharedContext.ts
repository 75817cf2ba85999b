/**
 * Keeps, inside a shared worker, one context per user and device type, holding its pages, its
 * connection and the state of its session. A page's request passes through `answer` to a handler,
 * and the result or failure goes back under the request's id. A page has to send `rebindContextId`
 * before `connect`, `requestLogin` or `sendData`. Socket events travel the other way, to the pages
 * that take part. Messages carry the number of the context's connection, by which updates about an
 * earlier one are recognised and dropped.
 */
interface WorkerPort {
  postMessage(message: unknown): void
  onmessage: ((event: { data: PageRequest }) => void) | null
}
interface WorkerSocket {
  readonly readyState: number
  binaryType: string
  send(frame: unknown): void
  close(): void
  onopen: (() => void) | null
  onclose: ((event: { code: number; reason: string }) => void) | null
  onmessage: ((event: { data: unknown }) => void) | null
}
export interface SharedWorkerScope {
  onconnect: ((event: { ports: readonly WorkerPort[] }) => void) | null
  WebSocket: new (url: string) => WorkerSocket
}
export interface PageRequest {
  id: number
  type: string
  data?: unknown
  /** the connection of which the page last heard: a tab that wakes up reports the end of an earlier one */
  socket?: number
}

/**
 * `context` is unset until the page binds itself to a user and device type, and again after it
 * leaves.
 */
interface Page {
  port: WorkerPort
  id?: number
  context?: Context
  /** with which it wants to log in */
  password?: unknown
}
interface Context {
  id: string
  pages: Set<Page>
  socket?: WorkerSocket
  /**
   * Counted across all contexts, so a number is not used again for a later connection.
   */
  socketId?: number
  loggedInUserInfo?: unknown
  isSessionOpen?: boolean
  sessionId?: unknown
  serverId?: unknown
  lastRequestDate: number
  /** of the page that opened the session */
  password?: unknown
  /**
   * The page that may log in at present, and since when; others are turned away meanwhile.
   */
  login?: { page: Page; since: number }
}

/**
 * The program of the shared worker: pages of one user and device type share a connection, and what belongs to it.
 */
export function runSharedContext(scope: SharedWorkerScope): void {
  const contexts = new Map<string, Context>()
  let lastPageId = 0
  let lastSocketId = 0
  /** A page that was ended without a word can't give the login back. */
  const longestLogin = 90_000

  const tell = (page: Page, type: string, data?: unknown) =>
    page.port.postMessage({ type, data, socket: page.context?.socketId })

  /** While a session is open, nobody takes part who doesn't know the password that opened it. */
  const takesPart = (page: Page, context: Context) => !context.isSessionOpen || page.password === context.password
  const tellAll = (context: Context, type: string, data?: unknown) =>
    context.pages.forEach((page) => takesPart(page, context) && tell(page, type, data))

  // Objects that come through a port are fresh copies, so identity alone would call each of them
  // new; their JSON text settles it.
  const isNew = (value: unknown, stored: unknown) =>
    value !== stored && JSON.stringify(value) !== JSON.stringify(stored)

  function require(name: string, value: unknown): void {
    // Catches null, undefined, an empty text and an empty list; 0 and false pass.
    if (value == null || (value as { length?: number }).length === 0) {
      throw new Error(`The param ${name} should not be falsy`)
    }
  }

  function leave(page: Page): void {
    const { context } = page
    page.context = undefined
    if (!context) return
    context.pages.delete(page)
    // Otherwise the remaining pages would have to wait until the login expires.
    if (context.login?.page === page) context.login = undefined
    if (context.pages.size) return
    // The context is forgotten before its socket has finished closing, so a page that binds the
    // same id meanwhile starts with a new context and its own connection.
    contexts.delete(context.id)
    context.socket?.close()
  }

  function join(page: Page, id: string): void {
    const context = contexts.get(id) ?? { id, pages: new Set<Page>(), lastRequestDate: 0 }
    contexts.set(id, context)
    context.pages.add(page)
    page.context = context
    // The page is a member from here on, but it gets none of the state below if its password
    // differs; its next request to the context is what fails.
    if (!takesPart(page, context)) return
    const { loggedInUserInfo, isSessionOpen, sessionId, serverId, lastRequestDate } = context
    if (loggedInUserInfo !== undefined) tell(page, 'updateLoggedInUserInfo', loggedInUserInfo)
    if (isSessionOpen !== undefined) tell(page, 'updateIsSessionOpen', isSessionOpen)
    if (sessionId !== undefined) tell(page, 'updateSessionId', sessionId)
    if (serverId !== undefined) tell(page, 'updateServerId', serverId)
    if (lastRequestDate) tell(page, 'updateLastRequestDate', lastRequestDate)
  }

  function open(context: Context, url: string): void {
    const socket = new scope.WebSocket(url)
    socket.binaryType = 'arraybuffer'
    context.socket = socket
    context.socketId = ++lastSocketId
    // `connect` may replace a socket that is still closing, and late events of the old one must
    // not touch the state of the new one.
    const isCurrent = () => context.socket === socket
    socket.onopen = () => isCurrent() && tellAll(context, 'websocketConnected')
    socket.onmessage = ({ data }) => isCurrent() && tellAll(context, 'websocketMessageReceived', data)
    socket.onclose = ({ code, reason }) => {
      if (!isCurrent()) return
      // This must come before the reset below: the open session's password decides who is told,
      // and the message has to carry the number of the connection that ended.
      tellAll(context, 'websocketClosed', { code, reason })
      // the session has ended with its connection: a page that comes later finds none
      Object.assign(context, { socket: undefined, socketId: undefined, isSessionOpen: undefined, password: undefined })
      Object.assign(context, { loggedInUserInfo: undefined, sessionId: undefined, serverId: undefined })
    }
  }

  const handlers: Record<string, (page: Page, data: never) => unknown> = {
    register(page) {
      page.id = ++lastPageId
      return page.id
    },
    unregister: leave,
    rebindContextId(page, data: { userId?: unknown; deviceType?: unknown; password?: unknown }) {
      require('userId', data.userId)
      require('deviceType', data.deviceType)
      const id = `${data.userId}:${data.deviceType}`
      // Binding again with the same user, device type and password changes nothing. With another
      // password the page leaves first, which closes the connection if it was the only page.
      if (page.context?.id === id && page.password === data.password) return
      leave(page)
      // `join` compares this password with the session's, so it has to be set before.
      page.password = data.password
      join(page, id)
    },
  }

  // These need a bound page, and `answer` checks that before it calls them.
  const contextHandlers: Record<string, (page: Page, context: Context, data: never) => unknown> = {
    updateLoggedInUserInfo(_, context, info: unknown) {
      if (!isNew(info, context.loggedInUserInfo)) return
      context.loggedInUserInfo = info
      tellAll(context, 'updateLoggedInUserInfo', info)
    },
    requestLogin(page, context) {
      // A login begun at 10,000 blocks a request at 50,000, as 40,000 is below the limit; at
      // 100,000 the age is 90,000 and the login passes to the page that asks.
      const age = context.login ? Date.now() - context.login.since : Infinity
      if (age >= 0 && age < longestLogin) return false // below 0 after the clock was set back
      context.login = { page, since: Date.now() }
      return true
    },
    finishLoginRequest(page, context) {
      // A page whose login has expired must not release the one that another page has begun since.
      if (context.login?.page === page) context.login = undefined
    },
    updateIsSessionOpen(page, context, isOpen: boolean) {
      if (isOpen === context.isSessionOpen) return
      context.isSessionOpen = isOpen
      // From now on `takesPart` measures the other pages against this password.
      context.password = isOpen ? page.password : undefined
      tell(page, 'updateIsSessionOpen', isOpen)
    },
    updateSessionId(page, context, id: unknown) {
      if (isNew(id, context.sessionId)) tell(page, 'updateSessionId', (context.sessionId = id))
    },
    updateServerId(page, context, id: unknown) {
      if (isNew(id, context.serverId)) tell(page, 'updateServerId', (context.serverId = id))
    },
    updateLastRequestDate(page, context, date: number) {
      if (date === context.lastRequestDate) return
      // The date doesn't go back: if 8 is stored and a page reports 5, it stays 8 and the page is
      // told 8.
      context.lastRequestDate = Math.max(date, context.lastRequestDate)
      tell(page, 'updateLastRequestDate', context.lastRequestDate)
    },
    connect(page, context, url: string) {
      require('url', url)
      // No socket counts as closed (3). A closing one (2) is of no more use, so both lead to a new
      // connection.
      const state = context.socket?.readyState ?? 3
      if (state === 1) return true
      // The page learns of the opening through `websocketConnected`, like the others.
      if (state === 0) return undefined
      tell(page, 'websocketConnecting')
      open(context, url)
      return undefined
    },
    sendData(_, context, frame: unknown) {
      if (frame == null) throw new Error('The param data should not be falsy')
      if (context.socket?.readyState !== 1) {
        throw new Error('Failed to send data because the WebSocket connection is closed')
      }
      context.socket.send(frame)
    },
    /** The page is through with the connection; the others keep it. */
    disconnect: leave,
  }

  function answer(page: Page, request: PageRequest): unknown {
    const { type } = request
    const handler = handlers[type]
    if (handler) return handler(page, (request.data ?? {}) as never)
    const inContext = contextHandlers[type]
    if (!inContext) throw new Error(`Unknown request: ${JSON.stringify(request)}`)
    const { context } = page
    if (!context) throw new Error(`The request type ${type} can only be requested after the context ID is bound`)
    // A page with the wrong password may still leave.
    if (!takesPart(page, context) && type !== 'disconnect') {
      throw new Error('The session was opened with another password')
    }
    // A page that slept through the end of connection 1 still sends 1 when the context is at 2;
    // its news would overwrite the newer session, so it is answered but not applied.
    if (type.startsWith('update') && request.socket !== context.socketId) return undefined
    return inContext(page, context, request.data as never)
  }

  scope.onconnect = ({ ports: [port] }) => {
    if (!port) return
    const page: Page = { port }
    port.onmessage = ({ data: request }) => {
      const reply = (result: { data?: unknown; error?: unknown }) =>
        port.postMessage({ requestId: request.id, socket: page.context?.socketId, ...result })
      try {
        // `answer` runs before `reply` reads the connection's number, so the reply to `connect`
        // already names the new connection.
        reply({ data: answer(page, request) })
      } catch (error) {
        reply({ error })
      }
    }
  }
}
