/*
 * Gives a page the interface of an ordinary WebSocket client although the socket lives in the
 * shared worker. The constructor subscribes to the worker's notifications first and then asks it
 * to connect, and both the notifications and the answer lead into `open` or `end`. Once `end` has
 * run, the object stays closed, and a new connection needs a new client.
 */
import { now } from '@/host/clock'
import type { SharedContext, SharedNotification } from '../driver/SharedContext'
import { WebSocketClient, WebSocketMetrics, type SocketListener } from '../driver/WebSocketClient'

/** The connection that the shared context holds, as one page sees it. */
export class WorkerWebSocketClient extends WebSocketClient {
  isConnecting = false
  isConnected = false
  metrics = new WebSocketMetrics()
  private connectingSince?: number
  /**
   * Removes the notification listeners; an empty list also marks this client as ended, which
   * `open` and `end` check.
   */
  private readonly forget: (() => void)[]

  constructor(
    url: string,
    listener: SocketListener,
    private readonly shared: SharedContext,
  ) {
    super(url, listener)
    const on = (type: string, react: (data: never) => void) =>
      shared.addNotificationListener(type, ({ data }: SharedNotification) => react(data as never))
    this.forget = [
      on('websocketConnecting', () => {
        this.connectingSince = now()
        this.isConnecting = true
        this.isConnected = false
      }),
      on('websocketConnected', () => this.open()),
      on('websocketClosed', (event: { code: number; reason: string }) => this.end(event)),
      on('websocketMessageReceived', (frame: ArrayBuffer) => {
        this.metrics.dataReceived += frame.byteLength
        this.notifyOnMessage(new Uint8Array(frame))
      }),
    ]
    shared.request({ type: 'connect', data: url }).then(
      (isOpen) => isOpen === true && this.open(),
      (failure: unknown) => this.end({ code: 1006, reason: failure instanceof Error ? failure.message : '' }),
    )
  }

  private open(): void {
    // The answer and the notification may both report the same opening, and the listener must hear
    // of it once.
    if (this.isConnected || !this.forget.length) return
    if (this.connectingSince !== undefined) this.metrics.connectTime = now() - this.connectingSince
    this.isConnecting = false
    this.isConnected = true
    this.notifyOnOpened()
  }

  /** Once: a client that a newer one has replaced relays nothing more. */
  private end(event: { code: number; reason: string }): void {
    if (!this.forget.length) return
    this.forget.splice(0).forEach((remove) => remove())
    this.isConnecting = false
    this.isConnected = false
    this.metrics = new WebSocketMetrics()
    this.notifyOnClosed(event)
  }

  async send(frame: Uint8Array): Promise<void> {
    await this.shared.request({ type: 'sendData', data: frame })
    // Counted after the worker has accepted the frame, so a refused one adds nothing.
    this.metrics.dataSent += frame.byteLength
  }

  /** For this page only; the last one to leave closes the connection. */
  close(): void {
    // The page is through with the connection even if the worker refuses the request, so both
    // outcomes end it normally.
    const end = () => this.end({ code: 1000, reason: '' })
    this.shared.request({ type: 'disconnect' }).then(end, end)
  }
}
