import { on } from '@/host/frame/kit'
import { log } from '@/host/log'
import { PelkoNotification, type PelkoRequest } from '../codec/envelopes'
import { isBrowser } from '../util/SystemUtil'
import { ConnectionService, type ConnectOptions } from './ConnectionService'
import { DriverMessageService } from './DriverMessageService'
import { HeartbeatService } from './HeartbeatService'
import type { SharedContext, SharedNotification, SharedRequest } from './SharedContext'
import { StateStore } from './StateStore'
import type { WebSocketMetrics } from './WebSocketClient'

/** What every service works through: one connection, its session, and the requests on it. */
export class PelkoDriver {
  private readonly state: StateStore
  private readonly connection: ConnectionService
  private readonly heartbeat: HeartbeatService
  private readonly messages: DriverMessageService

  readonly addOnConnectedListener: ConnectionService['addOnConnectedListener']
  readonly removeOnConnectedListener: ConnectionService['removeOnConnectedListener']
  readonly addOnDisconnectedListener: ConnectionService['addOnDisconnectedListener']
  readonly removeOnDisconnectedListener: ConnectionService['removeOnDisconnectedListener']
  readonly addNotificationListener: DriverMessageService['addNotificationListener']
  readonly removeNotificationListener: DriverMessageService['removeNotificationListener']

  constructor(
    wsUrl?: string,
    connectTimeout?: number,
    requestTimeout?: number,
    minRequestInterval?: number,
    heartbeatInterval?: number,
    sharedContext?: SharedContext,
  ) {
    this.state = new StateStore(sharedContext)
    this.connection = new ConnectionService(this.state, wsUrl, connectTimeout)
    this.heartbeat = new HeartbeatService(this.state, heartbeatInterval)
    this.messages = new DriverMessageService(this.state, requestTimeout, minRequestInterval)

    this.addOnConnectedListener = this.connection.addOnConnectedListener
    this.removeOnConnectedListener = this.connection.removeOnConnectedListener
    this.addOnDisconnectedListener = this.connection.addOnDisconnectedListener
    this.removeOnDisconnectedListener = this.connection.removeOnDisconnectedListener
    this.addNotificationListener = this.messages.addNotificationListener
    this.removeNotificationListener = this.messages.removeNotificationListener

    // the first listener, so that the others find a client without connection
    this.addOnDisconnectedListener(() => this.onDisconnected())
    this.connection.addMessageListener((frame) => this.onFrame(frame))
    if (isBrowser()) on('unload', () => void this.close())
  }

  /** Does nothing without a shared context. */
  addSharedContextNotificationListener(type: string, listener: (notification: SharedNotification) => void): void {
    this.state.sharedContextService?.addNotificationListener(type, listener)
  }

  async requestSharedContext(request: SharedRequest): Promise<unknown> {
    if (!this.state.sharedContextService) throw new Error('The shared context is disabled')
    return this.state.sharedContextService.request(request)
  }

  stateStore(): StateStore {
    return this.state
  }

  get isConnected(): boolean {
    return this.state.isConnected
  }

  get connectionMetrics(): WebSocketMetrics | undefined {
    return this.state.websocket?.metrics
  }

  connect(options?: ConnectOptions): Promise<void> {
    return this.connection.connect(options)
  }

  disconnect(): Promise<void> {
    return this.connection.disconnect()
  }

  /** Completes with the gateway's answer to the request. */
  async send(request: PelkoRequest): Promise<PelkoNotification> {
    const answer = await this.messages.sendRequest(request)
    if (request.createSessionRequest) this.heartbeat.start()
    return answer
  }

  get isHeartbeatRunning(): boolean {
    return this.heartbeat.isRunning
  }

  startHeartbeat(): void {
    this.heartbeat.start()
  }

  stopHeartbeat(): void {
    this.heartbeat.stop()
  }

  sendHeartbeat(): Promise<void> {
    return this.heartbeat.send()
  }

  /** Never rejects. The driver can connect again afterwards. */
  async close(): Promise<void> {
    await Promise.allSettled([this.connection.close(), this.heartbeat.close(), this.messages.close()])
    await this.state.sharedContextService?.close().catch(() => {})
  }

  private onDisconnected(): void {
    this.state.reset()
    this.heartbeat.onDisconnected()
    this.messages.onDisconnected()
  }

  private onFrame(frame: Uint8Array): void {
    if (!frame.byteLength) return this.heartbeat.resolveHeartbeatPromises()
    const notification = this.parse(frame)
    if (!notification || this.heartbeat.rejectHeartbeatPromisesIfFail(notification)) return
    const session = notification.data?.userSession
    if (session) {
      this.state.sessionId = session.sessionId
      this.state.serverId = session.serverId
    } else if (notification.closeStatus) this.state.isSessionOpen = false
    this.messages.didReceiveNotification(notification)
  }

  private parse(frame: Uint8Array): PelkoNotification | undefined {
    try {
      return PelkoNotification.decode(frame)
    } catch (failure) {
      log('error', 'Failed to parse PelkoNotification', failure)
      return undefined
    }
  }
}
