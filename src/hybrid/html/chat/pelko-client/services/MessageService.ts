/*
 * Turns sends, recalls and queries into gateway requests through the driver, and turns the
 * driver's notifications into messages for listeners. Sends and updates have their arguments
 * checked first; a private method then wraps the request and converts the answer into a Response.
 * An incoming create request is reshaped into a message, given an addition with mentions and
 * recalled ids, and handed to the listeners. The static record builders make bytes that callers
 * pass as records when they send. Mentions are looked for only after enableMention has been
 * called.
 */
import { now } from '@/host/clock'
import type { Message as WireMessage } from '../codec/chat'
import type { PelkoNotificationData, PelkoRequest } from '../codec/envelopes'
import { AudioFile, File, ImageFile, VideoFile } from '../codec/storage'
import { UserLocation } from '../codec/user'
import type { NotificationCopy } from '../driver/DriverMessageService'
import type { PelkoDriver } from '../driver/PelkoDriver'
import { BuiltinSystemMessageType } from '../enums'
import { Response } from '../Response'
import { ResponseError } from '../ResponseError'
import { uniqueArray } from '../util/CollectionUtil'
import { getDateTimeStr } from '../util/DataParser'
import { Listeners } from '../util/Listeners'
import { getLongOrThrow, transformOrEmpty, type BytesByPosition, type Plain } from '../util/NotificationUtil'
import { areAllFalsy, isFalsy, throwIfAnyFalsy } from '../util/Validator'
import type { UserService } from './UserService'

type Id = string | number

/** A message as the client's users get it. A field that the gateway didn't send has no value. */
export type Message = Partial<Plain<WireMessage>>
export type MessagesWithTotal = Plain<
  NonNullable<PelkoNotificationData['messagesWithTotalList']>['messagesWithTotalList'][number]
>

export interface MessageAddition {
  /** Whether the message mentions the logged-in user. */
  isMentioned: boolean
  /**
   * Empty while mention detection is off, so an empty list doesn't prove that the text holds no
   * mention.
   */
  mentionedUserIds: string[]
  /**
   * Filled from the records of a recall notice and empty for other messages.
   */
  recalledMessageIds: string[]
}

export type MentionedUserIdsParser = (message: Message) => string[]

interface SendOptions {
  isGroupMessage?: boolean
  /** The user, or the group. */
  targetId: Id
  deliveryDate?: Date
  text?: string
  records?: Uint8Array[]
  burnAfter?: number
  preMessageId?: Id
}

export interface QueryMessagesOptions {
  ids?: Id[]
  areGroupMessages?: boolean
  areSystemMessages?: boolean
  fromIds?: Id[]
  deliveryDateStart?: Date
  deliveryDateEnd?: Date
  /**
   * When absent, queryMessages asks for 50 and queryMessagesWithTotal for 1; a given 0 is sent as
   * it is.
   */
  maxCount?: number
  descending?: boolean
}

/** The bytes of a file, however they are held. */
type FileData = ArrayLike<number> | ArrayBuffer

interface MediaDescription {
  url: string
  duration?: number
  format?: string
  size?: number
}

export class MessageService {
  /**
   * Has to stand above the next two fields: initializers run in order, and both read from it.
   */
  private readonly messageListeners = new Listeners<[message: Message, addition: MessageAddition]>()
  readonly addMessageListener = this.messageListeners.add
  readonly removeMessageListener = this.messageListeners.remove
  /**
   * Doubles as the switch for mention detection: undefined means off, and no method here sets it
   * back to that.
   */
  private mentionedUserIdsParser?: MentionedUserIdsParser

  constructor(
    private readonly driver: PelkoDriver,
    private readonly userService: UserService,
  ) {
    // The arrow function keeps "this" bound to the service when the driver calls back.
    driver.addNotificationListener((notification) => this.onNotification(notification))
  }

  /** Answers the id of the new message. */
  async sendMessage(options: SendOptions): Promise<Response<string>> {
    const { targetId, deliveryDate, text, records, burnAfter, preMessageId } = options
    if (isFalsy(targetId)) return ResponseError.notFalsyPromise('targetId')
    // Either text or records is enough; with neither, the call ends before the driver is reached.
    if (areAllFalsy(text, records)) {
      return ResponseError.illegalParamPromise('text and records must not all be null')
    }
    return this.createMessage({
      ...toTarget(options),
      deliveryDate: getDateTimeStr(deliveryDate),
      text,
      records,
      burnAfter,
      preMessageId,
    })
  }

  /** Answers the id of the new message. */
  async forwardMessage(options: { messageId: Id; isGroupMessage?: boolean; targetId: Id }): Promise<Response<string>> {
    const { messageId, targetId } = options
    if (isFalsy(messageId)) return ResponseError.notFalsyPromise('messageId')
    if (isFalsy(targetId)) return ResponseError.notFalsyPromise('targetId')
    // Neither text nor records go out, so the content has to come from the message that messageId
    // names.
    return this.createMessage({ ...toTarget(options), messageId })
  }

  async updateSentMessage(options: { messageId: Id; text?: string; records?: Uint8Array[] }): Promise<Response<null>> {
    const { messageId, text, records } = options
    if (isFalsy(messageId)) return ResponseError.notFalsyPromise('messageId')
    // With nothing to change, the call succeeds without a request to the gateway.
    if (areAllFalsy(text, records)) return Response.nullValue()
    return this.updateMessage({ messageId, text, records })
  }

  /**
   * A recall is an update that carries a recallDate in place of new content. Without a given date
   * the host's clock supplies the current time.
   */
  async recallMessage({ messageId, recallDate }: { messageId: Id; recallDate?: Date }): Promise<Response<null>> {
    if (isFalsy(messageId)) return ResponseError.notFalsyPromise('messageId')
    return this.updateMessage({ messageId, recallDate: getDateTimeStr(recallDate ?? new Date(now())) })
  }

  async queryMessages(options: QueryMessagesOptions = {}): Promise<Response<Message[]>> {
    const answer = await this.query(options, { maxCount: 50, withTotal: false })
    return Response.fromNotification(answer, ({ messages }) => transformOrEmpty(messages?.messages))
  }

  /** The messages of each sender or group, with their total. */
  async queryMessagesWithTotal(options: QueryMessagesOptions = {}): Promise<Response<MessagesWithTotal[]>> {
    const answer = await this.query(options, { maxCount: 1, withTotal: true })
    return Response.fromNotification(answer, ({ messagesWithTotalList }) =>
      transformOrEmpty(messagesWithTotalList?.messagesWithTotalList),
    )
  }

  private async createMessage(createMessageRequest: PelkoRequest['createMessageRequest']): Promise<Response<string>> {
    return Response.fromNotification(await this.driver.send({ createMessageRequest }), getLongOrThrow)
  }

  private async updateMessage(updateMessageRequest: PelkoRequest['updateMessageRequest']): Promise<Response<null>> {
    return Response.fromNotification(await this.driver.send({ updateMessageRequest }))
  }

  /**
   * Both kinds of query share this request and differ in withTotal and in the default for
   * maxCount. The callers can't set withTotal, because it decides which field of the answer they
   * read afterwards. An absent descending is sent as an explicit false.
   */
  private query(options: QueryMessagesOptions, defaults: { maxCount: number; withTotal: boolean }) {
    const { ids, areGroupMessages, areSystemMessages, fromIds, deliveryDateStart, deliveryDateEnd } = options
    return this.driver.send({
      queryMessagesRequest: {
        ids,
        areGroupMessages,
        areSystemMessages,
        fromIds,
        deliveryDateStart: getDateTimeStr(deliveryDateStart),
        deliveryDateEnd: getDateTimeStr(deliveryDateEnd),
        maxCount: options.maxCount ?? defaults.maxCount,
        descending: options.descending === true,
        withTotal: defaults.withTotal,
      },
    })
  }

  /** Without a parser of its own it finds the tokens "@{42}". */
  enableMention(parser?: MentionedUserIdsParser): void {
    // A given parser wins, then one set earlier, then the default. Calling this again without an
    // argument therefore keeps a custom parser.
    this.mentionedUserIdsParser =
      parser ?? this.mentionedUserIdsParser ?? MessageService.DEFAULT_MENTIONED_USER_IDS_PARSER
  }

  isMentionEnabled(): boolean {
    return !!this.mentionedUserIdsParser
  }

  /**
   * Captures the digits between the braces and drops repeats: "@{42} hi @{7} @{42}" gives the ids
   * "42" and "7". They stay strings, and a message without text gives an empty list.
   */
  static readonly DEFAULT_MENTIONED_USER_IDS_PARSER: MentionedUserIdsParser = ({ text }) =>
    uniqueArray(Array.from((text ?? '').matchAll(/@\{(\d+)\}/g), ([, id = '']) => id))

  private onNotification({ relayedRequest, requesterId }: NotificationCopy): void {
    // Without listeners the parsing is skipped altogether. Relayed requests other than new
    // messages are left to other subscribers of the driver.
    if (this.messageListeners.isEmpty || !relayedRequest?.createMessageRequest) return
    const message = MessageService._createMessageRequest2Message(relayedRequest.createMessageRequest, requesterId)
    this.messageListeners.call([message, this._parseMessageAddition(message)])
  }

  /**
   * The sender is taken from the notification's requesterId, since the fields read from the
   * request name only the group or the recipient. The request's messageId becomes the id of the
   * message.
   */
  static _createMessageRequest2Message(
    request: NonNullable<NonNullable<NotificationCopy['relayedRequest']>['createMessageRequest']>,
    requesterId: NotificationCopy['requesterId'],
  ): Message {
    const { messageId, isSystemMessage, deliveryDate, text, records, groupId, recipientId } = request
    return { id: messageId, isSystemMessage, deliveryDate, text, records, senderId: requesterId, groupId, recipientId }
  }

  private _parseMessageAddition(message: Message): MessageAddition {
    const mentionedUserIds = this.mentionedUserIdsParser?.(message) ?? []
    // Read anew for each message, so a change of the logged-in user takes effect with the next
    // one.
    const { userId } = this.userService.userInfo
    // The comparison is strict: a custom parser must return ids in the same type and spelling as
    // userId, or isMentioned stays false.
    return {
      isMentioned: mentionedUserIds.some((id) => id === userId),
      mentionedUserIds,
      recalledMessageIds: readRecalledIds(message),
    }
  }

  static generateLocationRecord(options: {
    latitude: number
    longitude: number
    details?: Record<string, string>
  }): Uint8Array {
    const { latitude, longitude, details } = options
    throwIfAnyFalsy(latitude, longitude)
    return UserLocation.toBytes({ latitude, longitude, details })
  }

  /**
   * A description refers to audio stored elsewhere by its url, which is required; the other fields
   * may be missing. The variant by data puts the bytes themselves into the record. The video,
   * image and file builders follow the same split.
   */
  static generateAudioRecordByDescription({ url, duration, format, size }: MediaDescription): Uint8Array {
    throwIfAnyFalsy(url)
    return AudioFile.toBytes({ description: { url, duration, format, size } })
  }
  static generateAudioRecordByData({ data }: { data: FileData }): Uint8Array {
    return AudioFile.toBytes({ data: toBytes(data) })
  }

  static generateVideoRecordByDescription({ url, duration, format, size }: MediaDescription): Uint8Array {
    throwIfAnyFalsy(url)
    return VideoFile.toBytes({ description: { url, duration, format, size } })
  }
  static generateVideoRecordByData({ data }: { data: FileData }): Uint8Array {
    return VideoFile.toBytes({ data: toBytes(data) })
  }

  /**
   * An image has two sizes, fileSize and imageSize, where the other kinds have a single size,
   * hence its own option type.
   */
  static generateImageRecordByDescription(options: {
    url: string
    fileSize?: number
    imageSize?: number
    original?: boolean
  }): Uint8Array {
    const { url, fileSize, imageSize, original } = options
    throwIfAnyFalsy(url)
    return ImageFile.toBytes({ description: { url, fileSize, imageSize, original } })
  }
  static generateImageRecordByData({ data }: { data: FileData }): Uint8Array {
    return ImageFile.toBytes({ data: toBytes(data) })
  }

  static generateFileRecordByDescription({ url, format, size }: Omit<MediaDescription, 'duration'>): Uint8Array {
    throwIfAnyFalsy(url)
    return File.toBytes({ description: { url, format, size } })
  }
  /** Its name ends in "Date", unlike those of its sisters: callers know it so. */
  static generateFileRecordByDate({ data }: { data: FileData }): Uint8Array {
    return File.toBytes({ data: toBytes(data) })
  }
}

/**
 * Sets just one of the two target fields: id 7 becomes groupId 7 with the group flag, and
 * recipientId 7 without it.
 */
const toTarget = ({ isGroupMessage, targetId }: { isGroupMessage?: boolean; targetId: Id }) =>
  isGroupMessage ? { groupId: targetId } : { recipientId: targetId }

function toBytes(data: FileData): Uint8Array {
  throwIfAnyFalsy(data)
  // An ArrayBuffer is wrapped without a copy, so later changes to it show in the result. An array
  // or typed array is copied, with each number reduced to a byte: 300 becomes 44.
  return new Uint8Array(data)
}

/** A recall notice holds its kind in the first record and a recalled id in each further one. */
function readRecalledIds({ isSystemMessage, records }: Message): string[] {
  // Without records, kind is undefined and ids is empty, which the optional access below
  // tolerates.
  const [kind, ...ids] = records ?? []
  // Both conditions are needed: an ordinary message may happen to start with the same byte, and
  // other system messages have a different kind.
  return isSystemMessage && kind?.[0] === BuiltinSystemMessageType.RECALL_MESSAGE ? ids.map(readInt64) : []
}

/** Signed, its highest byte first. */
function readInt64(bytes: BytesByPosition): string {
  let value = 0n
  // Each step moves the value up one byte and adds the next: 0, 0, 0, 0, 0, 0, 1, 2 gives 1 * 256
  // + 2 = 258. A missing byte counts as 0. BigInt keeps ids beyond 2^53 exact.
  for (let i = 0; i < 8; i++) value = (value << 8n) | BigInt(bytes[i] ?? 0)
  // Reads the top bit as the sign, so eight bytes of 255 give "-1".
  return String(BigInt.asIntN(64, value))
}
