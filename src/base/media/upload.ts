/*
 * Uploads pictures by two routes and gives both results one shape. The private route takes the
 * scene's credential from the cache, builds an object key, signs a form for it and posts the file
 * to the bucket; a refusal over an expired credential or a wrong clock leads to one more try with
 * a renewed credential. The public route asks the backend for a token for each file, posts the
 * file with it and works out the address to show. Failed transfers and refusals become errors with
 * a message for the buyer.
 */
import { record, text, trimmedText, type Read } from '@/base/records'
import { httpClient } from '@/base/request/request'
import { isServerTimeKnown, serverTime } from '@/base/request/serverTime'
import { toText } from '@/base/values'
import { buildEnv } from '@/config/buildEnv'
import { families } from '@/config/families'
import { now } from '@/host/clock'
import type { HostError } from '@/host/error'
import type { LocalPath } from '@/host/files'
import { upload } from '@/host/transfers'
import { resolveCdnUrl } from './cdn'
import { fileNameOf } from './fileNames'
import {
  AliOssUploadError,
  buildOssObjectKey,
  isOssClockError,
  isOssTokenExpiredError,
  resolveOssUploadTarget,
  signOssPostPolicy,
  type StsCredential,
} from './ossPolicy'
import { clearAliOssStsCache, dropCredential, getAliOssStsToken } from './stsCredentials'
import { toHttps } from './toHttps'

export interface UploadResult {
  provider: 'ali-oss' | 'qiniu'
  bucket?: string
  objectKey: string
  url?: string
  visibility?: string
  etag?: string
}
export interface OssUploadOptions {
  /** what the file is for; it decides the folder */
  scene?: string
  fileName?: string
  objectKey?: string
  onProgress?: (percent: number) => void
}
export interface QiniuUploadOptions {
  scene: string
  fileName?: string
}
const readQiniuCredential = record({
  uploadUrl: text,
  token: text,
  objectKey: text,
  bucket: trimmedText,
  accessUrl: text,
})
type QiniuUploadCredential = Read<typeof readQiniuCredential>

const isSuccess = (status: number) => status >= 200 && status <= 299

/** The host's words are Chinese or none, but for a time-out. */
const reasonOr = (fallback: string, failure: unknown) => {
  // A failure without errMsg, such as an ordinary Error, gives the fallback too.
  const reason = toText((failure as Partial<HostError>).errMsg)
  return reason && !/timeout/i.test(reason) ? reason : fallback
}

const entities: Record<string, string> = { lt: '<', gt: '>', quot: '"', apos: "'", amp: '&' }

/**
 * Gives the text of the first such tag in any letter case, or an empty string if there is none; a
 * tag that contains other tags does not match.
 */
function readXmlTag(xml: string, name: string): string {
  const text = new RegExp(`<${name}>([^<]*)</${name}>`, 'i').exec(xml)?.[1] ?? ''
  // One pass decodes each entity once: "&amp;lt;" becomes "&lt;" and not "<".
  return text.trim().replace(/&(lt|gt|quot|apos|amp);/g, (_, entity: string) => entities[entity] ?? '')
}

/**
 * The code is kept apart from the message, so that the caller can tell an expired credential from
 * other refusals. With the message "a < b" and the id 7 the buyer reads "a < b，RequestId: 7".
 */
function ossRefusal(status: number, xml: string): AliOssUploadError {
  const requestId = readXmlTag(xml, 'RequestId')
  const message = readXmlTag(xml, 'Message') || `OSS 上传失败(${status})`
  return new AliOssUploadError(
    requestId ? `${message}，RequestId: ${requestId}` : message,
    readXmlTag(xml, 'Code'),
    requestId,
  )
}

function publicUrl(baseUrl: string, objectKey: string): string {
  const base = baseUrl.replace(/\/+$/, '')
  const path = objectKey.split('/').map(encodeURIComponent).join('/')
  return `${toHttps(/^(https?:)?\/\//i.test(base) ? base : `https://${base}`)}/${path}`
}

async function uploadToAliOss(
  path: LocalPath,
  credential: StsCredential,
  options: OssUploadOptions,
): Promise<UploadResult> {
  const { bucketName, endpoint, objectKeyPrefix, publicBaseUrl, visibility } = credential
  const { uploadUrl, region } = resolveOssUploadTarget(endpoint, bucketName, buildEnv.ossServiceDomain ?? '')
  const objectKey = buildOssObjectKey(objectKeyPrefix, path, now(), options)
  // The signature uses the server's time, as the bucket judges the policy by its own clock; the
  // key above makes do with the phone's.
  const form = signOssPostPolicy(credential, objectKey, region, serverTime())
  const answer = await upload({ url: uploadUrl, path, field: 'file', form, onProgress: options.onProgress }).catch(
    (failure: unknown) => {
      throw new AliOssUploadError(reasonOr('OSS 上传失败，请检查网络', failure))
    },
  )
  // A refusal by the bucket arrives as an ordinary answer; the catch above sees just transfers
  // that failed.
  if (!isSuccess(answer.statusCode)) throw ossRefusal(answer.statusCode, answer.data)
  // Without a public base address url stays undefined, and the picture needs a temporary link. The
  // etag loses the quotes that the header puts around it.
  return {
    provider: 'ali-oss',
    bucket: bucketName,
    objectKey,
    visibility,
    url: publicBaseUrl && publicUrl(publicBaseUrl, objectKey),
    etag: answer.header.etag?.replace(/^"|"$/g, ''),
  }
}

/** A credential that runs out meanwhile is replaced once; its answer also tells the time to sign with. */
async function uploadFileToAliOss(path: LocalPath, options: OssUploadOptions = {}): Promise<UploadResult> {
  if (!path.trim()) throw new Error('待上传文件路径为空')
  const credential = await getAliOssStsToken(options.scene)
  try {
    return await uploadToAliOss(path, credential, options)
  } catch (failure) {
    // Other failures go straight to the caller, since a new credential would not cure them.
    if (!isOssTokenExpiredError(failure) && !isOssClockError(failure)) throw failure
    // Must come before the next request, or the cache could hand out the refused credential again.
    // It is dropped by identity, so uploads that fail side by side do not throw away each other's
    // replacement.
    dropCredential(options.scene, credential)
    const renewed = await getAliOssStsToken(options.scene)
    return uploadToAliOss(path, renewed, options).catch((again: unknown) => {
      // If no answer has told the server's time, the signature rested on the phone's clock, which
      // the buyer has to set right.
      throw isOssClockError(again) && !isServerTimeKnown()
        ? new Error('手机时间不准确，请在系统设置中校准后重试')
        : again
    })
  }
}

/** The storage takes files of any name; the app's pictures need one that says so. */
export function toImageFileName(path: LocalPath, fileName?: string): string {
  // Cuts off a query or fragment, so that the extension is at the end: "a.png?x=1" becomes
  // "a.png".
  const name = (fileName?.trim() || fileNameOf(path)).replace(/[?#].*$/s, '').trim()
  if (!name) return `avatar_${now()}.jpg`
  // An extension that is not a picture's is kept and added to: "a.txt" becomes "a.txt.jpg".
  return /\.(jpe?g|png|gif|webp|bmp|hei[cf])$/i.test(name) ? name : `${name}.jpg`
}

async function getBuyerQiniuUploadToken(body: { fileName: string; scene: string }): Promise<QiniuUploadCredential> {
  return readQiniuCredential(await httpClient.post(`${families.files}/qiniu/upload-token`, body))
}

type QiniuAnswer = Partial<Record<'error' | 'message' | 'accessUrl' | 'url' | 'key', string>>

/**
 * Undefined means an unreadable body; an empty one counts as an answer without fields.
 */
function readQiniuAnswer(body: string): QiniuAnswer | undefined {
  try {
    return JSON.parse(body || '{}')
  } catch {
    return undefined
  }
}

async function uploadToQiniu(path: LocalPath, credential: QiniuUploadCredential): Promise<string> {
  const { token, objectKey, accessUrl } = credential
  const form = { token, key: objectKey }
  const url = toHttps(credential.uploadUrl)
  const { statusCode, data } = await upload({ url, path, field: 'file', form }).catch((failure: unknown) => {
    throw new Error(reasonOr('上传失败，请检查网络', failure))
  })
  const answer = readQiniuAnswer(data)
  // The status comes before the unreadable body, so that a 500 with an HTML page is reported as
  // "上传失败(500)".
  if (!isSuccess(statusCode)) throw new Error(answer?.error || answer?.message || `上传失败(${statusCode})`)
  if (!answer) throw new Error('解析上传响应失败')
  // The credential's address wins over those in the answer; if none is given, the key is resolved
  // on the CDN host.
  return toHttps(accessUrl || answer.accessUrl || answer.url) || resolveCdnUrl(answer.key || objectKey)
}

async function uploadBuyerImageToQiniu(path: LocalPath, options: QiniuUploadOptions): Promise<UploadResult> {
  const scene = options.scene.trim()
  if (!path.trim()) throw new Error('待上传图片路径为空')
  if (!scene) throw new Error('图片上传场景为空')
  const credential = await getBuyerQiniuUploadToken({ fileName: toImageFileName(path, options.fileName), scene })
  // Checked before the transfer, as nothing can be sent without an address, a token and a key.
  if (!credential.uploadUrl || !credential.token || !credential.objectKey) throw new Error('七牛上传凭证无效')
  const url = await uploadToQiniu(path, credential)
  return { provider: 'qiniu', bucket: credential.bucket || undefined, objectKey: credential.objectKey, url }
}

async function createBuyerTemporaryImageUrl(objectKey: string): Promise<string> {
  const key = objectKey.trim()
  if (!key) throw new Error('图片对象标识为空')
  // The key travels in the query and the body stays empty; encoding turns "a/1" into "a%2F1".
  const path = `${families.files}/createTemporaryUrls?imageUrl=${encodeURIComponent(key)}`
  const url = toHttps(text(await httpClient.post(path, undefined, { needToast: false })))
  if (!/^https:\/\/\S+$/i.test(url)) throw new Error('图片临时访问地址无效')
  return url
}

/**
 * Private pictures (certification, after-sales evidence) go to a bucket that only temporary links open, public ones to
 * the CDN's store. Files of one call go up side by side, and the call fails with the first that fails.
 */
export const uploadApi = {
  getAliOssStsToken,
  clearAliOssStsCache,
  uploadFileToAliOss,
  uploadImageToAliOss: uploadFileToAliOss,
  async uploadImagesToAliOss(paths: LocalPath[], options: OssUploadOptions = {}): Promise<UploadResult[]> {
    // the files would overwrite each other
    if (options.objectKey !== undefined && paths.length > 1) throw new Error('多个文件不能使用同一个 OSS 对象 Key')
    // Results stand in the order of the paths. A failure rejects the call but does not stop the
    // other transfers.
    return Promise.all(paths.map((path) => uploadFileToAliOss(path, options)))
  },
  createBuyerTemporaryImageUrl,
  getBuyerQiniuUploadToken,
  uploadBuyerImageToQiniu,
  uploadBuyerImagesToQiniu: (paths: LocalPath[], options: QiniuUploadOptions): Promise<UploadResult[]> =>
    Promise.all(paths.map((path) => uploadBuyerImageToQiniu(path, options))),
  uploadBuyerAvatar: (path: LocalPath, fileName?: string): Promise<UploadResult> =>
    uploadBuyerImageToQiniu(path, { scene: 'avatar', fileName }),
}
