import type { WebSocketClient } from './WebSocketClient'

/** What the parts of one client share. */
export class StateStore {
  websocket?: WebSocketClient
  isSessionOpen = false
  sessionId?: string
  serverId?: string
  /** When the last request started that was sent, in milliseconds since 1970. */
  lastRequestDate = 0

  get isConnected(): boolean {
    return this.websocket?.isConnected ?? false
  }

  reset(): void {
    this.websocket = undefined
    this.isSessionOpen = false
    this.sessionId = undefined
    this.serverId = undefined
    this.lastRequestDate = 0
  }
}
