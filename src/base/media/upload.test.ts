/*
 * Checks uploadApi with the backend, the clock and the file transfer replaced, so that each
 * refusal can be staged. The tests queue transfer answers with answer() and then count requests or
 * read the error text. The credential cache, the heard server time and the upload mock live as
 * long as the module, so what one test leaves there can reach the next.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { httpClient } from '@/base/request/request'
import { hearServerTime } from '@/base/request/serverTime'
import { hostError } from '@/host/error'
import { memoryStorage, replaceHost } from '@/host/testing'
import { uploadApi } from './upload'

vi.mock('@/base/request/request', () => ({
  httpClient: { get: vi.fn(), post: vi.fn() },
  // The mock is hoisted above the declarations; token is read at the call, when beforeEach has set
  // it.
  safeGetRequestToken: () => token,
}))

const credential = {
  accessKeyId: 'id',
  accessKeySecret: 'secret',
  securityToken: 'token',
  bucketName: 'photos',
  endpoint: 'oss-eu-1.sandbox.test',
  objectKeyPrefix: 'a',
  expiration: 3_600_000,
}
const get = vi.mocked(httpClient.get)
const upload = vi.fn()
let token: string
let undo = () => {}

beforeEach(() => {
  token = 'a'
  uploadApi.clearAliOssStsCache()
  // Each request gets its own copy, as dropping a credential compares objects and not their
  // contents.
  get.mockReset().mockImplementation(async () => ({ ...credential }) as never)
  vi.mocked(httpClient.post).mockResolvedValue({ uploadUrl: 'https://up.test', token: 't', objectKey: 'k.jpg' })
  // At time 0 the usual credential has 3,600,000 ms left, far above the 120,000 that reuse needs.
  undo = replaceHost({ storage: memoryStorage(), clock: { now: () => 0 }, http: { upload } })
})
afterEach(() => undo())

const answer = (statusCode: number, data = '') => upload.mockResolvedValueOnce({ statusCode, data, header: {} })

test('credentials are shared by scene and belong to one login', async () => {
  await Promise.all([uploadApi.getAliOssStsToken('x'), uploadApi.getAliOssStsToken(' x ')])
  await uploadApi.getAliOssStsToken('x')
  expect(get).toHaveBeenCalledTimes(1)
  token = 'b'
  await uploadApi.getAliOssStsToken('x')
  expect(get).toHaveBeenCalledTimes(2)
})

test('a credential that has nearly run out is replaced before it is used', async () => {
  get.mockResolvedValueOnce({ ...credential, expiration: '50000' })
  answer(200)
  expect(await uploadApi.uploadFileToAliOss('1/a.jpg')).toMatchObject({ provider: 'ali-oss' })
  // The credential with 50,000 ms left fails before anything is sent: two credentials were asked
  // for, but one file went up.
  expect([get.mock.calls.length, upload.mock.calls.length]).toEqual([2, 1])
  get.mockResolvedValueOnce({ ...credential, securityToken: '' })
  await expect(uploadApi.getAliOssStsToken('y')).rejects.toThrow('阿里云 OSS 临时上传凭证无效')
})

test("a phone whose clock is wrong signs with the server's time, or hears what is wrong", async () => {
  upload.mockReset()
  const expired = '<Error><Code>AccessDenied</Code><Message>Invalid according to Policy: expired.</Message></Error>'
  // Two refusals are needed, since the first one is answered with a new credential and a second
  // try.
  answer(403, expired)
  answer(403, expired)
  await expect(uploadApi.uploadFileToAliOss('1/a.jpg')).rejects.toThrow('手机时间不准确，请在系统设置中校准后重试')
  expect(upload).toHaveBeenCalledTimes(2)

  const expiration = Date.UTC(2026, 0, 1, 13)
  get.mockImplementation(async () => {
    // The time arrives with the new credential, before the second signature is made. The
    // expiration, 13:00, leaves an hour from then.
    hearServerTime('Thu, 01 Jan 2026 12:00:00 GMT')
    return { ...credential, expiration } as never
  })
  answer(403, expired)
  answer(200)
  await uploadApi.uploadFileToAliOss('1/a.jpg')
  expect(upload.mock.lastCall?.[0].form['x-oss-date']).toBe('20260101T120000Z')
  // The heard time outlasts the test; without this, later credentials that end at 3,600,000 would
  // count as long run out.
  hearServerTime(new Date(0).toUTCString())
})

test("the bucket's refusal reaches the buyer, once", async () => {
  upload.mockClear()
  // The code is the same as for an expired policy, but the message is another, so there is no
  // second try.
  answer(403, '<Error><Code>AccessDenied</Code><Message>a &lt; b</Message><RequestId>7</RequestId></Error>')
  await expect(uploadApi.uploadFileToAliOss('1/a.jpg')).rejects.toThrow('a < b，RequestId: 7')
  expect(upload).toHaveBeenCalledTimes(1)
})

// The empty body of the 500 has no reason to show, so the status stands in. A time-out gets the
// same words as an empty host message.
test.each([
  [() => answer(500), '上传失败(500)'],
  [() => answer(401, '{"error":"bad token"}'), 'bad token'],
  [() => answer(200, '<html>'), '解析上传响应失败'],
  [() => upload.mockRejectedValueOnce(hostError('')), '上传失败，请检查网络'],
  [() => upload.mockRejectedValueOnce(hostError('timeout')), '上传失败，请检查网络'],
])('a public upload that fails says why %#', async (fail, text) => {
  fail()
  await expect(uploadApi.uploadBuyerAvatar('1/a.jpg')).rejects.toThrow(text)
})

test('a temporary link is a https address', async () => {
  const post = vi.mocked(httpClient.post)
  // The second, empty answer is for the last call, which must reject it.
  post.mockResolvedValueOnce('http://b.test/1?e=1').mockResolvedValueOnce('')
  expect(await uploadApi.createBuyerTemporaryImageUrl(' a/1 ')).toBe('https://b.test/1?e=1')
  expect(post.mock.lastCall?.[0]).toBe('apis/basic/buyer/files/createTemporaryUrls?imageUrl=a%2F1')
  await expect(uploadApi.createBuyerTemporaryImageUrl('a')).rejects.toThrow('图片临时访问地址无效')
})
