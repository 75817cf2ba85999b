import { now } from '@/host/clock'
import { openSocket, type HostSocket } from '@/host/frame/kit'

export interface SocketListener {
  onOpened(): void
  onClosed(event: { code: number; reason: string }): void
  onMessage(frame: Uint8Array): void
}

export class WebSocketMetrics {
  /** Milliseconds from the socket's creation to its opening; none before. */
  connectTime?: number
  dataReceived = 0
  dataSent = 0
}

/** One connection to the gateway, from its opening to its close. */
export abstract class WebSocketClient {
  abstract readonly isConnecting: boolean
  abstract readonly isConnected: boolean
  abstract readonly metrics: WebSocketMetrics

  constructor(
    readonly url: string,
    private readonly listener: SocketListener,
  ) {}

  abstract send(frame: Uint8Array): Promise<void>
  abstract close(): void

  protected notifyOnOpened(): void {
    this.listener.onOpened()
  }
  protected notifyOnClosed(event: { code: number; reason: string }): void {
    this.listener.onClosed(event)
  }
  protected notifyOnMessage(frame: Uint8Array): void {
    this.listener.onMessage(frame)
  }
}

export class PlainWebSocketClient extends WebSocketClient {
  metrics = new WebSocketMetrics()
  private readonly socket: HostSocket

  constructor(url: string, listener: SocketListener) {
    super(url, listener)
    const created = now()
    this.socket = openSocket(url)
    this.socket.onopen = () => {
      this.metrics.connectTime = now() - created
      this.notifyOnOpened()
    }
    this.socket.onclose = (event) => {
      this.metrics = new WebSocketMetrics()
      this.notifyOnClosed(event)
    }
    this.socket.onmessage = (frame) => {
      this.notifyOnMessage(frame)
      this.metrics.dataReceived += frame.byteLength
    }
  }

  get isConnecting(): boolean {
    return this.socket.readyState === 0
  }

  get isConnected(): boolean {
    return this.socket.readyState === 1
  }

  async send(frame: Uint8Array): Promise<void> {
    this.socket.send(frame)
    this.metrics.dataSent += frame.byteLength
  }

  close(): void {
    this.socket.close()
  }
}
