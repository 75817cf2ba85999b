import { after, now, random, timeSince } from '@/host/clock'
import { log } from '@/host/log'
import { PelkoRequest, type PelkoNotification } from '../codec/envelopes'
import { ResponseError } from '../ResponseError'
import { ResponseStatusCode } from '../ResponseStatusCode'
import { Listeners } from '../util/Listeners'
import { transform, type Plain } from '../util/NotificationUtil'
import { BaseService } from './BaseService'
import type { StateStore } from './StateStore'

const DEFAULT_REQUEST_TIMEOUT = 60_000

/** A notification as its listeners get it: a copy with dates, without the fields that have no value. */
export type NotificationCopy = Plain<PelkoNotification>

/** Without the fields that have no value. Anybody can send a megabyte, so bytes are copied as such. */
function copyOf<T>(value: T): T
function copyOf(value: unknown): unknown {
  if (value instanceof Uint8Array) return value.slice()
  if (Array.isArray(value)) return value.map(copyOf)
  if (typeof value !== 'object' || value === null) return value
  const filled = Object.entries(value).filter(([, member]) => member !== undefined)
  return Object.fromEntries(filled.map(([name, member]) => [name, copyOf(member)]))
}

interface PendingRequest {
  cancelTimeout: () => void
  resolve: (notification: PelkoNotification) => void
  reject: (failure: ResponseError) => void
}

/** Sends requests and finds the answer to each by its request id. */
export class DriverMessageService extends BaseService {
  private readonly requestTimeout: number
  private readonly pending = new Map<number, PendingRequest>()
  private readonly notifications = new Listeners<[notification: NotificationCopy]>()
  readonly addNotificationListener = this.notifications.add
  readonly removeNotificationListener = this.notifications.remove

  constructor(
    stateStore: StateStore,
    requestTimeout?: number,
    private readonly minRequestInterval = 0,
  ) {
    super(stateStore)
    this.requestTimeout = requestTimeout && requestTimeout > 0 ? requestTimeout : DEFAULT_REQUEST_TIMEOUT
  }

  async sendRequest(request: PelkoRequest): Promise<PelkoNotification> {
    const { websocket, isConnected, isSessionOpen, lastRequestDate } = this.stateStore
    if (request.createSessionRequest && isSessionOpen) {
      throw ResponseError.from({ code: ResponseStatusCode.CLIENT_SESSION_ALREADY_ESTABLISHED })
    }
    if (!websocket || (!request.createSessionRequest && !(isConnected && isSessionOpen))) {
      throw ResponseError.from({ code: ResponseStatusCode.CLIENT_SESSION_HAS_BEEN_CLOSED })
    }
    const time = now()
    if (this.minRequestInterval > 0 && timeSince(lastRequestDate) <= this.minRequestInterval) {
      throw ResponseError.from({ code: ResponseStatusCode.CLIENT_REQUESTS_TOO_FREQUENT })
    }

    const requestId = this.drawRequestId()
    await websocket.send(PelkoRequest.toBytes({ ...request, requestId }))
    if (websocket !== this.stateStore.websocket) {
      // the connection ended in the meantime, and with it all that waited
      throw ResponseError.from({ code: ResponseStatusCode.CLIENT_SESSION_HAS_BEEN_CLOSED })
    }
    this.stateStore.lastRequestDate = time
    return new Promise((resolve, reject) => {
      const cancelTimeout = after(this.requestTimeout, () => {
        this.pending.delete(requestId)
        reject(ResponseError.from({ code: ResponseStatusCode.REQUEST_TIMEOUT }))
      })
      this.pending.set(requestId, { cancelTimeout, resolve, reject })
    })
  }

  private drawRequestId(): number {
    const id = 1 + Math.floor(random() * Number.MAX_SAFE_INTEGER)
    return this.pending.has(id) ? this.drawRequestId() : id
  }

  didReceiveNotification(notification: PelkoNotification): void {
    // a relayed request carries the id that its sender gave it
    if (!notification.relayedRequest) this.settle(notification)
    this.notifications.call([transform(copyOf(notification))], (failure) =>
      log('error', 'A notification listener failed', failure),
    )
  }

  private settle(notification: PelkoNotification): void {
    const requestId = Number(notification.requestId)
    const request = this.pending.get(requestId)
    if (!request) return
    this.pending.delete(requestId)
    request.cancelTimeout()
    if (!notification.code) {
      const { INVALID_NOTIFICATION } = ResponseStatusCode
      request.reject(ResponseError.from({ code: INVALID_NOTIFICATION, reason: 'The code is missing' }))
    } else if (ResponseStatusCode.isSuccessCode(notification.code)) request.resolve(notification)
    else request.reject(ResponseError.fromNotification(notification))
  }

  /** Fails everything that waits for an answer. */
  onDisconnected(cause?: unknown): void {
    const requests = [...this.pending.values()]
    this.pending.clear()
    for (const { cancelTimeout, reject } of requests) {
      cancelTimeout()
      reject(ResponseError.from({ code: ResponseStatusCode.CLIENT_SESSION_HAS_BEEN_CLOSED, cause }))
    }
  }

  async close(): Promise<void> {
    this.onDisconnected()
  }
}
