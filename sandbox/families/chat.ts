/*
 * Keeps the chats between buyers, shops and the platform in db.chat and serves the buyer's routes
 * for them. Members are known by messaging ids, which userIdOf hands out and ownerOf traces back
 * to a buyer, a shop or the platform. Outside the seed, new messages here go through post, which
 * numbers and stores them, moves the sender's read mark and emits chat.message. A buyer's message
 * may also schedule an automatic answer, which comes back through post. Sessions are issued by a
 * route, looked up by sessionOf and dropped when their login is revoked.
 */
import { randomBytes } from 'node:crypto'
import {
  clock,
  DAY,
  db,
  defineFamily,
  emit,
  HOUR,
  name,
  named,
  newId,
  origin,
  page,
  picture,
  Refusal,
  SECOND,
} from '../kit'
import type { Call } from '../kit'
import { seedConversations } from '../seed/conversations'
import { cardOf } from './chatCards'
import { buyer, tokenOf } from './login'
import { showTo } from './media'
import { shop } from './shop'

/** What a message says: its text, and a card, picture or video in a record. */
export interface Content {
  text: string
  records: Uint8Array[]
}
export interface ChatMessage extends Content {
  id: string
  senderId: string
  time: number
  /** counts the conversation's messages from 1 */
  sequenceId: number
}
interface Conversation {
  id: string
  /** with a shop, another buyer or the platform */
  conversationType: 1 | 2 | 4
  /** "" between two users */
  groupId: string
  /** messaging ids, the one who began it first */
  members: string[]
  createdTime: number
  /** oldest first */
  messages: ChatMessage[]
  /** the last message that each member has read */
  read: Map<string, ChatMessage>
}
/** A buyer's ticket for the messaging gateway. */
export interface ChatSession {
  userId: string
  token: string
  expires: number
  /** the login with which it ends */
  loginToken: string
}
interface ChatState {
  conversations: Conversation[]
  sessions: Map<string, ChatSession>
  /** messaging ids by buyer, by shop and of the platform */
  userIds: Map<string, string>
  autoReply: boolean
}
declare module '../kit' {
  interface Events {
    /** a new message, for the other members of its conversation; `groupId` is "" between two users */
    'chat.message': { message: ChatMessage; groupId: string; to: string[] }
  }
  interface Db {
    chat: ChatState
  }
}

const PLATFORM = 'platform'
const SESSION_LIVES = 2 * HOUR
const REPLY_TIME = 1.5 * SECOND

/**
 * Hands out an id at the first request and the same one from then on, so even asking for the id of
 * an unknown owner stores an entry.
 */
function userIdOf(owner: string): string {
  const id = db.chat.userIds.get(owner) ?? newId()
  db.chat.userIds.set(owner, id)
  return id
}
/**
 * Searches the map backwards, by value; an unknown id gives "", which the lookups of shops and
 * buyers then receive.
 */
export const ownerOf = (userId: string) => [...db.chat.userIds].find(([, id]) => id === userId)?.[0] ?? ''

const ofUser = (userId: string) => db.chat.conversations.filter(({ members }) => members.includes(userId))

/** The user's conversations with these groups, or with these other users. */
export function conversationsWith(userId: string, ids: string[], inGroups: boolean): Conversation[] {
  // A conversation in a group is found by its groupId alone, never by its members. Among the
  // others the user's own id is skipped, since it is a member of them all and would match each
  // one.
  return ofUser(userId).filter(({ groupId, members }) =>
    inGroups ? ids.includes(groupId) : !groupId && members.some((id) => id !== userId && ids.includes(id)),
  )
}

/**
 * The token alone is not enough: it must have been issued to this user. A session ends at the very
 * moment of `expires`, not after it.
 */
export function sessionOf(userId: string, token: string): ChatSession | undefined {
  const session = db.chat.sessions.get(token)
  return session?.userId === userId && session.expires > clock.now() ? session : undefined
}

/** Stores a message and tells the gateway whom to bring it to. */
export function post(conversation: Conversation, senderId: string, { text, records }: Content): ChatMessage {
  // Counts on from the last message, not from the array's length, because recall removes messages:
  // after 1, 2, 3 without the 2, the next is 4, where length + 1 would give 3 twice.
  const sequenceId = (conversation.messages.at(-1)?.sequenceId ?? 0) + 1
  const message = { id: newId(), senderId, text, records, time: clock.now(), sequenceId }
  conversation.messages.push(message)
  const { objectKey } = fieldsOf(records)
  // Done before the emit below, so showTo has run for each member by the time a listener hears of
  // the picture.
  if (objectKey) conversation.members.forEach((id) => showTo(ownerOf(id), String(objectKey)))
  conversation.read.set(senderId, message)
  const to = conversation.members.filter((id) => id !== senderId)
  emit('chat.message', { message, groupId: conversation.groupId, to })
  // An automatic answer comes back through here with the shop or the platform as its sender. This
  // check keeps it from scheduling an answer to itself, and so on without end.
  if (buyer(ownerOf(senderId))) replyLater(conversation, message)
  return message
}

/** A message of one of the user's conversations. */
export function messageOf(userId: string, messageId: string) {
  for (const conversation of ofUser(userId)) {
    const message = conversation.messages.find(({ id }) => id === messageId)
    if (message) return { conversation, message }
  }
  return undefined
}
/**
 * Changes the stored object in place, so the conversation's list and the read marks see the new
 * content while id, time and sequenceId stay.
 */
export const rewrite = (message: ChatMessage, content: Content): void => void Object.assign(message, content)
/**
 * A read mark may still point at the recalled message; its sequenceId goes on serving view as the
 * limit for unreadCount.
 */
export function recall(conversation: Conversation, message: ChatMessage): void {
  conversation.messages = conversation.messages.filter((one) => one !== message)
}

/** Shops and the platform answer by themselves, other buyers don't. */
function replyLater(conversation: Conversation, { text, records }: ChatMessage) {
  // The second member is the side that was written to first, here the shop or the platform, as
  // buyers begin these conversations.
  const [, other] = conversation.members
  if (!db.chat.autoReply || !other || conversation.conversationType === 2) return
  const answer = records.length ? `已收到您发来的${text}，马上为您查看。` : '您好，消息已收到，请稍等，马上为您处理。'
  // autoReply was checked when the buyer wrote, so switching it off within these 1.5 seconds
  // doesn't hold back an answer already scheduled.
  clock.at(clock.now() + REPLY_TIME, () => post(conversation, other, { text: answer, records: [] }))
}

/** What the message's record holds, if it is readable at all. */
function fieldsOf([record]: readonly Uint8Array[]): Record<string, unknown> {
  try {
    return record ? JSON.parse(Buffer.from(record).toString()) : {}
  } catch {
    return {}
  }
}
/** 1 for a text. */
const typeOf = ({ records }: Content): number => Number(fieldsOf(records).messageType) || 1

const iso = (time?: number) => (time === undefined ? '' : new Date(time).toISOString())

/**
 * Tells the client where to send: to the group if there is one, otherwise to the other member.
 */
function target({ groupId, members }: Conversation, userId: string) {
  return groupId ? { pelkoGroupId: groupId } : { peerPelkoUserId: members.find((id) => id !== userId) }
}

/** A conversation as one of its members sees it. */
function view(conversation: Conversation, userId: string) {
  const { id, conversationType, messages, read } = conversation
  const last = messages.at(-1)
  // Undefined until the member has read something; the limit is then 0 and all messages of the
  // other side count as unread. With message 3 read and 4 and 5 from the other side, unreadCount
  // is 2.
  const lastRead = read.get(userId)
  const [title, avatar] = face(conversation, userId)
  return {
    id,
    conversationType,
    transportType: conversation.groupId ? 2 : 1,
    ...target(conversation, userId),
    title,
    avatar,
    lastMessageId: last?.id ?? '',
    lastMessageType: last && typeOf(last),
    lastMessagePreview: last?.text ?? '',
    lastMessageTime: iso(last?.time),
    lastReadMessageId: lastRead?.id ?? '',
    lastReadTime: iso(lastRead?.time),
    unreadCount: messages.filter((one) => one.sequenceId > (lastRead?.sequenceId ?? 0) && one.senderId !== userId)
      .length,
  }
}

function face({ members }: Conversation, userId: string): [title: string, avatar: string] {
  // The other side's id leads to its owner, who is tried as a shop, then as the platform, then as
  // a buyer.
  const owner = ownerOf(members.find((id) => id !== userId) ?? '')
  const found = shop(owner)
  if (found) return [found.shopName, found.shopLogo]
  if (owner === PLATFORM) return ['平台客服', picture({ shape: 'avatar', icons: ['headphone'], tone: 'peach' })]
  const other = buyer(owner)
  return [other?.nickname ?? '已注销用户', other?.avatar ?? '']
}

/** The conversation of two, begun when there is none. */
function between(own: string, conversationType: Conversation['conversationType'], other: string): Conversation {
  const [userId, otherId] = [userIdOf(own), userIdOf(other)]
  // Matches by members alone, so two parties share one conversation whoever began it, and
  // conversationType counts only when a new one is made.
  let found = ofUser(userId).find(({ members }) => members.includes(otherId))
  if (!found) {
    found = {
      id: newId(),
      conversationType,
      groupId: conversationType === 1 ? newId() : '',
      members: [userId, otherId],
      createdTime: clock.now(),
      messages: [],
      read: new Map(),
    }
    db.chat.conversations.push(found)
  }
  return found
}
const begin = (c: Call, conversationType: Conversation['conversationType'], other: string) =>
  view(between(c.buyer.id, conversationType, other), userIdOf(c.buyer.id))

/** Refuses what is not the buyer's. */
export function ownConversation(c: Call): { conversation: Conversation; userId: string } {
  const userId = userIdOf(c.buyer.id)
  // Searches the user's own conversations only, so another's id is refused in the same words as
  // one that doesn't exist.
  const conversation = ofUser(userId).find(({ id }) => id === c.text('id'))
  if (!conversation) throw new Refusal('会话不存在')
  return { conversation, userId }
}

/**
 * A conversation without messages is placed by its creation, so a newly begun one comes up first
 * in the list.
 */
const lastTime = ({ messages, createdTime }: Conversation) => messages.at(-1)?.time ?? createdTime

/** A picture as the other side sends one. */
function imageOf(objectKey: string): Content {
  // fieldsOf reads this back from the record: objectKey makes post call showTo, and messageType
  // becomes the lastMessageType in view.
  const image = { messageType: 2, version: 1, provider: 'ali-oss', objectKey, name: '图片.svg', preview: '[图片]' }
  const fields = { ...image, mediaType: 'image/svg+xml', size: 20_000, width: 900, height: 900 }
  return { text: image.preview, records: [Buffer.from(JSON.stringify(fields))] }
}

export default defineFamily({
  name: 'chat',
  after: ['login', 'shop', 'catalog', 'order', 'review', 'invoice', 'aftersale'], // order cards tell of all of them
  routes: {
    'POST apis/im/buyer/chat/session'(c, db) {
      const session = {
        userId: userIdOf(c.buyer.id),
        token: randomBytes(24).toString('base64url'),
        expires: clock.now() + SESSION_LIVES,
        loginToken: tokenOf(c.request.headers),
      }
      db.chat.sessions.set(session.token, session)
      // replace changes just the first "http", which turns http: into ws: and https: into wss:.
      return {
        pelkoUserId: session.userId,
        token: session.token,
        gatewayUrl: `${origin().replace('http', 'ws')}/im`,
        expiresAt: iso(session.expires),
        serverTime: iso(clock.now()),
      }
    },
    'POST apis/im/buyer/chat/conversations/merchant'(c) {
      // Checked before begin, which would otherwise store an id and a conversation for a shop that
      // doesn't exist.
      if (!shop(c.text('shopId'))) throw new Refusal('店铺不存在')
      return begin(c, 1, c.text('shopId'))
    },
    'POST apis/im/buyer/chat/conversations/recruit'(c) {
      const peer = c.text('peerBuyerId')
      // Buyers can't write to themselves: with both ids equal, between would take the first
      // conversation they have with anyone.
      if (!buyer(peer) || peer === c.buyer.id) throw new Refusal('暂时无法联系对方')
      return begin(c, 2, peer)
    },
    'POST apis/im/buyer/chat/conversations/platform-support': (c) => begin(c, 4, PLATFORM),
    'POST apis/im/buyer/chat/conversations/page'(c) {
      const userId = userIdOf(c.buyer.id)
      // ofUser returns a new array, so sorting it leaves the stored order alone. Only the page's
      // conversations are then turned into views.
      const newestFirst = ofUser(userId).sort((a, b) => lastTime(b) - lastTime(a))
      const found = page(c, newestFirst)
      return { ...found, list: found.list.map((conversation) => view(conversation, userId)) }
    },
    'GET apis/im/buyer/chat/conversations/:id'(c) {
      const { conversation, userId } = ownConversation(c)
      const owners = conversation.members.map(ownerOf)
      const withShop = owners.map(shop).find(Boolean)
      const peer = owners.map(buyer).find((one) => one && one.id !== c.buyer.id)
      return {
        ...view(conversation, userId),
        shopId: withShop?.id ?? '',
        shopName: withShop?.shopName ?? '',
        shopLogo: withShop?.shopLogo ?? '',
        buyerPelkoUserId: userId,
        buyerNickname: c.buyer.nickname,
        buyerAvatar: c.buyer.avatar,
        peerBuyerNickname: peer?.nickname ?? '',
        peerBuyerAvatar: peer?.avatar ?? '',
      }
    },
    'POST apis/im/buyer/chat/conversations/:id/prepare-send'(c) {
      const { conversation, userId } = ownConversation(c)
      return { conversationId: conversation.id, readyToSend: 1, ...target(conversation, userId) }
    },
    'POST apis/im/buyer/chat/conversations/:id/read'(c) {
      const { conversation, userId } = ownConversation(c)
      const message = conversation.messages.find(({ id }) => id === c.text('messageId'))
      if (!message) throw new Refusal('消息不存在')
      // The mark moves only forward: a late report of message 3 after message 5 changes nothing.
      if (message.sequenceId > (conversation.read.get(userId)?.sequenceId ?? 0)) conversation.read.set(userId, message)
    },
  },
  controls: {
    /** `card`: a product, a shop's part of an order or an after-sales case; `image`: the key of a picture */
    'chat.say { conversationId, text?, card?, image? }'(args, db) {
      const conversation = db.chat.conversations.find(({ id }) => id === args.text('conversationId'))
      // Speaks as the second member, the one who didn't begin the conversation. An image goes
      // before a card, and a card before the text.
      const other = conversation?.members[1]
      if (!other) throw new Refusal(`no conversation ${args.text('conversationId')}`)
      const text = args.text('text', '您好，请问有什么可以帮您？')
      if (args.has('image')) return post(conversation, other, imageOf(args.text('image'))).id
      return post(conversation, other, args.has('card') ? cardOf(args.text('card')) : { text, records: [] }).id
    },
    'chat.autoReply { on }'(args, db) {
      db.chat.autoReply = args.flag('on')
    },
  },
  on: {
    'login.revoked'({ token }, db) {
      // A login may have fetched several sessions, so the search doesn't stop at the first. A Map
      // allows deleting entries while it is iterated.
      for (const session of db.chat.sessions.values()) {
        if (session.loginToken === token) db.chat.sessions.delete(session.token)
      }
    },
  },
  seed(db) {
    db.chat = { conversations: [], sessions: new Map(), userIds: new Map(), autoReply: true }
    for (const { label, type, other, lines, unread = 0 } of seedConversations()) {
      const conversation = between(named('demo'), type, other)
      name(label, conversation.id)
      const [buyerId = '', otherId = ''] = conversation.members
      // Stored directly rather than through post, which would stamp the current time, emit events
      // and schedule answers.
      lines.forEach(([who, ago, what], i) => {
        const content = typeof what === 'string' ? { text: what, records: [] } : what
        const senderId = who === '→' ? buyerId : otherId
        const message = { id: newId(), senderId, ...content, time: clock.now() - ago, sequenceId: i + 1 }
        conversation.messages.push(message)
        // Marks all but the last `unread` lines as read: with 5 lines and unread 2, the mark stops
        // at i = 2, the third message.
        if (i < lines.length - unread) conversation.read.set(buyerId, message)
      })
      // between set the current time; the creation is moved back so that it doesn't come after the
      // first message.
      conversation.createdTime = conversation.messages[0]?.time ?? clock.now() - 8 * DAY
    }
  },
})
