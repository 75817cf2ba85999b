import type { SocketListener, WebSocketClient } from './WebSocketClient'

export interface SharedRequest {
  type: string
  data?: unknown
}
export interface SharedNotification {
  type: string
  data?: unknown
}

/** What several pages of one user share; most clients have none. */
export interface SharedContext {
  request(request: SharedRequest): Promise<unknown>
  /** The result removes the listener. */
  addNotificationListener(type: string, listener: (notification: SharedNotification) => void): () => void
  /** The connection that all of them use. */
  openSocket(url: string, listener: SocketListener): WebSocketClient
  close(): Promise<void>
}
