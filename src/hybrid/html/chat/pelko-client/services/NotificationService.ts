import type { NotificationCopy } from '../driver/DriverMessageService'
import type { PelkoDriver } from '../driver/PelkoDriver'
import { Listeners } from '../util/Listeners'

export interface Notification {
  timestamp: Date
  /** What another user asked of the gateway. */
  relayedRequest: NonNullable<NotificationCopy['relayedRequest']>
}

/** Hands on the requests of other users that concern this one; their messages go to the message service. */
export class NotificationService {
  private readonly listeners = new Listeners<[Notification]>()
  readonly addNotificationListener = this.listeners.add
  readonly removeNotificationListener = this.listeners.remove

  constructor(driver: PelkoDriver) {
    driver.addNotificationListener(({ timestamp, relayedRequest, closeStatus }) => {
      if (!relayedRequest || relayedRequest.createMessageRequest || closeStatus) return
      this.listeners.call([{ timestamp: new Date(Number(timestamp)), relayedRequest }])
    })
  }
}
