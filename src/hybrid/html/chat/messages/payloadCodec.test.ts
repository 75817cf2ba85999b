/*
 * Checks the record format in both directions: what is encoded comes back equal, older forms are
 * understood, and a record that can't be read ends as an unsupported payload with a logged reason.
 * The host's log is replaced before each test, so that reasons gathers what the decoder warns
 * about, and put back afterwards.
 */
import { afterEach, beforeEach, expect, it } from 'vitest'
import { replaceHost } from '@/host/testing'
import { decodeMessagePayload, encodeMessagePayload, recordBytes } from './payloadCodec'
import type { ChatPayload } from './payloads'

let reasons: unknown[]
let undo = () => {}
beforeEach(() => {
  reasons = []
  undo = replaceHost({
    log: { log: (_level, _text, detail) => void reasons.push((detail as { reason: string }).reason) },
  })
})
afterEach(() => undo())

const written = (record: unknown) => [new TextEncoder().encode(JSON.stringify(record))]
const read = (record: unknown, text = '') => decodeMessagePayload(text, written(record)).payload

const image = { provider: 'ali-oss', objectKey: 'chat/1.jpg', name: '1.jpg', mediaType: 'image/jpeg', size: 9 }
const product = { id: '7', spuName: '黄油', minPrice: 12 }
const order = {
  subOrderId: '8',
  createdTime: '2026-01-02 10:00:00',
  itemCount: 2,
  actualPayAmount: 20.5,
  fulfillStatus: 7,
  subOrderNo: 'A-1',
  orderNo: 'A',
  buyerId: '1',
  supplierId: '2',
  shopId: '3',
  shopName: '店',
  itemTitle: '面粉',
  fulfillStatusName: '已发货',
  preview: '[订单] A-1',
}

it('reads back what it has written', () => {
  // The blanks and the line break must survive: a text makes no record, so it comes back from the
  // message's text untrimmed.
  const payloads: ChatPayload[] = [
    { kind: 'text', text: ' 你好\n在吗 ' },
    { kind: 'oss-image', ...image, provider: 'ali-oss', width: 4, height: 3, preview: '[图片]' },
    { kind: 'order', orderId: '9007199254740993', ...order, itemImage: 'a.jpg' },
  ]
  for (const payload of payloads) {
    const text = payload.kind === 'text' ? payload.text : payload.preview
    expect(decodeMessagePayload(text, encodeMessagePayload(payload)).payload).toEqual(payload)
  }
  const remote: ChatPayload = {
    kind: 'remote-image',
    url: 'https://a.test/',
    name: '',
    mediaType: '',
    size: 0,
    preview: '',
  }
  expect(() => encodeMessagePayload(remote)).toThrow('不支持发送此消息')
  expect(() => encodeMessagePayload({ kind: 'order', orderId: '', ...order })).toThrow('订单 ID 不完整')
})

it('reads the older and other forms that are on the way', () => {
  // No version is needed for a product; the status defaults to 0 and the preview comes from the
  // message's text.
  expect(read({ messageType: 4, ...product }, '[商品] 黄油')).toMatchObject({
    id: '7',
    status: 0,
    preview: '[商品] 黄油',
  })
  expect(read({ messageType: 5, v: 1, ...order })).toMatchObject({ kind: 'order', orderId: '', subOrderId: '8' })
  expect(read({ kind: 'video', version: '1', accessUrl: 'https://a.test/1.mp4' })).toMatchObject({
    kind: 'remote-video',
    url: 'https://a.test/1.mp4',
    size: 0,
    preview: '[视频]',
  })
  // Fields inside data win over those beside it: 7, not 1.
  expect(read({ messageType: 4, id: '1', data: product })).toMatchObject({ id: '7' })
  const [bytes] = written({ messageType: 4, version: 1, ...product })
  // Turns the id into a bare number of 16 digits, which JSON.parse would round to
  // 9007199254740992.
  const withId = JSON.stringify({ messageType: 4, version: 1, ...product }).replace('"7"', '9007199254740993')
  expect(decodeMessagePayload('', [new TextEncoder().encode(withId)]).payload).toMatchObject({ id: '9007199254740993' })
  // Spreading gives a plain object with the keys 0, 1, 2 and so on, which has to be read like the
  // bytes themselves.
  expect(recordBytes({ ...bytes })).toEqual(bytes)
  // A gap before the first position, a value above 255 and a plain text are no bytes.
  expect([recordBytes({ 1: 5 }), recordBytes({ 0: 256 }), recordBytes('text')]).toEqual([
    undefined,
    undefined,
    undefined,
  ])
})

// The reason shows which check failed first. The two order rows differ: an empty orderId fails as
// a newer card, while a missing one makes it an older card, where the empty preview is what fails.
it.each([
  ['missing-version', { messageType: 2, ...image, width: 1, height: 1 }],
  ['unsupported-version', { messageType: 4, version: 2, ...product }],
  ['image', { messageType: 2, version: 1, ...image }],
  ['unsupported-image-provider', { messageType: 2, version: 1, ...image, width: 1, height: 1, provider: 'qiniu' }],
  ['remote-media', { messageType: 2, version: 1, url: 'https://a.test/1', mime: 'video/mp4' }],
  ['video', { messageType: 6, version: 1, ...image, mediaType: 'video/mp4', width: 1, height: 1, durationMillis: 0 }],
  ['product-core', { messageType: 4, version: 1, ...product, minPrice: '很贵' }],
  ['order', { messageType: 5, version: 1, ...order, orderId: '' }],
  ['order', { messageType: 5, version: 1, ...order, preview: '' }],
  ['aftersale', { messageType: 7, version: 1, aftersaleId: '3' }],
  ['unsupported-message-type', { messageType: 9, version: 1 }],
  ['record-object', [1]],
])('shows the text of a message that it cannot read: %s', (reason, record) => {
  expect(read(record, '请升级')).toEqual({ kind: 'unsupported', preview: '请升级' })
  expect(read(record)).toEqual({ kind: 'unsupported', preview: '不支持的消息' })
  // One warning for each of the two reads above.
  expect(reasons).toEqual([reason, reason])
})
