import { hmacSha256, randomBytes, toBase64, toHex } from '@/host/codec'
import { fileExtensionOf, fileNameOf } from './fileNames'

/** Temporary leave to write below one folder of a bucket. */
export interface StsCredential {
  accessKeyId: string
  accessKeySecret: string
  securityToken: string
  bucketName: string
  endpoint: string
  objectKeyPrefix: string
  /** ms */
  expiration: number
  publicBaseUrl?: string
  visibility?: string
}

/** `code` and `requestId` are the object storage's own, "" when it sent none. */
export class AliOssUploadError extends Error {
  override name = 'AliOssUploadError'
  constructor(
    message: string,
    readonly code = '',
    readonly requestId = '',
  ) {
    super(message)
  }
}

export const isOssTokenExpiredError = (failure: unknown): boolean =>
  failure instanceof AliOssUploadError && ['SecurityTokenExpired', 'InvalidSecurityToken'].includes(failure.code)

/** The storage, or the app itself, finds that what has just been signed is over or has not begun. */
export const isOssClockError = (failure: unknown): boolean =>
  failure instanceof AliOssUploadError &&
  (['SecurityTokenExpired', 'RequestTimeTooSkewed'].includes(failure.code) ||
    (failure.code === 'AccessDenied' && /expired/i.test(failure.message)))

export interface OssUploadTarget {
  uploadUrl: string
  region: string
}

/** The bucket's own address; the endpoint may name the bucket already. `serviceDomain` is what regional endpoints end in. */
export function resolveOssUploadTarget(endpoint: string, bucketName: string, serviceDomain: string): OssUploadTarget {
  const bucket = bucketName.trim()
  if (!/^[a-z\d][a-z\d-]{1,62}[a-z\d]$/i.test(bucket)) throw new Error('OSS Bucket 名称无效')
  if (!endpoint.trim()) throw new Error('OSS Endpoint 为空')
  const host = endpoint
    .trim()
    .replace(/^https?:\/\//i, '')
    .replace(/[/?#].*$/s, '')
  if (!host) throw new Error('OSS Endpoint 格式无效')

  const namesBucket = host.toLowerCase().startsWith(`${bucket.toLowerCase()}.`)
  const regional = namesBucket ? host.slice(bucket.length + 1) : host
  const domain = serviceDomain.replaceAll('.', '\\.')
  const region = new RegExp(`^oss-([a-z\\d-]+?)(-internal)?\\.${domain}(:\\d+)?$`, 'i').exec(regional)?.[1]
  if (!region) throw new Error('无法从 OSS Endpoint 解析地域，请使用阿里云标准 Endpoint')
  return { uploadUrl: `https://${bucket}.${regional}`, region }
}

const leavesFolder = (key: string) => key.includes('\\') || key.split('/').includes('..')

export function normalizeOssPrefix(prefix: string): string {
  const folder = prefix.trim().replace(/^\/+|\/+$/g, '')
  if (!folder || leavesFolder(folder)) throw new Error('OSS 上传目录前缀无效')
  return `${folder}/`
}

/** A key of its own for each file, or the caller's when it lies in the granted folder. */
export function buildOssObjectKey(
  prefix: string,
  filePath: string,
  now: number,
  { fileName, objectKey }: { fileName?: string; objectKey?: string } = {},
): string {
  const folder = normalizeOssPrefix(prefix)
  if (objectKey !== undefined) {
    const key = objectKey.trim()
    if (!key.startsWith(folder) || key === folder || leavesFolder(key)) {
      throw new Error('自定义 OSS 对象 Key 超出授权目录')
    }
    return key
  }
  const extension = fileExtensionOf(fileName?.trim() || fileNameOf(filePath))
  const ending = extension && extension.length <= 16 ? `.${extension}` : ''
  return `${folder}${now}-${toHex(randomBytes(10))}${ending}`
}

const SIGNATURE_VERSION = 'OSS4-HMAC-SHA256'
const REQUEST_SCOPE = 'aliyun_v4_request'
const POLICY_LIFE = 600_000
/** The policy ends this long before the credential does. */
const EXPIRY_MARGIN = 60_000

/** The form fields, in order, that let the bucket take one file under `objectKey`. */
export function signOssPostPolicy(
  credential: StsCredential,
  objectKey: string,
  region: string,
  now: number,
): Record<string, string> {
  const folder = normalizeOssPrefix(credential.objectKeyPrefix)
  if (!objectKey.startsWith(folder)) throw new Error('OSS 对象 Key 超出授权目录')
  const end = Math.min(now + POLICY_LIFE, credential.expiration - EXPIRY_MARGIN)
  if (!(end > now)) throw new AliOssUploadError('OSS 临时上传凭证已过期', 'SecurityTokenExpired')

  const date = new Date(now).toISOString().replace(/[-:]|\.\d+/g, '')
  const day = date.slice(0, 8)
  const signed = {
    'x-oss-signature-version': SIGNATURE_VERSION,
    'x-oss-credential': [credential.accessKeyId, day, region, 'oss', REQUEST_SCOPE].join('/'),
    'x-oss-date': date,
  }
  const token = { 'x-oss-security-token': credential.securityToken }
  const policy = toBase64(
    JSON.stringify({
      expiration: new Date(end).toISOString(),
      conditions: [
        { bucket: credential.bucketName },
        ['starts-with', '$key', folder],
        ...Object.entries({ ...signed, ...token }).map(([name, value]) => ({ [name]: value })),
      ],
    }),
  )
  const signingKey = [day, region, 'oss', REQUEST_SCOPE].reduce<string | Uint8Array>(
    hmacSha256,
    `aliyun_v4${credential.accessKeySecret}`,
  )
  return {
    key: objectKey,
    policy,
    ...signed,
    'x-oss-signature': toHex(hmacSha256(signingKey, policy)),
    ...token,
    success_action_status: '200',
  }
}
