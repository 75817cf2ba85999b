/*
 * Pins the codec to exact bytes, so that a changed field number, type or presence rule in the
 * message descriptions shows up here. The first test sends known records through check in both
 * directions; the group about reading feeds in bytes that the client itself would not write, such
 * as split lists, unknown fields and broken frames. The last test covers records that must not be
 * written. In the hex, a field begins with its number times 8 plus its wire form: 0 for a number,
 * 2 for something with a length.
 */
import { describe, expect, it } from 'vitest'
import { toHex } from '@/host/codec'
import * as chat from './chat'
import * as envelopes from './envelopes'
import * as group from './group'
import * as storage from './storage'
import * as user from './user'
import * as versions from './versions'
import type { MessageType } from './wire'

/**
 * Spaces are passed over because only pairs of hex digits match; an empty text matches nothing and
 * gives no bytes.
 */
const bytesOf = (hex: string) => Uint8Array.from(hex.match(/[0-9a-f]{2}/gi) ?? [], (byte) => Number.parseInt(byte, 16))

/** The record must become the bytes, and the bytes a record that holds at least the same. */
function check<Value, Input>(title: string, type: MessageType<Value, Input>, record: NoInfer<Input>, hex: string) {
  const expected = bytesOf(hex)
  // Both sides go through toHex, so its spacing and letter case do not matter. The soft
  // expectations let the remaining cases run after a failure.
  expect.soft(toHex(type.toBytes(record)), title).toBe(toHex(expected))
  // Decoding also fills in fields that the record left out, hence the comparison by what it holds
  // at least.
  expect.soft(type.decode(expected), title).toMatchObject(record as object)
}

const bytes = (...list: number[]) => Uint8Array.from(list)

it('writes known messages to the byte, and reads them back', () => {
  // Seven bits go into a byte, the lowest first, so the 64 set bits of -1 take nine full bytes and
  // a tenth with the last bit.
  const minusOne = 'FF FF FF FF FF FF FF FF FF 01'
  check('an empty packed list is written', versions.LongsWithVersion, { longs: [] }, '0A 00')
  // 300 is 2 * 128 + 44: the low part with the continuation bit is AC, then 02. With the 01 before
  // it the run is three bytes long.
  check('packed integers', versions.LongsWithVersion, { longs: ['1', '300'] }, '0A 03 01 AC 02')
  check(
    'the largest and a negative 64-bit integer',
    versions.LongsWithVersion,
    { longs: ['9223372036854775807', '-1'] },
    `0A 13 FF FF FF FF FF FF FF FF 7F ${minusOne}`,
  )
  check(
    'a login: a set zero travels, a plain one would not',
    user.CreateSessionRequest,
    { version: 1, userId: '42', userStatus: 0, deviceType: 1 },
    '08 01 10 2A 20 00 28 01',
  )
  check('a presence of nothing but zeros', user.UserOnlineStatus, { userId: '0', userStatus: 0 }, '1A 00')
  check('no fields', user.DeleteSessionRequest, {}, '')
  check('an optional false', user.QueryRelationshipsRequest, { blocked: false }, '0A 00 10 00 1A 00')
  check('an unset option', user.QueryRelationshipsRequest, {}, '0A 00 1A 00')
  check('a place at zero', user.UserLocation, { latitude: 0, longitude: 0 }, '')
  check('conversations of nobody', chat.QueryConversationsRequest, {}, '0A 00 12 00')
  check('conversations of two users', chat.QueryConversationsRequest, { targetIds: ['1', '2'] }, '0A 02 01 02 12 00')
  const latest = {
    areGroupMessages: false,
    areSystemMessages: false,
    fromIds: ['42'],
    maxCount: 50,
    withTotal: false,
    descending: true,
  }
  // The two packed id lists are fields 1 and 4, the first empty and the second holding 42 (2A). 38
  // 32 is the maxCount of 50; withTotal would be field 8 and is missing because it is false.
  check('the latest messages with a user', chat.QueryMessagesRequest, latest, '0A 00 10 00 18 00 22 01 2A 38 32 48 01')
  check(
    'the messages before a time',
    chat.QueryMessagesRequest,
    { ...latest, deliveryDateEnd: '1000' },
    '0A 00 10 00 18 00 22 01 2A 30 E8 07 38 32 48 01',
  )
  check('a text to a user', chat.CreateMessageRequest, { recipientId: '42', text: 'hi' }, '20 2A 32 02 68 69')
  check('an empty text', chat.CreateMessageRequest, { recipientId: '42', text: '' }, '20 2A 32 00')
  check('a read date', chat.UpdateConversationRequest, { targetId: '42', readDate: '1000' }, '08 2A 18 E8 07')
  check('a read date of zero', chat.UpdateConversationRequest, { targetId: '42', readDate: '0' }, '08 2A')
  check('typing to a group', chat.UpdateTypingStatusRequest, { isGroupMessage: true, toId: '7' }, '08 01 10 07')
  check('typing to a user', chat.UpdateTypingStatusRequest, { isGroupMessage: false, toId: '7' }, '10 07')
  check('a picture of oneself', storage.DeleteResourceRequest, { type: 0 }, '')
  check('an attachment', storage.DeleteResourceRequest, { type: 2, idNum: '5' }, '08 02 10 05')
  check(
    'a negated group id and a map',
    storage.QueryResourceUploadInfoRequest,
    { type: 2, idNum: '-7', extra: { k: 'v' } },
    '08 02 10 F9 FF FF FF FF FF FF FF FF 01 32 06 0A 01 6B 12 01 76',
  )
  check('attachments of nobody', storage.QueryMessageAttachmentInfosRequest, {}, '0A 00 12 00')
  check(
    'sharing',
    storage.UpdateMessageAttachmentInfoRequest,
    { attachmentIdNum: '5', userIdToShareWith: '9' },
    '08 05 18 09',
  )
  check('an image', storage.ImageFile, { description: { url: 'u', original: true } }, '0A 05 0A 01 75 10 01')
  check('the data of a sound', storage.AudioFile, { data: bytes(1, 2) }, '12 02 01 02')
  // The url is plain and empty, so the description has no content, but its own tag and length of
  // zero still say that it is there.
  check('a nested message without content', storage.File, { description: { url: '' } }, '0A 00')
  check('blocking a user', group.CreateGroupBlockedUserRequest, { groupId: '5', userId: '7' }, '08 05 10 07')
  check('plain ids of zero', group.CreateGroupBlockedUserRequest, { groupId: '0', userId: '0' }, '')
  check(
    'all members of a group',
    group.QueryGroupMembersRequest,
    { groupId: '1', withStatus: false },
    '08 01 1A 00 20 00',
  )
  // The end date is optional, so its zero is sent as 40 00; were it dropped, the request would
  // look like one that leaves the mute alone.
  check('lifting a mute', group.UpdateGroupRequest, { groupId: '1', muteEndDate: '0' }, '08 01 40 00')
  check(
    'answers by question',
    group.CheckGroupJoinQuestionsAnswersRequest,
    { questionIdToAnswer: { 12: 'a' } },
    '0A 05 08 0C 12 01 61',
  )
  // The question takes 0B, or 11, bytes: three for the text, three for either answer, two for the
  // score. Unlike packed numbers, the answers repeat their tag.
  check(
    'a new question',
    group.CreateGroupJoinQuestionsRequest,
    { groupId: '9', questions: [{ question: 'Q', answers: ['a', 'b'], score: 5 }] },
    '08 09 12 0B 1A 01 51 22 01 61 22 01 62 28 05',
  )
  check(
    'questions without answers',
    group.QueryGroupJoinQuestionsRequest,
    { groupId: '1', withAnswers: false },
    '08 01',
  )
  // A negative 32-bit integer is extended to 64 bits before it is written and so takes ten bytes
  // too.
  check(
    'a negative 32-bit integer',
    group.UpdateGroupMemberRequest,
    { groupId: '9', memberId: '4', role: -1 },
    `08 09 10 04 20 ${minusOne}`,
  )
  check('a failed test', group.GroupJoinQuestionsAnswerResult, { score: 0, joined: false }, '12 00')
  check(
    'a passed test',
    group.GroupJoinQuestionsAnswerResult,
    { score: 3, questionIds: ['7', '300'], joined: true },
    '08 03 12 03 07 AC 02 18 01',
  )
  check('a member without devices', group.GroupMember, {}, '42 00')
  check('a logout', envelopes.PelkoRequest, { requestId: '1', deleteSessionRequest: {} }, '08 01 22 00')
  // 301 * 8 + 2 is 2410, or 18 * 128 + 106, which makes the tag EA 12.
  check(
    'a kind with a two-byte tag',
    envelopes.PelkoRequest,
    { requestId: '1', deleteGroupRequest: { groupId: '5' } },
    '08 01 EA 12 02 08 05',
  )
  check('the kind at 1000', envelopes.PelkoRequest, { deleteResourceRequest: { type: 0 } }, 'C2 3E 00')
  check('the answer kind at 50', envelopes.PelkoNotification_Data, { storageResourceInfos: {} }, '92 03 00')
  check(
    'an answer',
    envelopes.PelkoNotification,
    { timestamp: '300', requestId: '5', code: 1000, data: { long: '42' } },
    '08 AC 02 20 05 28 E8 07 3A 02 08 2A',
  )
  check(
    'a refused heartbeat',
    envelopes.PelkoNotification,
    { timestamp: '0', requestId: '-100' },
    '20 9C FF FF FF FF FF FF FF FF 01',
  )
  check('nothing at all', envelopes.PelkoNotification, { timestamp: '0' }, '')
})

describe('reading', () => {
  const read = <Value, Input>(type: MessageType<Value, Input>, hex: string) => type.decode(bytesOf(hex))

  it('takes lists of numbers in one run and one by one, in their order', () => {
    // Field 8 comes first as a run of two values (42 02), then as a single number (40 04); both
    // add to one list.
    expect(read(group.GroupMember, '42 02 02 03 40 04').usingDeviceTypes).toEqual([2, 3, 4])
  })

  it('keeps the later of two values, maps by key, nested messages whole', () => {
    expect(read(group.CheckGroupJoinQuestionsAnswersRequest, '0A 05 08 0C 12 01 61 0A 05 08 0C 12 01 62')).toEqual({
      questionIdToAnswer: { 12: 'b' },
    })
    // The second description replaces the first instead of being merged into it, so the original
    // flag of the first is gone.
    expect(read(storage.ImageFile, '0A 02 10 01 0A 03 0A 01 75').description).toMatchObject({
      url: 'u',
      original: undefined,
    })
  })

  it('fills map entries without key or value, and takes every key for a key', () => {
    expect(read(chat.GroupConversation, '12 02 08 05').memberIdToReadDate).toEqual({ 5: '0' })
    // Assigned to an ordinary object, this key would change its prototype and not show up as an
    // entry. Comparing the entries proves that it was kept as data.
    const { extra } = read(storage.DeleteResourceRequest, '22 0E 0A 09 5F 5F 70 72 6F 74 6F 5F 5F 12 01 76')
    expect(Object.entries(extra)).toEqual([['__proto__', 'v']])
  })

  it('skips unknown fields, and known ones in a foreign form', () => {
    // Field 2 is not in the description. 0D is field 1 as four fixed bytes, not the form that the
    // timestamp has, so it is skipped and the timestamp stays '0'; the code after it is still
    // read.
    expect(read(envelopes.PelkoNotification, '12 01 61 0D 01 02 03 04 28 E8 07')).toMatchObject({
      timestamp: '0',
      code: 1000,
    })
  })

  it('keeps numbers that no enumeration has', () => {
    expect(read(envelopes.PelkoNotification, '58 63').closeStatus).toBe(99)
  })

  it('names every field of a record, also those that did not arrive', () => {
    expect(Object.entries(read(user.UserLocation, ''))).toEqual([
      ['latitude', 0],
      ['longitude', 0],
      ['timestamp', undefined],
      ['details', {}],
    ])
  })

  it('fails on frames that no message can be', () => {
    // Broken in turn: five bytes promised and one present; a continuation bit with nothing after
    // it; a number that starts inside a nested message of two bytes and ends outside; and 17,
    // field 2 in the wire form 7, which does not exist.
    const frames = {
      'ends inside a field': '32 05 61',
      'ends inside a number': '08 AC',
      'has a nested field that reaches beyond its message': '3A 02 08 AC 02',
      'has a form that can not be skipped': '17',
    }
    for (const [fault, hex] of Object.entries(frames)) {
      expect.soft(() => read(envelopes.PelkoNotification, hex), fault).toThrow()
    }
  })
})

it('writes no message that lacks a plain field or holds a wrong value', () => {
  const request = { groupId: '1', userId: '2' }
  // The error names the missing field. TypeScript would refuse the undefined, so the cast is
  // needed to get it to the check at run time.
  expect(() => group.DeleteGroupBlockedUserRequest.encode({ ...request, userId: undefined as never })).toThrow('userId')
  expect(() => group.DeleteGroupBlockedUserRequest.encode({ ...request, userId: 'x' })).toThrow()
})
