/*
 * Checks what has to be right before a file can be posted to the object storage: the bucket's
 * address and region, an object key inside the granted folder, and a signed policy that ends in
 * time. Service domain and time are passed in, so the results don't hang on the real clock or a
 * real endpoint.
 */
import { describe, expect, test } from 'vitest'
import { buildOssObjectKey, resolveOssUploadTarget, signOssPostPolicy, type StsCredential } from './ossPolicy'

const domain = 'storage.test'
/**
 * Months count from 0 here: this is 5 March 2024, 08:09:10 UTC.
 */
const now = Date.UTC(2024, 2, 5, 8, 9, 10)

describe('upload address', () => {
  test.each([
    ['oss-cn-hangzhou.storage.test', 'photos', 'https://photos.oss-cn-hangzhou.storage.test', 'cn-hangzhou'],
    ['https://oss-eu-1-internal.storage.test/x', 'photos', 'https://photos.oss-eu-1-internal.storage.test', 'eu-1'],
    ['photos.oss-eu-1.storage.test:8443', 'photos', 'https://photos.oss-eu-1.storage.test:8443', 'eu-1'],
    ['oss-eu-1.storage.test', 'oss', 'https://oss.oss-eu-1.storage.test', 'eu-1'],
  ])('%s with bucket %s', (endpoint, bucket, uploadUrl, region) => {
    // `-internal` stays in the address but not in the region. A bucket named in the endpoint isn't
    // put in front twice, and bucket `oss` isn't mistaken for the start of `oss-eu-1`, as a dot
    // must follow it.
    expect(resolveOssUploadTarget(endpoint, bucket, domain)).toEqual({ uploadUrl, region })
  })

  test.each([
    ['oss-eu-1.storage.test', 'ab', 'OSS Bucket 名称无效'],
    ['oss-eu-1.storage.test', '-abc', 'OSS Bucket 名称无效'],
    [' ', 'photos', 'OSS Endpoint 为空'],
    ['https://', 'photos', 'OSS Endpoint 格式无效'],
    ['oss-eu-1.elsewhere.test', 'photos', '无法从 OSS Endpoint 解析地域，请使用阿里云标准 Endpoint'],
    ['oss-eu-1.storagextest', 'photos', '无法从 OSS Endpoint 解析地域，请使用阿里云标准 Endpoint'],
  ])('%s with bucket %s: %s', (endpoint, bucket, text) => {
    // `storagextest` fails because the dot of the service domain is matched literally.
    expect(() => resolveOssUploadTarget(endpoint, bucket, domain)).toThrow(text)
  })
})

// Only the last extension counts, in lower case, and a given file name beats the path. The 20 hex
// digits are 10 random bytes.
describe('object key', () => {
  test.each([
    ['_temp/1/营业.执照.JPEG', undefined, /^private\/a\/\d+-[\da-f]{20}\.jpeg$/],
    ['_temp/1/photo', undefined, /^private\/a\/\d+-[\da-f]{20}$/],
    ['_temp/1/photo.png', 'scan.pdf', /\.pdf$/],
  ])('%s (%s)', (path, fileName, key) => expect(buildOssObjectKey('/private/a/', path, now, { fileName })).toMatch(key))

  test.each(['private/a/', 'private/b/x', '/private/a/x', 'private/a/../b', ''])('"%s" is refused', (objectKey) => {
    // The folder's trailing slash is part of the comparison, and the folder alone is no key.
    expect(() => buildOssObjectKey('private/a', 'x.jpg', now, { objectKey })).toThrow('超出授权目录')
  })

  test.each(['//', 'a/../b', 'a\\b'])('no folder "%s"', (prefix) => {
    expect(() => buildOssObjectKey(prefix, 'x.jpg', now)).toThrow('OSS 上传目录前缀无效')
  })
})

test('a policy ends before its credential does, and none is made for one that has nearly run out', () => {
  const credential: StsCredential = {
    accessKeyId: 'id',
    accessKeySecret: 'secret',
    securityToken: 'token',
    bucketName: 'photos',
    endpoint: 'oss-eu-1.storage.test',
    objectKeyPrefix: 'a',
    expiration: now + 100_000,
  }
  // The credential has 100 s left; less the margin of 60 s the policy gets 40 s and ends at
  // 08:09:50, well before its own limit of ten minutes.
  const form = signOssPostPolicy(credential, 'a/1.jpg', 'eu-1', now)
  expect(form).toMatchObject({
    'x-oss-date': '20240305T080910Z',
    'x-oss-credential': 'id/20240305/eu-1/oss/aliyun_v4_request',
  })
  expect(Object.keys(form).slice(0, 2)).toEqual(['key', 'policy'])
  expect(JSON.parse(atob(form.policy ?? '')).expiration).toBe('2024-03-05T08:09:50.000Z')
  // With 50 s left the margin puts the end 10 s into the past, so nothing is signed.
  expect(() => signOssPostPolicy({ ...credential, expiration: now + 50_000 }, 'a/1.jpg', 'eu-1', now)).toThrow(
    expect.objectContaining({ code: 'SecurityTokenExpired' }),
  )
})
