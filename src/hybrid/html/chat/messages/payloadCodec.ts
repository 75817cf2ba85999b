/*
 * Turns payloads into the record that travels with a message and reads such records back. Decoding
 * takes the bytes in several shapes, parses the JSON, settles type and version, and hands the
 * fields to the reader for that type. The readers throw Degraded with a reason when something
 * needed is missing; decodeMessagePayload catches it, logs the reason and returns an unsupported
 * payload. Encoding does throw to its caller: for kinds that are only received, and for order and
 * after-sales cards without their ids.
 */
import { toText } from '@/base/values'
import { log } from '@/host/log'
import { normalizeChatId } from '@/shared/chat/chatScenes'
import { httpsMediaUrl } from '../base/addresses'
import { parseLosslessJson } from '../base/losslessJson'
import type { BytesByPosition } from '../pelko-client/util/NotificationUtil'
import {
  messageTypeOf,
  type AftersaleCardPayload,
  type ChatMessageType,
  type ChatPayload,
  type OrderCardPayload,
  type ProductCardPayload,
  type UnsupportedPayload,
} from './payloads'

/**
 * Everything but a plain text travels as one record beside the message's text: a JSON object with the payload's fields,
 * its type and the version 1. Merchants and other buyers write the same, in several older forms too.
 */
export type PayloadDegradeReason =
  | 'record-count'
  | 'record-bytes'
  | 'record-object'
  | 'unsupported-version'
  | 'missing-version'
  | 'image'
  | 'unsupported-image-provider'
  | 'video'
  | 'remote-media'
  | 'product-core'
  | 'order'
  | 'aftersale'
  | 'unsupported-message-type'
  | 'invalid-record'

class Degraded extends Error {
  constructor(readonly reason: PayloadDegradeReason) {
    super(reason)
  }
}

export function encodeMessagePayload(payload: ChatPayload): Uint8Array[] {
  // The record names its type by messageType, so kind stays out; the readers set it again.
  const { kind, ...fields } = payload
  if (payload.kind === 'text') return []
  // A card of the older form can be shown with its empty orderId, but not sent on.
  if (payload.kind === 'order' && !(normalizeChatId(payload.orderId) && normalizeChatId(payload.subOrderId))) {
    throw new Error('订单 ID 不完整，无法发送订单卡片')
  }
  if (payload.kind === 'aftersale' && !normalizeChatId(payload.aftersaleId)) {
    throw new Error('售后单 ID 不完整，无法发送售后单卡片')
  }
  if (kind === 'unsupported' || kind === 'remote-image' || kind === 'remote-video') throw new Error('不支持发送此消息')
  const record = { messageType: messageTypeOf[kind], version: 1, ...fields }
  return [new TextEncoder().encode(JSON.stringify(record))]
}

const isByte = (value: unknown): value is number =>
  typeof value === 'number' && Number.isInteger(value) && value >= 0 && value <= 255

/** The bytes of a record, whatever form the way here has given them; undefined when they are none. */
export function recordBytes(value: unknown): Uint8Array | undefined {
  if (value instanceof Uint8Array) return value
  if (value instanceof ArrayBuffer) return new Uint8Array(value)
  // A view may cover only part of its buffer, so offset and length go along.
  if (ArrayBuffer.isView(value)) return new Uint8Array(value.buffer, value.byteOffset, value.byteLength)
  if (typeof value !== 'object' || value === null) return undefined
  const keys = Object.keys(value)
  // Integer keys come in ascending order, so the keys must be exactly 0, 1, 2 and so on: {0: 5, 1:
  // 6} passes, {1: 5} and {} don't.
  if (!Array.isArray(value) && (keys.length === 0 || keys.some((key, i) => key !== String(i)))) return undefined
  const bytes: unknown[] = Object.values(value)
  // Checked first because Uint8Array.from would silently wrap 256 to 0.
  return bytes.every(isByte) ? Uint8Array.from(bytes) : undefined
}

const unsupported = (preview = '不支持的消息'): UnsupportedPayload => ({ kind: 'unsupported', preview })

export interface DecodedMessage {
  messageType: ChatMessageType | 'unsupported'
  payload: ChatPayload
}

/** Never fails: what can't be read is shown as such, with the message's text. */
export function decodeMessagePayload(
  text: string,
  records: readonly (BytesByPosition | Uint8Array)[] = [],
  messageId?: string,
): DecodedMessage {
  if (!records.length) return { messageType: 1, payload: { kind: 'text', text } }
  if (records.length > 1) {
    warnDecodeFallback('record-count', messageId)
    return { messageType: 'unsupported', payload: unsupported(text) }
  }
  try {
    const payload = readRecord(recordBytes(records[0]), text)
    // A file record is read without failing and keeps type 3 here, although its payload is
    // unsupported; the type 'unsupported' is for records that failed.
    return { messageType: messageTypeOf[payload.kind], payload }
  } catch (failure) {
    // Anything else that was thrown, such as a syntax error of JSON.parse, counts as
    // invalid-record.
    warnDecodeFallback(failure instanceof Degraded ? failure.reason : 'invalid-record', messageId)
    return { messageType: 'unsupported', payload: unsupported(text || undefined) }
  }
}

function warnDecodeFallback(reason: PayloadDegradeReason, messageId = 'unknown'): void {
  log('warn', '[buyer-chat] message record degraded', { reason, messageId })
}

type Fields = Record<string, unknown>
const isObject = (value: unknown): value is Fields =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

const textOf = (value: unknown) => toText(value).trim()
const idOf = (value: unknown) => normalizeChatId(typeof value === 'number' || typeof value === 'string' ? value : '')
/** undefined when it is missing or no number */
const numberOf = (value: unknown) => {
  // null and '' come out as 0, because Number makes them so; only undefined counts as missing.
  const number = value === undefined ? NaN : Number(value)
  return Number.isFinite(number) ? number : undefined
}

function readRecord(bytes: Uint8Array | undefined, text: string): ChatPayload {
  if (!bytes) throw new Degraded('record-bytes')
  // Integers of up to 15 digits are exact as numbers, so the test below looks for 16 after a
  // colon; an id in quotes doesn't match and needs no special parsing.
  const json = new TextDecoder().decode(bytes)
  // some senders write ids as numbers, which would lead to another product or order when rounded
  const record = /:\s*\d{16}/.test(json) ? parseLosslessJson(json) : (JSON.parse(json) as unknown)
  if (!isObject(record)) throw new Degraded('record-object')
  // Some records wrap their fields in data; these win, so { id: '1', data: { id: '7' } } gives 7.
  // Type and version may stand at either level.
  const fields: Fields = { ...record, ...(isObject(record.data) && record.data) }

  const { messageType, kind } = fields
  // Records without messageType are known by kind. Anything else becomes NaN, which matches no
  // case below.
  const type = messageType === undefined ? (kind === 'image' ? 2 : kind === 'video' ? 6 : NaN) : Number(messageType)
  const version = fields.version ?? fields.v
  const hasVersion = textOf(version) !== ''
  if (hasVersion && Number(version) !== 1) throw new Degraded('unsupported-version')
  if (!hasVersion && type !== 4) throw new Degraded('missing-version') // older products came without

  switch (type) {
    // undefined from readRemoteMedia means that the record isn't remote and is read as an upload;
    // a remote one with bad fields throws instead.
    case 2:
    case 6:
      return readRemoteMedia(fields, type) ?? (type === 2 ? readImage(fields) : readVideo(fields))
    // Files aren't opened here: the preview is shown, and no warning is logged.
    case 3:
      return unsupported(textOf(fields.preview) || text || '[文件]')
    case 4:
      return readProduct(fields, text)
    case 5:
      return readOrder(fields)
    case 7:
      return readAftersale(fields, text)
  }
  throw new Degraded('unsupported-message-type')
}

function readRemoteMedia(fields: Fields, type: 2 | 6): ChatPayload | undefined {
  const url = fields.url ?? fields.accessUrl
  // A qiniu record goes on to readImage or readVideo, which accept no provider but ali-oss.
  if (fields.provider === 'qiniu' || !httpsMediaUrl(url)) return undefined
  const mediaType = textOf(fields.mediaType ?? fields.mime)
  const size = fields.size === undefined ? 0 : numberOf(fields.size)
  const family = type === 2 ? 'image/' : 'video/'
  // An absent media type or size is fine, the size being 0 then; a size that is no number or a
  // type of the other family is not.
  if ((mediaType && !mediaType.startsWith(family)) || size === undefined || size < 0) throw new Degraded('remote-media')
  const preview = textOf(fields.preview) || (type === 2 ? '[图片]' : '[视频]')
  return {
    kind: type === 2 ? 'remote-image' : 'remote-video',
    url,
    name: textOf(fields.name),
    mediaType,
    size,
    preview,
  }
}

function readImage(fields: Fields): ChatPayload {
  const [name, mediaType, objectKey] = [fields.name, fields.mediaType, fields.objectKey].map(textOf)
  const [size, width, height] = [fields.size, fields.width, fields.height].map(numberOf)
  // Completeness is checked before the provider, so a record that fails both is logged as image.
  if (!name || !mediaType || size === undefined || width === undefined || height === undefined) {
    throw new Degraded('image')
  }
  if (fields.provider !== 'ali-oss' || !objectKey) throw new Degraded('unsupported-image-provider')
  const preview = textOf(fields.preview) || '[图片]'
  return { kind: 'oss-image', provider: 'ali-oss', objectKey, name, mediaType, size, width, height, preview }
}

function readVideo(fields: Fields): ChatPayload {
  const [name = '', mediaType = '', objectKey = ''] = [fields.name, fields.mediaType, fields.objectKey].map(textOf)
  // -1 marks a missing size, since a size of 0 is let through.
  const size = numberOf(fields.size) ?? -1
  const [width = 0, height = 0, durationMillis = 0] = [fields.width, fields.height, fields.durationMillis].map(numberOf)
  const isComplete = fields.provider === 'ali-oss' && objectKey && name && mediaType.startsWith('video/')
  if (!isComplete || size < 0 || !(width > 0 && height > 0 && durationMillis > 0)) throw new Degraded('video')
  const preview = textOf(fields.preview) || '[视频]'
  return {
    kind: 'oss-video',
    provider: 'ali-oss',
    objectKey,
    name,
    mediaType,
    size,
    width,
    height,
    durationMillis,
    preview,
  }
}

function readProduct(fields: Fields, text: string): ProductCardPayload {
  // The second names are read only when the first is null or undefined; an empty id doesn't fall
  // back to spuId.
  const id = idOf(fields.id ?? fields.spuId)
  const spuName = textOf(fields.spuName ?? fields.productName)
  // A price of 0 is valid; a missing or unreadable one becomes -1 and is refused below.
  const minPrice = numberOf(fields.minPrice ?? fields.price) ?? -1
  if (!id || !spuName || minPrice < 0) throw new Degraded('product-core')
  return {
    kind: 'product',
    id,
    supplierId: idOf(fields.supplierId),
    shopId: idOf(fields.shopId),
    spuName,
    coverUrl: textOf(fields.coverUrl) || textOf(fields.imageUrl) || undefined,
    minPrice,
    status: numberOf(fields.status) ?? 0,
    preview: textOf(fields.preview) || text || `[商品] ${spuName}`,
  }
}

function readOrder(fields: Fields): OrderCardPayload {
  // Only a missing orderId makes a card older; an empty one is a newer card that is incomplete.
  const isOlder = fields.orderId === undefined
  const [itemCount, actualPayAmount, fulfillStatus] = [
    fields.itemCount,
    fields.actualPayAmount,
    fields.fulfillStatus,
  ].map(numberOf)
  // In the older form every text in this object but orderId must be filled, so a field added here
  // becomes compulsory for old cards. itemImage and the three numbers stay outside: the image may
  // be absent, and a number may be 0.
  const order = {
    kind: 'order',
    orderId: idOf(fields.orderId),
    subOrderId: idOf(fields.subOrderId),
    subOrderNo: textOf(fields.subOrderNo),
    orderNo: textOf(fields.orderNo),
    buyerId: idOf(fields.buyerId),
    supplierId: idOf(fields.supplierId),
    shopId: idOf(fields.shopId),
    shopName: textOf(fields.shopName),
    itemTitle: textOf(fields.itemTitle),
    createdTime: textOf(fields.createdTime),
    fulfillStatusName: textOf(fields.fulfillStatusName),
    preview: textOf(fields.preview),
  } as const
  // the older form has no way to the order, so it has to say everything itself
  const { orderId, ...rest } = order
  const isComplete = isOlder ? Object.values(rest).every(Boolean) : orderId && order.subOrderId && order.createdTime
  if (!isComplete || itemCount === undefined || actualPayAmount === undefined || fulfillStatus === undefined) {
    throw new Degraded('order')
  }
  return { ...order, itemImage: textOf(fields.itemImage) || undefined, itemCount, actualPayAmount, fulfillStatus }
}

function readAftersale(fields: Fields, text: string): AftersaleCardPayload {
  const [refundAmount, status, aftersaleType, quantity, itemCount] = [
    fields.refundAmount,
    fields.status,
    fields.aftersaleType,
    fields.quantity,
    fields.itemCount,
  ].map(numberOf)
  const aftersaleId = idOf(fields.aftersaleId)
  const aftersaleNo = textOf(fields.aftersaleNo)
  // The numbers are compared with undefined because 0 is a valid value for them.
  if (
    !aftersaleId ||
    !aftersaleNo ||
    refundAmount === undefined ||
    status === undefined ||
    aftersaleType === undefined ||
    quantity === undefined ||
    itemCount === undefined
  ) {
    throw new Degraded('aftersale')
  }
  // null is kept apart from 0, which numberOf would make of it.
  const { actualRefundAmount } = fields
  return {
    kind: 'aftersale',
    aftersaleId,
    aftersaleNo,
    refundAmount,
    status,
    aftersaleType,
    quantity,
    itemCount,
    actualRefundAmount: actualRefundAmount === null ? undefined : numberOf(actualRefundAmount),
    orderNo: textOf(fields.orderNo),
    subOrderId: idOf(fields.subOrderId),
    buyerId: idOf(fields.buyerId),
    supplierId: idOf(fields.supplierId),
    shopId: idOf(fields.shopId),
    shopName: textOf(fields.shopName),
    aftersaleTypeText: textOf(fields.aftersaleTypeText),
    statusText: textOf(fields.statusText),
    spuId: idOf(fields.spuId),
    skuId: idOf(fields.skuId),
    spuName: textOf(fields.spuName),
    skuSpec: textOf(fields.skuSpec),
    skuImage: textOf(fields.skuImage) || undefined,
    createdTime: textOf(fields.createdTime),
    preview: textOf(fields.preview) || text,
  }
}
