/*
 * Puts the chat client behind the `ChatTransport` interface, with one client per connection.
 * `connect` closes the former client, attaches the loss listeners, opens the socket and logs in;
 * queries, sending and subscriptions then go through `connected()`. `disconnect` undoes this in
 * the opposite order, listeners first, so that `onLost` hears only of breaks that were not asked
 * for.
 */
import { after } from '@/host/clock'
import type { ChatTransportMessage } from '../messages/message'
import { ChatClient } from '../pelko-client/ChatClient'
import { SessionCloseStatus } from '../pelko-client/enums'
import type { Message, MessageAddition } from '../pelko-client/services/MessageService'
import type { SessionOfflineInfo } from '../pelko-client/services/UserService'
import type { ChatLoginSession } from '../server/chatAPI'
import {
  UnansweredLoginError,
  type ChatHistoryQuery,
  type ChatSendRequest,
  type ChatTransport,
  type OnLost,
} from './ChatTransport'
import { mapMessage, validatePelkoGatewayUrl } from './pelkoAdapter'

const PROBE_TIMEOUT = 5000
/** ms: a gateway that takes a connection answers the login at once or not at all. */
const LOGIN_TIMEOUT = 10_000

/**
 * The slower side is ignored, not cancelled: after a timeout the request may still be under way.
 */
async function answeredWithin<T>(ms: number, answer: Promise<T>, failure: Error): Promise<T> {
  let stopTimer = () => {}
  const late = new Promise<never>((_, reject) => {
    stopTimer = after(ms, () => reject(failure))
  })
  try {
    // The `await` matters: without it `finally` would stop the timer at once and nothing would
    // ever time out.
    return await Promise.race([answer, late])
  } finally {
    stopTimer()
  }
}

export class PelkoChatTransport implements ChatTransport {
  private client?: ChatClient
  private userId = ''
  private detachLossListeners = () => {}

  constructor(private readonly onLost: OnLost) {}

  async connect({ pelkoUserId, token, gatewayUrl }: ChatLoginSession): Promise<void> {
    if (this.client?.driver.isConnected && this.userId === pelkoUserId) return
    await this.disconnect()
    const client = new ChatClient({ wsUrl: validatePelkoGatewayUrl(gatewayUrl) })
    const { driver, userService } = client
    // Stored before the first wait, so a `disconnect` during the attempt finds the client and
    // closes it.
    this.client = client
    this.userId = pelkoUserId
    const onDisconnected = () => this.onLost()
    // Another device's login is told apart from all other reasons, which count as a plain loss.
    const onOffline = ({ closeStatus }: SessionOfflineInfo) =>
      this.onLost({ isPushedOut: closeStatus === SessionCloseStatus.DISCONNECTED_BY_OTHER_DEVICE })
    // Attached before the socket opens, so a break during the login is reported too.
    driver.addOnDisconnectedListener(onDisconnected)
    userService.addOnOfflineListener(onOffline)
    // Holds on to this very client's services, since `this.client` may be another one by the time
    // it runs.
    this.detachLossListeners = () => {
      driver.removeOnDisconnectedListener(onDisconnected)
      userService.removeOnOfflineListener(onOffline)
    }
    await driver.connect()
    const login = userService.login({ userId: pelkoUserId, password: token, storePassword: true })
    // Silence gets an error class of its own, as it says nothing against the login itself. The
    // client stays set until `disconnect` closes it.
    await answeredWithin(LOGIN_TIMEOUT, login, new UnansweredLoginError('聊天登录超时'))
  }

  /** What it closes itself is no loss. */
  async disconnect(): Promise<void> {
    this.detachLossListeners()
    const client = this.client
    // Cleared before the wait: `isConnected` is false while the socket closes, and a second call
    // finds nothing left to close.
    this.client = undefined
    this.userId = ''
    await client?.close()
  }

  isConnected(): boolean {
    // An open socket alone is not enough; before the login is answered this is false.
    return !!this.client?.driver.isConnected && this.client.userService.isLoggedIn
  }

  async probeConnection(): Promise<void> {
    const { client } = this
    if (!client || !this.isConnected()) throw new Error('聊天连接已断开')
    await answeredWithin(PROBE_TIMEOUT, client.driver.sendHeartbeat(), new Error('聊天连接探测超时'))
    // The client may have been replaced during the heartbeat, and the old one's answer proves
    // nothing about its successor.
    if (this.client !== client || !this.isConnected()) throw new Error('聊天连接已断开')
  }

  async queryHistory({ transportType, targetId, cursor, pageSize }: ChatHistoryQuery): Promise<ChatTransportMessage[]> {
    const { data } = await this.connected().messageService.queryMessages({
      areGroupMessages: transportType === 2,
      areSystemMessages: false,
      fromIds: [targetId],
      deliveryDateEnd: cursor?.deliveryDateEnd,
      maxCount: pageSize,
      descending: true,
    })
    return data.map(mapMessage)
  }

  async sendMessage({ transportType, targetId, text, records }: ChatSendRequest): Promise<ChatTransportMessage> {
    const isGroupMessage = transportType === 2
    const { data, timestamp } = await this.connected().messageService.sendMessage({
      isGroupMessage,
      targetId,
      text,
      records,
    })
    // The answer supplies the id and the time; the rest is filled in from the request.
    // `sequenceId` stays empty.
    return {
      id: data,
      deliveryDate: timestamp,
      text,
      records,
      senderId: this.userId,
      sequenceId: '',
      ...(isGroupMessage ? { groupId: targetId } : { recipientId: targetId }),
    }
  }

  subscribe(listener: (message: ChatTransportMessage) => void): () => void {
    // Bound to the present client: after a reconnect the listener has to subscribe anew, while the
    // returned function still removes it from the old service.
    const { messageService } = this.connected()
    // what the system says to clients is no message of anybody; history leaves it out too
    const hear = (message: Message, { recalledMessageIds: recalledIds }: MessageAddition) => {
      // A system message gets through only if it recalls something, and then carries the recalled
      // ids.
      if (!message.isSystemMessage) listener(mapMessage(message))
      else if (recalledIds.length) listener({ ...mapMessage(message), recalledIds })
    }
    messageService.addMessageListener(hear)
    return () => messageService.removeMessageListener(hear)
  }

  /**
   * Asks for a client, not for a finished login.
   */
  private connected(): ChatClient {
    if (!this.client) throw new Error('Pelko 未连接')
    return this.client
  }
}
