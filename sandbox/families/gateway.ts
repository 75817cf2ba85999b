import { clock, defineFamily, Refusal } from '../kit'
import { schema } from '../gateway/schema'
import {
  conversationsWith,
  messageOf,
  post,
  recall,
  rewrite,
  sessionOf,
  type ChatMessage,
  type ChatSession,
} from './chat'

/** The messaging gateway: requests and notifications, one to a frame; an empty frame answers an empty frame. */

const PelkoRequest = schema.lookupType('PelkoRequest')
const PelkoNotification = schema.lookupType('PelkoNotification')

/** The requests that it serves. A zero that the schema leaves out on the line is absent here. */
interface Request {
  requestId?: string
  createSessionRequest?: { userId?: string; password?: string; deviceType?: number }
  deleteSessionRequest?: object
  createMessageRequest?: { groupId?: string; recipientId?: string; text?: string; records: Uint8Array[] }
  queryMessagesRequest?: {
    areGroupMessages?: boolean
    fromIds: string[]
    deliveryDateStart?: string
    deliveryDateEnd?: string
    maxCount?: number
    descending?: boolean
  }
  updateMessageRequest?: { messageId?: string; text?: string; records: Uint8Array[]; recallDate?: string }
  updateUserOnlineStatusRequest?: { userStatus?: number; deviceTypes: number[] }
}
interface Answer {
  code: number
  data?: object
  timestamp?: number
}

const OK = 1000
const INVALID_REQUEST = 1100
const NO_SESSION = 1105
const UNAUTHORIZED = 1106
const AUTHENTICATION_FAILED = 2011
const SESSION_EXISTS = 2103
const NOT_SENDER = 5101
const RECALLS_NOTHING = 5200
const DISCONNECTED_BY_OTHER_DEVICE = 501
const DISCONNECTED_BY_ADMIN = 600

const OFFLINE = 1
/** The first record of a system message that takes others back; their ids follow. */
const RECALL = 1

/** The WebSocket close code for a frame that can't be read. */
const UNREADABLE = 1007

const lines = new Set<Line>()

/** What happens to the next messages: the gateway takes them and says nothing, or the connection breaks before or after. */
type Loss = 'answer' | 'connection' | 'message'
let losses: Loss[] = []
/** It takes a login, and ends the connection at once. */
let isRestarting = false
/** A login ends the same user's sessions elsewhere. */
let isOnePhoneOnly = false

/** One client's connection. */
export class Line {
  session?: ChatSession
  private deviceType = 0

  constructor(
    private readonly send: (frame: Uint8Array) => void,
    readonly close: () => void,
  ) {
    lines.add(this)
  }

  closed(): void {
    lines.delete(this)
  }

  notify(notification: object): void {
    const message = PelkoNotification.fromObject({ timestamp: clock.now(), ...notification })
    this.send(PelkoNotification.encode(message).finish())
  }

  receive(frame: Uint8Array): void {
    if (!frame.length) return this.send(frame)
    const request: Request = PelkoRequest.toObject(PelkoRequest.decode(frame), { longs: String, arrays: true })
    const loss = request.createMessageRequest && losses.shift()
    if (loss === 'message') return this.close()
    const answer = { requestId: request.requestId, ...this.answer(request) }
    if (!loss) this.notify(answer)
    else if (loss === 'connection') this.close()
  }

  private answer(request: Request): Answer {
    const { createSessionRequest, deleteSessionRequest, createMessageRequest, queryMessagesRequest } = request
    const { updateMessageRequest, updateUserOnlineStatusRequest } = request
    if (createSessionRequest) return this.createSession(createSessionRequest)
    if (!this.session) return { code: NO_SESSION }
    if (createMessageRequest) return createMessage(this.session.userId, createMessageRequest)
    if (queryMessagesRequest) return queryMessages(this.session.userId, queryMessagesRequest)
    if (updateMessageRequest) return updateMessage(this.session.userId, updateMessageRequest)
    if (updateUserOnlineStatusRequest) return this.updateStatus(updateUserOnlineStatusRequest)
    if (!deleteSessionRequest) return { code: INVALID_REQUEST }
    this.session = undefined
    return { code: OK }
  }

  /** Nobody sees a status here; offline ends the user's sessions on these devices. */
  private updateStatus({ userStatus, deviceTypes }: NonNullable<Request['updateUserOnlineStatusRequest']>): Answer {
    if (userStatus !== OFFLINE) return { code: OK }
    this.pushOutOthers(deviceTypes)
    return { code: OK }
  }

  /** The same user's, on these types of devices or on all. */
  private pushOutOthers(deviceTypes: readonly number[] = []): void {
    for (const line of lines) {
      const isMeant = !deviceTypes.length || deviceTypes.includes(line.deviceType)
      if (line !== this && line.session?.userId === this.session?.userId && isMeant) line.pushOut()
    }
  }

  pushOut(): void {
    this.notify({ closeStatus: DISCONNECTED_BY_OTHER_DEVICE, code: OK })
    this.close()
  }

  private createSession(request: NonNullable<Request['createSessionRequest']>): Answer {
    const { userId = '', password = '', deviceType = 0 } = request
    if (this.session) return { code: SESSION_EXISTS }
    this.deviceType = deviceType
    this.session = sessionOf(userId, password)
    if (!this.session) return { code: AUTHENTICATION_FAILED }
    if (isOnePhoneOnly) this.pushOutOthers()
    if (isRestarting) setImmediate(this.close)
    return { code: OK, data: { userSession: { sessionId: this.session.token.slice(0, 8), serverId: 'sandbox' } } }
  }
}

function createMessage(
  userId: string,
  { groupId, recipientId = '', text = '', records }: NonNullable<Request['createMessageRequest']>,
): Answer {
  const [conversation] = conversationsWith(userId, [groupId ?? recipientId], groupId !== undefined)
  if (!conversation) return { code: UNAUTHORIZED }
  const { id, time } = post(conversation, userId, { text, records })
  return { code: OK, data: { long: id }, timestamp: time }
}

/** Its sender writes a message anew, or takes it back. */
function updateMessage(
  userId: string,
  { messageId = '', text, records, recallDate }: NonNullable<Request['updateMessageRequest']>,
): Answer {
  const found = messageOf(userId, messageId)
  if (!found) return { code: RECALLS_NOTHING }
  const { conversation, message } = found
  if (message.senderId !== userId) return { code: NOT_SENDER }
  const to = conversation.members.filter((id) => id !== userId)
  if (recallDate === undefined) {
    rewrite(message, { text: text ?? message.text, records: records.length ? records : message.records })
    relay(userId, to, { updateMessageRequest: { messageId, text: message.text, records: message.records } })
    return { code: OK }
  }
  recall(conversation, message)
  const id = Buffer.alloc(8)
  id.writeBigInt64BE(BigInt(messageId))
  const notice = { isSystemMessage: true, deliveryDate: clock.now(), records: [Buffer.of(RECALL), id] }
  const { groupId } = conversation
  relay(userId, to, { createMessageRequest: { ...notice, ...(groupId ? { groupId } : { recipientId: to[0] }) } })
  return { code: OK }
}

function relay(requesterId: string, to: readonly string[], relayedRequest: object): void {
  for (const line of lines) {
    if (line.session && to.includes(line.session.userId)) line.notify({ requesterId, relayedRequest })
  }
}

/** What one conversation's messages have to tell about whom they go to. */
const addressed = (message: ChatMessage, groupId: string, to: string[]) => ({
  text: message.text,
  records: message.records,
  deliveryDate: message.time,
  ...(groupId ? { groupId } : { recipientId: to[0] }),
})

function queryMessages(userId: string, query: NonNullable<Request['queryMessagesRequest']>): Answer {
  const { areGroupMessages = false, fromIds, deliveryDateStart = 0, deliveryDateEnd = Infinity } = query
  const { maxCount = 50, descending = false } = query
  const found = conversationsWith(userId, fromIds, areGroupMessages).flatMap(({ groupId, members, messages }) =>
    messages
      .filter(({ time }) => time >= Number(deliveryDateStart) && time <= Number(deliveryDateEnd))
      .map((message) => {
        const { id, senderId, sequenceId } = message
        const to = members.filter((member) => member !== senderId)
        return { id, senderId, sequenceId, isSystemMessage: false, ...addressed(message, groupId, to) }
      }),
  )
  found.sort((a, b) => a.deliveryDate - b.deliveryDate || a.sequenceId - b.sequenceId)
  if (descending) found.reverse()
  return { code: OK, data: { messages: { messages: found.slice(0, maxCount) } } }
}

export default defineFamily({
  name: 'gateway',
  after: ['chat'],
  sockets: {
    '/im'(socket) {
      const line = new Line(
        (frame) => socket.send(frame),
        () => socket.close(),
      )
      socket.on('message', (frame: Buffer) => {
        try {
          line.receive(frame)
        } catch {
          socket.close(UNREADABLE)
        }
      })
      socket.on('close', () => line.closed())
    },
  },
  controls: {
    'chat.drop': () => lines.forEach((line) => line.close()),
    /** While it is on, the gateway takes each login and ends the connection then. */
    'chat.restart { on }'(args) {
      isRestarting = args.flag('on')
      lines.forEach((line) => line.close())
    },
    /** The buyers open the chat on other phones, for which the gateway ends it on these. */
    'chat.pushOut': () => lines.forEach((line) => line.pushOut()),
    /** While it is on, a buyer has the chat on one phone only: whichever logs in takes it from the others. */
    'chat.onePhone { on }'(args) {
      isOnePhoneOnly = args.flag('on')
    },
    /** The shop, the platform or the other buyer takes back what it has said last. */
    'chat.recall { conversationId }'(args, db) {
      const conversation = db.chat.conversations.find(({ id }) => id === args.text('conversationId'))
      const other = conversation?.members[1] ?? ''
      const said = conversation?.messages.filter(({ senderId }) => senderId === other).at(-1)
      if (!said) throw new Refusal(`nothing was said in ${args.text('conversationId')}`)
      updateMessage(other, { messageId: said.id, records: [], recallDate: String(clock.now()) })
    },
    /** "answer": the gateway takes the message and never says so; "connection": it breaks instead; "message": it breaks before. No times: none any more */
    'chat.lose { what, times? }'(args) {
      const what = args.text('what', 'answer') as Loss
      if (!['answer', 'connection', 'message'].includes(what)) throw new Refusal(`can't lose "${what}"`)
      const times = args.number('times', 1)
      losses = times ? [...losses, ...Array.from({ length: times }, () => what)] : []
    },
  },
  on: {
    'chat.message'({ message, groupId, to }) {
      const createMessageRequest = { messageId: message.id, ...addressed(message, groupId, to) }
      relay(message.senderId, to, { createMessageRequest })
    },
    'login.revoked'({ token }) {
      for (const line of lines) {
        if (line.session?.loginToken !== token) continue
        line.notify({ closeStatus: DISCONNECTED_BY_ADMIN, code: UNAUTHORIZED, reason: '登录已失效，请重新登录' })
        line.close()
      }
    },
  },
  /** A fresh start knows none of the sessions. */
  seed() {
    losses = []
    isRestarting = isOnePhoneOnly = false
    lines.forEach((line) => line.close())
  },
})
