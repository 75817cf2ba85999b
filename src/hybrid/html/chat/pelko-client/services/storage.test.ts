/*
 * Tests what the storage service asks of the gateway, what it posts to the storage, and what it
 * makes of the answer. The driver and the host's `httpFetch` are replaced by fakes that record
 * their calls in `asked` and `posted`, while `uploadInfo` and `status` decide what they answer.
 * Both are read at call time, so a test can change them between two uploads.
 */
import { afterEach, beforeEach, expect, it } from 'vitest'
import { replaceHost } from '@/host/testing'
import type { PelkoDriver } from '../driver/PelkoDriver'
import { StorageService } from './StorageService'

let uploadInfo: string[]
let status: number
let posted: [url: string, fields: unknown[]][]
let asked: object[]
let storage: StorageService
let undo = () => {}

beforeEach(() => {
  // Names and values alternate in one flat list: `url` and `id` are taken out for the address and
  // the result, and what is left, here `p` with `v`, becomes a form field.
  uploadInfo = ['url', 'https://store.test/up', 'id', '99', 'p', 'v']
  status = 200
  posted = []
  asked = []
  const driver = {
    async send(request: object) {
      asked.push(request)
      return { timestamp: '1', code: 1000, data: { stringsWithVersion: { strings: uploadInfo } } }
    },
  }
  storage = new StorageService(driver as unknown as PelkoDriver)
  undo = replaceHost({
    kit: {
      async httpFetch(url, { body }) {
        posted.push([url, body instanceof FormData ? [...body.keys()] : []])
        return { ok: status === 200, status, text: async () => 'stored', bytes: async () => Uint8Array.of(1) }
      },
    },
  })
})
afterEach(() => undo())

const data = Uint8Array.of(1, 2)

it('posts a file with the fields that the gateway names', async () => {
  const { data: result } = await storage.uploadMessageAttachmentInGroupConversation({
    groupId: '7',
    data,
    mediaType: 'image/png',
  })
  // A group shares the id field with users and is told apart by its sign, so group 7 is sent as
  // -7.
  expect(asked).toMatchObject([{ queryResourceUploadInfoRequest: { type: 2, idNum: '-7' } }])
  expect(posted).toEqual([['https://store.test/up', ['p', 'key', 'Content-Type', 'file']]])
  expect(result).toEqual({ uri: 'https://store.test/up', data: 'stored', resourceIdNum: 99, resourceIdStr: null })
})

it('tells ids from names, and keeps every digit', async () => {
  const idOf = async (id: string) => {
    uploadInfo = ['url', 'u', 'id', id]
    const { resourceIdNum, resourceIdStr } = (await storage.uploadMessageAttachment({ data })).data
    return [resourceIdNum, resourceIdStr]
  }
  // The first id exceeds 2^53, so as a number it would lose its last digits; it stays text,
  // whereas 99 above became a number.
  expect([await idOf('1900000000000000001'), await idOf('9.png')]).toEqual([
    ['1900000000000000001', null],
    [null, '9.png'],
  ])
})

it('reports an upload that the storage refused', async () => {
  status = 403
  await expect(storage.uploadUserProfilePicture({ data })).rejects.toMatchObject({ code: 91 })
  // Without a `url` entry there is nowhere to post, which fails with its own code before the
  // status matters.
  uploadInfo = ['id', '9']
  await expect(storage.uploadUserProfilePicture({ data })).rejects.toMatchObject({ code: 10 })
  await expect(storage.uploadUserProfilePicture({ data: new Uint8Array() })).rejects.toMatchObject({ code: 103 })
})

it('builds addresses that no id can lead elsewhere', async () => {
  const addressOf = async (attachmentIdStr: string) =>
    (await storage.queryMessageAttachmentDownloadInfo({ attachmentIdStr })).data.url
  // The slash still separates path segments, but the question mark is escaped, or it would begin a
  // query.
  expect(await addressOf('a/蛋 糕?.png')).toBe(
    'http://127.0.0.1:9000/message-attachment/a/%E8%9B%8B%20%E7%B3%95%3F.png',
  )
  await expect(addressOf('../user-profile-picture/42')).rejects.toMatchObject({ code: 103 })
  await expect(addressOf('')).rejects.toMatchObject({ code: 103 })
  await expect(storage.queryMessageAttachment({})).rejects.toMatchObject({ code: 103 })
  // Addresses are put together locally, and the refused ids did not reach the gateway either.
  expect(asked).toEqual([])
})
