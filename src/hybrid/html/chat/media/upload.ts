/*
 * Puts a picture or video into the private bucket and returns the payload that a message then
 * carries. The file is measured first, then sent with a form signed by a temporary credential,
 * which is fetched from the chat server, checked and kept for later uploads until little of it is
 * left. Uploads share that credential and the request for it; both are dropped as soon as another
 * login is seen, so readToken looks at the login before it touches either.
 */
import {
  resolveOssUploadTarget,
  signOssPostPolicy,
  normalizeOssPrefix,
  type StsCredential,
} from '@/base/media/ossPolicy'
import { fileExtensionOf } from '@/base/media/fileNames'
import { toFiniteNumber } from '@/base/values'
import { randomBytes, toHex } from '@/host/codec'
import { now } from '@/host/clock'
import { httpUpload } from '@/host/frame/kit'
import { isObjectKey } from '../base/addresses'
import { fieldsOf, text } from '../base/fields'
import { runtimeConfig } from '../base/runtimeConfig'
import type { OssImagePayload, OssVideoPayload } from '../messages/payloads'
import { chatRequest } from '../server/chatRequest'
import { readImageSize, readVideoMetadata } from './localFiles'
import { followLogin } from './loginGuard'

/** Pictures and videos go straight to the private bucket; a message only names them. */

/** ms since 1970. The storage refuses what was signed by a phone whose clock is wrong. */
type ServerTime = () => number

/** A credential is used again only while more than this is left of it, in ms. */
const REFRESH_BUFFER_MS = 120_000

let kept: StsCredential | undefined
/**
 * Uploads that start while a credential is on its way wait for this one request instead of asking
 * again.
 */
let running: Promise<StsCredential> | undefined
const login = followLogin(() => {
  kept = running = undefined
})

function checkCredential(answer: unknown, time: number): StsCredential {
  const fields = fieldsOf(answer)
  const expiration = toFiniteNumber(fields.expiration)
  const names = {
    accessKeyId: text(fields.accessKeyId),
    accessKeySecret: text(fields.accessKeySecret),
    securityToken: text(fields.securityToken),
    bucketName: text(fields.bucketName),
    endpoint: text(fields.endpoint),
    objectKeyPrefix: text(fields.objectKeyPrefix),
  }
  const isComplete = Object.values(names).every((name) => name.trim() !== '')
  // Comparing with > also turns down an expiration that is NaN, and one equal to the server's time
  // counts as run out.
  if (!isComplete || text(fields.visibility).toUpperCase() !== 'PRIVATE' || !(expiration > time)) {
    throw new Error('OSS 临时上传凭证无效')
  }
  return { ...names, expiration }
}

async function requestCredential(serverTime: ServerTime): Promise<StsCredential> {
  // Taken before the request, so that an answer to a former login throws below and never reaches
  // kept, where the next login would find it.
  const isSameLogin = login.take()
  const answer = await chatRequest('apis/basic/buyer/upload/sts-token?scene=chat')
  if (!isSameLogin()) throw new Error('聊天会话已切换，请重试上传')
  return (kept = checkCredential(answer, serverTime()))
}

/** The credential for uploads, not the buyer's login. */
function readToken(serverTime: ServerTime): Promise<StsCredential> {
  login.syncAuthSession()
  // With exactly 120 000 ms left the credential is already replaced; with 120 001 it is used
  // again.
  if (kept && kept.expiration - serverTime() > REFRESH_BUFFER_MS) return Promise.resolve(kept)
  if (running) return running
  const request = requestCredential(serverTime).finally(() => {
    // After a change of login another request may have taken this place, and the older one must
    // not clear it.
    if (running === request) running = undefined
  })
  return (running = request)
}

function uploadEndpoint({ endpoint, bucketName }: StsCredential) {
  try {
    return resolveOssUploadTarget(endpoint, bucketName, runtimeConfig.ossServiceDomain)
  } catch (failure) {
    // A message that names the Bucket is passed on as it is; other failures get the text about the
    // endpoint.
    if (failure instanceof Error && failure.message.includes('Bucket')) throw failure
    throw new Error('OSS Endpoint 无效')
  }
}

function createObjectKey({ objectKeyPrefix }: StsCredential, { name }: File): string {
  const extension = fileExtensionOf(name)
  // An ending of more than 16 characters is left out, not cut.
  const ending = extension && extension.length <= 16 ? `.${extension}` : ''
  const key = `${normalizeOssPrefix(objectKeyPrefix)}${now()}-${toHex(randomBytes(12))}${ending}`
  if (!isObjectKey(key)) throw new Error('OSS 上传目录前缀无效')
  return key
}

function signedForm(credential: StsCredential, objectKey: string, region: string, time: number): FormData {
  const form = new FormData()
  for (const [name, value] of Object.entries(signOssPostPolicy(credential, objectKey, region, time))) {
    form.append(name, value)
  }
  return form
}

/** A credential that has run out meanwhile is replaced once. */
async function uploadChatFileToOss(file: File, serverTime: ServerTime, isSecondTry = false): Promise<string> {
  const credential = await readToken(serverTime)
  const { uploadUrl, region } = uploadEndpoint(credential)
  const objectKey = createObjectKey(credential, file)
  const form = signedForm(credential, objectKey, region, serverTime())
  form.append('file', file, file.name) // what follows it the storage ignores
  const { status, text: body } = await httpUpload(uploadUrl, form, file.size)
  if (status >= 200 && status <= 299) return objectKey
  if (!isSecondTry && /<Code>\s*(SecurityTokenExpired|InvalidSecurityToken)\s*<\/Code>/i.test(body)) {
    // A parallel upload may have fetched a new credential already; that one stays and serves the
    // second try.
    if (kept === credential) kept = undefined
    return uploadChatFileToOss(file, serverTime, true)
  }
  throw new Error(`OSS 上传失败(${status})`)
}

export async function uploadChatImage(file: File, serverTime: ServerTime): Promise<OssImagePayload> {
  // Comes first, so an unreadable file throws before a credential is asked for or a byte is sent.
  const { width, height } = await readImageSize(file)
  const objectKey = await uploadChatFileToOss(file, serverTime)
  return {
    kind: 'oss-image',
    provider: 'ali-oss',
    objectKey,
    name: file.name,
    mediaType: file.type,
    size: file.size,
    width,
    height,
    preview: '[图片]',
  }
}

export async function uploadChatVideo(file: File, serverTime: ServerTime): Promise<OssVideoPayload> {
  const { width, height, durationMillis } = await readVideoMetadata(file)
  const objectKey = await uploadChatFileToOss(file, serverTime)
  return {
    kind: 'oss-video',
    provider: 'ali-oss',
    name: file.name,
    mediaType: file.type,
    size: file.size,
    width,
    height,
    durationMillis,
    preview: '[视频]',
    objectKey,
  }
}
