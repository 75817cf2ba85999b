/*
 * Keeps one current socket in the state store and tells listeners when it opens, closes or
 * receives a frame. connect puts a new socket in the store, and its callbacks reach the listeners
 * only while it is still there. A replaced socket can thus finish late without disturbing its
 * successor. disconnect waits in a list that is emptied when the current socket is lost or
 * replaced.
 */
import { after } from '@/host/clock'
import { ResponseError } from '../ResponseError'
import { ResponseStatusCode } from '../ResponseStatusCode'
import { Listeners } from '../util/Listeners'
import { BaseService } from './BaseService'
import type { StateStore } from './StateStore'
import { PlainWebSocketClient, type SocketListener, type WebSocketClient } from './WebSocketClient'

const DEFAULT_URL = 'ws://127.0.0.1:10510'
const DEFAULT_CONNECT_TIMEOUT = 30_000
/** The close code of a socket that has told none. */
const NO_CLOSE_CODE = 1005

export interface ConnectOptions {
  wsUrl?: string
  /** In milliseconds; without a time-out when it isn't above 0. */
  connectTimeout?: number
}

export interface ConnectionCloseInfo {
  /** Whether the client has another, open connection. */
  wasConnected: boolean
  wsUrl: string
  code: number
  reason: string
}

/** Opens and closes the client's one connection. */
export class ConnectionService extends BaseService {
  private readonly initialUrl: string
  private readonly initialTimeout: number
  /** Sockets whose `connect` neither completed nor failed yet. */
  private readonly unsettled = new Set<WebSocketClient>()
  private disconnectWaiters: (() => void)[] = []

  private readonly connected = new Listeners()
  private readonly disconnected = new Listeners<[ConnectionCloseInfo]>()
  private readonly messages = new Listeners<[frame: Uint8Array]>()
  /**
   * The functions are taken off their object, so add and remove in Listeners have to work without
   * `this`.
   */
  readonly addOnConnectedListener = this.connected.add
  readonly removeOnConnectedListener = this.connected.remove
  readonly addOnDisconnectedListener = this.disconnected.add
  readonly removeOnDisconnectedListener = this.disconnected.remove
  readonly addMessageListener = this.messages.add
  readonly removeMessageListener = this.messages.remove

  constructor(stateStore: StateStore, wsUrl?: string, connectTimeout?: number) {
    super(stateStore)
    this.initialUrl = wsUrl || DEFAULT_URL
    // A time-out of 0 or below gives the default of 30 seconds here, whereas connect takes 0 as no
    // time-out.
    this.initialTimeout = connectTimeout && connectTimeout > 0 ? connectTimeout : DEFAULT_CONNECT_TIMEOUT
  }

  connect({ wsUrl = this.initialUrl, connectTimeout = this.initialTimeout }: ConnectOptions = {}): Promise<void> {
    const current = this.stateStore.websocket
    if (current?.isConnected) {
      return current.url === wsUrl
        ? Promise.resolve()
        : Promise.reject(ResponseError.from({ code: ResponseStatusCode.CLIENT_SESSION_ALREADY_ESTABLISHED }))
    }

    return new Promise((resolve, reject) => {
      const isCurrent = () => this.stateStore.websocket === socket
      // Ends the attempt once, as later calls to resolve or reject have no effect. After a loss
      // the store is already cleared, so close also runs on the closed socket and has to bear
      // that.
      const settle = (finish: () => void) => {
        cancelTimeout?.()
        this.unsettled.delete(socket)
        finish()
        if (!isCurrent()) socket.close()
      }
      // The callbacks use socket and cancelTimeout, so they must not run before both are assigned.
      const socket = this.open(wsUrl, {
        onOpened: () => {
          if (isCurrent()) this.connected.call([])
          settle(resolve)
        },
        onClosed: ({ code, reason }) => {
          // Read before lose clears the store. The same info rejects a pending connect, so callers
          // may catch this record instead of a ResponseError.
          const info = { wasConnected: this.stateStore.isConnected, wsUrl, code, reason }
          if (isCurrent()) this.lose(info)
          settle(() => reject(info))
        },
        onMessage: (frame) => {
          if (isCurrent()) this.messages.call([frame])
        },
      })
      const cancelTimeout =
        connectTimeout > 0
          ? after(connectTimeout, () =>
              settle(() => reject(ResponseError.from({ code: ResponseStatusCode.CONNECT_TIMEOUT }))),
            )
          : undefined
      this.unsettled.add(socket)
      // Has to come before the assignment below, because lose clears the store and would drop the
      // new socket.
      this.replace(current)
      this.stateStore.websocket = socket
    })
  }

  private open(wsUrl: string, listener: SocketListener): WebSocketClient {
    const shared = this.stateStore.sharedContextService
    return shared ? shared.openSocket(wsUrl, listener) : new PlainWebSocketClient(wsUrl, listener)
  }

  /**
   * A closing socket may report its close long after the next one has opened. What it carried ends now, so that
   * the late report can't end what runs on the new socket.
   */
  private replace(current: WebSocketClient | undefined): void {
    if (!current) return
    if (!current.isConnecting) {
      this.lose({ wasConnected: false, wsUrl: current.url, code: NO_CLOSE_CODE, reason: '' })
    } else if (!this.unsettled.has(current)) current.close()
    this.resolveDisconnects()
  }

  private lose(info: ConnectionCloseInfo): void {
    // Cleared first, so that a listener that calls connect finds no old socket.
    this.stateStore.websocket = undefined
    this.resolveDisconnects()
    this.disconnected.call([info])
  }

  private resolveDisconnects(): void {
    this.disconnectWaiters.forEach((resolve) => resolve())
    this.disconnectWaiters = []
  }

  /** Completes when the socket has closed. */
  disconnect(): Promise<void> {
    const socket = this.stateStore.websocket
    if (!socket?.isConnected && !socket?.isConnecting) return Promise.resolve()
    return new Promise((resolve) => {
      // Added before close, so that a close reported at once still finds it.
      this.disconnectWaiters.push(resolve)
      socket.close()
    })
  }

  close(): Promise<void> {
    return this.disconnect()
  }
}
