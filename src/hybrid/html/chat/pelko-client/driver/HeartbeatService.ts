import { every, now, timeSince } from '@/host/clock'
import type { PelkoNotification } from '../codec/envelopes'
import { ResponseError } from '../ResponseError'
import { ResponseStatusCode } from '../ResponseStatusCode'
import { BaseService } from './BaseService'
import type { StateStore } from './StateStore'

const DEFAULT_HEARTBEAT_INTERVAL = 120_000
const HEARTBEAT_REQUEST = new Uint8Array()
/** Stands in the notification with which the gateway refuses a heartbeat. */
const HEARTBEAT_FAILURE_REQUEST_ID = -100

export class Timer {
  private cancel?: () => void

  constructor(
    private readonly callback: () => void,
    private readonly period: number,
  ) {}

  get isRunning(): boolean {
    return !!this.cancel
  }

  start(): this {
    this.cancel ??= every(this.period, this.callback)
    return this
  }

  stop(): this {
    this.cancel?.()
    this.cancel = undefined
    return this
  }
}

/** Keeps an idle connection alive, and lets callers test it: the gateway answers an empty frame with an empty frame. */
export class HeartbeatService extends BaseService {
  private readonly interval: number
  private lastHeartbeatDate = 0
  private waiters: { resolve: () => void; reject: (failure: ResponseError) => void }[] = []
  private timer?: Timer

  constructor(stateStore: StateStore, interval?: number) {
    super(stateStore)
    this.interval = interval || DEFAULT_HEARTBEAT_INTERVAL
  }

  get isRunning(): boolean {
    return this.timer?.isRunning ?? false
  }

  start(): void {
    if (!this.isRunning) this.timer = new Timer(() => this.tick(), Math.max(1, this.interval / 10)).start()
  }

  stop(): void {
    this.timer?.stop()
  }

  /** Sends a heartbeat when neither a request nor a heartbeat has gone out for longer than the interval. */
  private tick(): void {
    const lastSent = [this.stateStore.lastRequestDate, this.lastHeartbeatDate]
    if (lastSent.some((date) => timeSince(date) <= this.interval)) return
    this.lastHeartbeatDate = now()
    this.send().catch(() => {}) // a lost connection reports itself
  }

  /** Completes with the gateway's next empty frame, however long that takes. */
  async send(): Promise<void> {
    const { websocket, isConnected, isSessionOpen } = this.stateStore
    if (!websocket || !isConnected || !isSessionOpen) {
      throw ResponseError.from({ code: ResponseStatusCode.CLIENT_SESSION_HAS_BEEN_CLOSED })
    }
    websocket.send(HEARTBEAT_REQUEST).catch(() => {})
    return new Promise((resolve, reject) => this.waiters.push({ resolve, reject }))
  }

  resolveHeartbeatPromises(): void {
    this.takeWaiters().forEach(({ resolve }) => resolve())
  }

  /** Whether the notification refuses the heartbeat. */
  rejectHeartbeatPromisesIfFail(notification: PelkoNotification): boolean {
    if (Number(notification.requestId) !== HEARTBEAT_FAILURE_REQUEST_ID) return false
    const failure = ResponseError.fromNotification(notification)
    this.takeWaiters().forEach(({ reject }) => reject(failure))
    return true
  }

  onDisconnected(cause?: unknown): void {
    this.stop()
    const failure = ResponseError.from({ code: ResponseStatusCode.CLIENT_SESSION_HAS_BEEN_CLOSED, cause })
    this.takeWaiters().forEach(({ reject }) => reject(failure))
  }

  async close(): Promise<void> {
    this.onDisconnected()
  }

  private takeWaiters() {
    const waiters = this.waiters
    this.waiters = []
    return waiters
  }
}
