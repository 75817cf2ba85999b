import type { SharedContext } from './SharedContext'
import type { WebSocketClient } from './WebSocketClient'

/** What belongs to the session, and is the same for all pages that share it. */
interface SessionState {
  isSessionOpen: boolean
  sessionId?: string
  serverId?: string
  lastRequestDate: number
}
const NO_SESSION: SessionState = {
  isSessionOpen: false,
  sessionId: undefined,
  serverId: undefined,
  lastRequestDate: 0,
}

const updateOf = (name: keyof SessionState) => `update${name.charAt(0).toUpperCase()}${name.slice(1)}`

/** What the parts of one client share. */
export class StateStore {
  websocket?: WebSocketClient
  private session = { ...NO_SESSION }

  constructor(readonly sharedContextService?: SharedContext) {
    for (const name of Object.keys(NO_SESSION) as (keyof SessionState)[]) {
      sharedContextService?.addNotificationListener(updateOf(name), ({ data }) => {
        this.session = { ...this.session, [name]: data }
      })
    }
  }

  get useSharedContext(): boolean {
    return this.sharedContextService !== undefined
  }

  private change<K extends keyof SessionState>(name: K, value: SessionState[K]): void {
    this.session[name] = value
    this.sharedContextService?.request({ type: updateOf(name), data: value }).catch(() => {}) // the page's own holds
  }

  get isSessionOpen(): boolean {
    return this.session.isSessionOpen
  }
  set isSessionOpen(value: boolean) {
    this.change('isSessionOpen', value)
  }

  get sessionId(): string | undefined {
    return this.session.sessionId
  }
  set sessionId(value: string | undefined) {
    this.change('sessionId', value)
  }

  get serverId(): string | undefined {
    return this.session.serverId
  }
  set serverId(value: string | undefined) {
    this.change('serverId', value)
  }

  /** When the last request started that was sent, in milliseconds since 1970. */
  get lastRequestDate(): number {
    return this.session.lastRequestDate
  }
  set lastRequestDate(value: number) {
    this.change('lastRequestDate', value)
  }

  get isConnected(): boolean {
    return this.websocket?.isConnected ?? false
  }

  /** Of this page: the others learn of a lost connection themselves. */
  reset(): void {
    this.websocket = undefined
    this.session = { ...NO_SESSION }
  }
}
