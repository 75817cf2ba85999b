/*
 * Describes the wire form of messages, conversations and the requests about them, for the codec to
 * write and read. The number beside a field identifies it in the bytes, so it has to stay as it is
 * while names are free of the wire. A plain field must be given and is left out of the bytes when
 * zero or false; an optional one may be missing but travels even at zero. 64-bit integers are held
 * as decimal text.
 */
import { bool, bytes, int32, int64, list, map, message, optional, packed, plain, string } from './wire'
import type { RecordOf } from './wire'

/** Messages and conversations. */

export const PrivateConversation = message({
  ownerId: plain(1, int64),
  targetId: plain(2, int64),
  readDate: plain(3, int64),
})

export const GroupConversation = message({
  groupId: plain(1, int64),
  memberIdToReadDate: map(2, int64, int64),
})

export const Conversations = message({
  privateConversations: list(1, PrivateConversation),
  groupConversations: list(2, GroupConversation),
})

export type Message = RecordOf<typeof Message>
export const Message = message({
  id: optional(1, int64),
  deliveryDate: optional(2, int64),
  modificationDate: optional(3, int64),
  text: optional(4, string),
  senderId: optional(5, int64),
  groupId: optional(6, int64),
  isSystemMessage: optional(7, bool),
  recipientId: optional(8, int64),
  records: list(9, bytes),
  sequenceId: optional(10, int32),
  preMessageId: optional(11, int64),
})

export const Messages = message({ messages: list(1, Message) })

export const MessagesWithTotal = message({
  total: plain(1, int32),
  isGroupMessage: plain(2, bool),
  fromId: plain(3, int64),
  messages: list(4, Message),
})

export const MessagesWithTotalList = message({ messagesWithTotalList: list(1, MessagesWithTotal) })

/**
 * A packed list is written even when empty, so a request without ids is 0A 00 12 00.
 */
export const QueryConversationsRequest = message({
  targetIds: packed(1, int64),
  groupIds: packed(2, int64),
})

/**
 * A readDate of zero leaves no bytes and reads back as '0'.
 */
export const UpdateConversationRequest = message({
  targetId: optional(1, int64),
  groupId: optional(2, int64),
  readDate: plain(3, int64),
})

export const UpdateTypingStatusRequest = message({
  isGroupMessage: plain(1, bool),
  toId: plain(2, int64),
})

export const CreateMessageRequest = message({
  messageId: optional(1, int64),
  isSystemMessage: optional(2, bool),
  groupId: optional(3, int64),
  recipientId: optional(4, int64),
  deliveryDate: optional(5, int64),
  text: optional(6, string),
  records: list(7, bytes),
  burnAfter: optional(8, int32),
  preMessageId: optional(9, int64),
})

/**
 * The filters are optional so that a false one is sent and differs from one not set; withTotal is
 * plain, so its false is simply absent.
 */
export const QueryMessagesRequest = message({
  ids: packed(1, int64),
  areGroupMessages: optional(2, bool),
  areSystemMessages: optional(3, bool),
  fromIds: packed(4, int64),
  deliveryDateStart: optional(5, int64),
  deliveryDateEnd: optional(6, int64),
  maxCount: optional(7, int32),
  withTotal: plain(8, bool),
  descending: optional(9, bool),
})

export const UpdateMessageRequest = message({
  messageId: plain(1, int64),
  text: optional(2, string),
  records: list(3, bytes),
  recallDate: optional(4, int64),
})
