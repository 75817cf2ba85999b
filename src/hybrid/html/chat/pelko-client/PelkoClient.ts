import { PelkoDriver } from './driver/PelkoDriver'
import { MessageService } from './services/MessageService'
import { NotificationService } from './services/NotificationService'
import { UserService } from './services/UserService'

export interface PelkoClientOptions {
  /** The gateway's address. */
  wsUrl?: string
  /** Times are in milliseconds. */
  connectionTimeout?: number
  requestTimeout?: number
  /** The least time between the starts of two requests. */
  minRequestInterval?: number
  /** How long the connection may be idle before a heartbeat. */
  heartbeatInterval?: number
  /** Waits for the storage service, which doesn't exist yet. */
  storageServerUrl?: string
  /** Shares one connection among several pages. */
  useSharedContext?: boolean
}

/** A user's access to the messaging gateway. */
export class PelkoClient {
  static readonly version = '0.10.0-SNAPSHOT'

  readonly driver: PelkoDriver
  readonly userService: UserService
  readonly messageService: MessageService
  readonly notificationService: NotificationService

  /** Takes one record of options, or their values in the order in which they stand there. */
  constructor(
    first?: PelkoClientOptions | string,
    connectionTimeout?: number,
    requestTimeout?: number,
    minRequestInterval?: number,
    heartbeatInterval?: number,
    storageServerUrl?: string,
    useSharedContext?: boolean,
  ) {
    const options: PelkoClientOptions =
      typeof first === 'object'
        ? first
        : {
            wsUrl: first,
            connectionTimeout,
            requestTimeout,
            minRequestInterval,
            heartbeatInterval,
            storageServerUrl,
            useSharedContext,
          }
    if (options.useSharedContext && !PelkoClient.isSharedContextSupported()) {
      throw new Error('Cannot use the shared context because the browser does not support SharedWorker')
    }
    this.driver = new PelkoDriver(
      options.wsUrl,
      options.connectionTimeout,
      options.requestTimeout,
      options.minRequestInterval,
      options.heartbeatInterval,
    )
    // In this order they hear of notifications. The group and conversation services come after the user's,
    // the storage service comes before the last.
    this.userService = new UserService(this.driver)
    this.messageService = new MessageService(this.driver, this.userService)
    this.notificationService = new NotificationService(this.driver)
  }

  /** Nothing shares connections yet. */
  static isSharedContextSupported(): boolean {
    return false
  }

  close(): Promise<void> {
    return this.driver.close()
  }
}
