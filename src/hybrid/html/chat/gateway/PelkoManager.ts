import { shallowRef } from 'vue'
import { after, now } from '@/host/clock'
import { isHidden } from '@/host/frame/kit'
import type { ChatTransportMessage } from '../messages/message'
import { chatAPI, type ChatLoginSession } from '../server/chatAPI'
import { takeFirst } from '../server/firstAnswers'
import { isRefusal, UnansweredLoginError, type ChatTransport, type OnLost } from './ChatTransport'
import { MockChatTransport } from './MockChatTransport'
import { ConnectionError, normalizeChatConnectionError, PUSHED_OUT } from './pelkoAdapter'
import { PelkoChatTransport } from './PelkoChatTransport'

export type ChatConnectionState = 'idle' | 'connecting' | 'connected' | 'disconnected' | 'failed'

export interface EnsureConnectedOptions {
  /** Asks the connection for a sign of life, and makes a new one when none comes. */
  probe?: boolean
  forceReconnect?: boolean
}

const CLOSE_TIMEOUT = 3000

const newTransport = (onLost: OnLost): ChatTransport =>
  import.meta.env.VITE_CHAT_MOCK === 'true' ? new MockChatTransport() : new PelkoChatTransport(onLost)

/** Keeps the page's one connection to the gateway: whoever needs it asks for it, and all get the same. */
export class PelkoManager {
  readonly state = shallowRef<ChatConnectionState>('idle')
  /** Another phone has this buyer's chat now: until `takeBack` nothing connects here, or the two would push each other out. */
  readonly isPushedOut = shallowRef(false)
  /** Counts the connections that were made: between two of them messages may have been missed. */
  connection = 0

  private transport?: ChatTransport
  private pendingTransport?: ChatTransport
  private credentials?: ChatLoginSession
  private clockOffset = 0
  private attempt?: Promise<ChatTransport>
  private unsubscribe = () => {}
  private listeners = new Set<(message: ChatTransportMessage) => void>()
  /** Raised by every reset; an attempt that began before it must not touch what came after. */
  private epoch = 0
  private probed?: ChatTransport
  private forceReconnectAfterProbe = false
  /** The attempt that runs is the buyer's own wish to have the chat here. */
  private isTakingBack = false

  constructor(private readonly createTransport = newTransport) {}

  /** ms since 1970 by the server's clock, which gives messages their order; a phone's may be wrong. */
  get serverTime(): number {
    return now() + this.clockOffset
  }

  get userId(): string {
    return this.credentials?.pelkoUserId ?? ''
  }

  get activeTransport(): ChatTransport {
    if (!this.transport) throw new Error('聊天连接未建立')
    return this.transport
  }

  /** Hears every message, whichever connection brings it. */
  subscribe(listener: (message: ChatTransportMessage) => void): () => void {
    this.listeners.add(listener)
    return () => void this.listeners.delete(listener)
  }

  ensureConnected(options: EnsureConnectedOptions = {}): Promise<ChatTransport> {
    const { probe, forceReconnect } = options
    if (this.attempt) {
      if (forceReconnect && this.probed) this.forceReconnectAfterProbe = true
      return this.attempt
    }
    const { transport } = this
    if (this.state.value === 'connected' && transport?.isConnected() && !probe && !forceReconnect) {
      return Promise.resolve(transport)
    }
    const attempt = this.connectOrProbe(options).finally(() => {
      if (this.attempt !== attempt) return
      this.attempt = undefined
      this.isTakingBack = false
    })
    this.attempt = attempt
    return attempt
  }

  /** The buyer is at this phone again: that holds for the attempt that runs, or is begun in this turn. */
  takeBack(): void {
    this.isPushedOut.value = false
    this.isTakingBack = true
    queueMicrotask(() => (this.isTakingBack &&= !!this.attempt))
  }

  /** Forgets the connection, and by default the login at the gateway too. */
  async reset(keepCredentials = false): Promise<void> {
    const old = new Set([this.transport, this.pendingTransport])
    this.epoch++
    this.unsubscribe()
    this.unsubscribe = () => {}
    this.transport = this.pendingTransport = this.attempt = this.probed = undefined
    this.forceReconnectAfterProbe = this.isPushedOut.value = this.isTakingBack = false
    if (!keepCredentials) this.credentials = undefined
    this.state.value = 'idle'
    await Promise.all([...old].map((transport) => transport && this.closeTransport(transport)))
  }

  /** Never fails, and never waits long for a connection that is dead already. */
  closeTransport(transport: ChatTransport): Promise<void> {
    return new Promise((resolve) => {
      const cancel = after(CLOSE_TIMEOUT, resolve)
      const settle = () => {
        cancel()
        resolve()
      }
      transport.disconnect().then(settle, settle)
    })
  }

  private async connectOrProbe({ probe, forceReconnect }: EnsureConnectedOptions): Promise<ChatTransport> {
    const { epoch, transport } = this
    const check = () => {
      if (this.epoch !== epoch) throw new ConnectionError('聊天连接已重置')
      if (this.isPushedOut.value) throw new ConnectionError(PUSHED_OUT)
      if (isHidden() && (transport || probe || forceReconnect)) throw new ConnectionError('页面已隐藏，暂停聊天重连')
    }
    check()
    if (this.state.value === 'connected' && transport?.isConnected() && probe && !forceReconnect) {
      if (await this.isAlive(transport, epoch)) return transport
      try {
        check()
      } catch (refusal) {
        if (this.epoch === epoch) this.state.value = 'disconnected'
        throw refusal
      }
    }
    this.state.value = 'connecting'
    try {
      return await this.reconnect(transport, check)
    } catch (failure) {
      if (this.epoch !== epoch) throw failure
      this.state.value = 'failed'
      throw normalizeChatConnectionError(failure)
    }
  }

  private async isAlive(transport: ChatTransport, epoch: number): Promise<boolean> {
    this.probed = transport
    this.state.value = 'connecting'
    try {
      await transport.probeConnection()
      const isUnchanged = this.epoch === epoch && this.transport === transport && transport.isConnected()
      if (!isUnchanged || this.forceReconnectAfterProbe) return false
      this.state.value = 'connected'
      return true
    } catch {
      return false
    } finally {
      if (this.probed === transport) {
        this.probed = undefined
        this.forceReconnectAfterProbe = false
      }
    }
  }

  private async reconnect(old: ChatTransport | undefined, check: () => void): Promise<ChatTransport> {
    this.unsubscribe()
    this.unsubscribe = () => {}
    this.transport = undefined
    if (old) await this.closeTransport(old)
    check()
    const kept =
      this.credentials && this.credentials.expiresAt.getTime() > this.serverTime ? this.credentials : undefined
    const credentials = kept ?? (await this.logIn())
    try {
      return await this.connect(credentials, check)
    } catch (failure) {
      if (failure instanceof UnansweredLoginError) return this.connect(credentials, check)
      if (!kept || !isRefusal(failure)) throw failure
      check()
      return this.connect(await this.logIn(), check)
    }
  }

  private async logIn(): Promise<ChatLoginSession> {
    const session = await (takeFirst('session') ?? chatAPI.createLoginSession())
    this.clockOffset = session.serverTime.getTime() - now()
    return session
  }

  private async connect(credentials: ChatLoginSession, check: () => void): Promise<ChatTransport> {
    check()
    this.credentials = credentials
    const transport: ChatTransport = this.createTransport(({ isPushedOut } = { isPushedOut: false }) => {
      if (this.transport !== transport) return
      // an old connection may tell it only now that the buyer is back here
      if (isPushedOut && !this.isTakingBack) this.isPushedOut.value = true
      this.state.value = 'disconnected'
    })
    this.pendingTransport = transport
    try {
      await transport.connect(credentials)
      check()
      if (!transport.isConnected()) throw new Error('聊天连接已断开')
      this.unsubscribe = transport.subscribe((message) => this.listeners.forEach((hear) => hear(message)))
      this.transport = transport
      this.connection++
      this.state.value = 'connected'
      return transport
    } catch (failure) {
      if (isRefusal(failure) && this.credentials === credentials) this.credentials = undefined
      await this.closeTransport(transport)
      throw failure
    } finally {
      if (this.pendingTransport === transport) this.pendingTransport = undefined
    }
  }
}

export const pelkoManager = new PelkoManager()
