import { clock, defineFamily } from '../kit'
import { schema } from '../gateway/schema'
import { conversationsWith, post, sessionOf, type ChatMessage, type ChatSession } from './chat'

/** The messaging gateway: requests and notifications, one to a frame; an empty frame answers an empty frame. */

const PelkoRequest = schema.lookupType('PelkoRequest')
const PelkoNotification = schema.lookupType('PelkoNotification')

/** The requests that it serves. A zero that the schema leaves out on the line is absent here. */
interface Request {
  requestId?: string
  createSessionRequest?: { userId?: string; password?: string }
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
const DISCONNECTED_BY_ADMIN = 600

/** The WebSocket close code for a frame that can't be read. */
const UNREADABLE = 1007

const lines = new Set<Line>()

/** One client's connection. */
export class Line {
  session?: ChatSession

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
    this.notify({ requestId: request.requestId, ...this.answer(request) })
  }

  private answer(request: Request): Answer {
    const { createSessionRequest, deleteSessionRequest, createMessageRequest, queryMessagesRequest } = request
    if (createSessionRequest) return this.createSession(createSessionRequest)
    if (!this.session) return { code: NO_SESSION }
    if (createMessageRequest) return createMessage(this.session.userId, createMessageRequest)
    if (queryMessagesRequest) return queryMessages(this.session.userId, queryMessagesRequest)
    if (!deleteSessionRequest) return { code: INVALID_REQUEST }
    this.session = undefined
    return { code: OK }
  }

  private createSession({ userId = '', password = '' }: NonNullable<Request['createSessionRequest']>): Answer {
    if (this.session) return { code: SESSION_EXISTS }
    this.session = sessionOf(userId, password)
    if (!this.session) return { code: AUTHENTICATION_FAILED }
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
  },
  on: {
    'chat.message'({ message, groupId, to }) {
      const createMessageRequest = { messageId: message.id, ...addressed(message, groupId, to) }
      for (const line of lines) {
        if (!line.session || !to.includes(line.session.userId)) continue
        line.notify({ requesterId: message.senderId, relayedRequest: { createMessageRequest } })
      }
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
  seed: () => lines.forEach((line) => line.close()),
})
