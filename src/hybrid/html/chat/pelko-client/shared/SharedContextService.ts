import { sharedWorker } from '@/host/frame/kit'
import type { SharedContext, SharedNotification, SharedRequest } from '../driver/SharedContext'
import type { SocketListener, WebSocketClient } from '../driver/WebSocketClient'
import { Listeners } from '../util/Listeners'
import ContextWorker from './worker?sharedworker'
import { WorkerWebSocketClient } from './WorkerWebSocketClient'

interface Reply {
  requestId: number
  data?: unknown
  error?: unknown
}
/** Of which connection the worker speaks */
interface OfSocket {
  socket?: number
}

const NAME = 'pelko-client:shared-context'

/** A page's end of the connection that several pages share. */
export class SharedContextService implements SharedContext {
  private readonly port = sharedWorker(ContextWorker, NAME)
  private lastId = 0
  private readonly pending = new Map<number, { resolve: (data: unknown) => void; reject: (error: unknown) => void }>()
  private readonly listeners = new Map<string, Listeners<[SharedNotification]>>()
  /** answers the page's id; none after `close`, until the page asks for something again */
  private registering?: Promise<unknown>
  /** the connection that this page has last heard of */
  private socket?: number

  constructor() {
    this.port.onmessage = ({ data }: MessageEvent<(Reply | SharedNotification) & OfSocket>) => this.take(data)
    this.register().catch(() => {}) // whoever asks for something hears of it
  }

  async request({ type, data }: SharedRequest): Promise<unknown> {
    const { socket } = this // what the page says is about this one, even if it hears of another meanwhile
    await this.register()
    return this.post({ type, data, socket })
  }

  addNotificationListener(type: string, listener: (notification: SharedNotification) => void): () => void {
    const listeners = this.listeners.get(type) ?? new Listeners<[SharedNotification]>()
    this.listeners.set(type, listeners)
    listeners.add(listener)
    return () => listeners.remove(listener)
  }

  openSocket(url: string, listener: SocketListener): WebSocketClient {
    return new WorkerWebSocketClient(url, listener, this)
  }

  /** Gives back what the page holds: its share of the connection, and a login that it has begun. */
  async close(): Promise<void> {
    if (!this.registering) return
    this.registering = undefined
    await this.post({ type: 'unregister' })
  }

  private register(): Promise<unknown> {
    this.registering ??= this.post({ type: 'register' })
    return this.registering
  }

  private post(request: SharedRequest & OfSocket): Promise<unknown> {
    const id = ++this.lastId
    return new Promise((resolve, reject) => {
      this.pending.set(id, { resolve, reject })
      this.port.postMessage({ id, ...request })
    })
  }

  private take(message: (Reply | SharedNotification) & OfSocket): void {
    this.socket = message.socket
    if (!('requestId' in message)) return this.listeners.get(message.type)?.call([message])
    const request = this.pending.get(message.requestId)
    this.pending.delete(message.requestId)
    if (message.error !== undefined) request?.reject(message.error)
    else request?.resolve(message.data)
  }
}
