import { PelkoDriver } from './driver/PelkoDriver'
import type { SharedContext } from './driver/SharedContext'
import { MessageService } from './services/MessageService'
import { NotificationService } from './services/NotificationService'
import { UserService } from './services/UserService'

export interface ChatClientOptions {
  /** The gateway's address. */
  wsUrl?: string
  /** Times are in milliseconds. */
  connectionTimeout?: number
  requestTimeout?: number
  /** The least time between the starts of two requests. */
  minRequestInterval?: number
  /** How long the connection may be idle before a heartbeat. */
  heartbeatInterval?: number
}

/** As much of the messaging client as a page needs that only chats: it opens sooner without the rest. */
export class ChatClient {
  readonly driver: PelkoDriver
  readonly userService: UserService
  readonly messageService: MessageService
  readonly notificationService: NotificationService

  constructor(options: ChatClientOptions = {}, sharedContext?: SharedContext) {
    this.driver = new PelkoDriver(
      options.wsUrl,
      options.connectionTimeout,
      options.requestTimeout,
      options.minRequestInterval,
      options.heartbeatInterval,
      sharedContext,
    )
    // In this order they hear of notifications.
    this.userService = new UserService(this.driver)
    this.messageService = new MessageService(this.driver, this.userService)
    this.notificationService = new NotificationService(this.driver)
  }

  close(): Promise<void> {
    return this.driver.close()
  }
}
