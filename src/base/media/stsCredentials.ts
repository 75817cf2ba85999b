import { number, record, text, trimmedText } from '@/base/records'
import { httpClient, safeGetRequestToken } from '@/base/request/request'
import { serverTime } from '@/base/request/serverTime'
import { families } from '@/config/families'
import type { StsCredential } from './ossPolicy'

/** A credential is used again only while more than this is left of it, in ms. */
const REUSE_MARGIN = 120_000

/** Each of these must say something. */
const readNeeded = record({
  accessKeyId: text,
  accessKeySecret: text,
  securityToken: text,
  bucketName: text,
  endpoint: text,
  objectKeyPrefix: text,
})
const readRest = record({ expiration: number, publicBaseUrl: trimmedText, visibility: text })

const credentials = new Map<string, StsCredential>()
const requests = new Map<string, Promise<StsCredential>>()
/** A credential asked for before a clearing serves its callers, but is not kept. */
let generation = 0
let lastToken: string | undefined

const keyOf = (scene?: string) => scene?.trim() || '__default__'

function readCredential(answer: unknown): StsCredential {
  const leave = readNeeded(answer)
  const { expiration, publicBaseUrl, visibility } = readRest(answer)
  if (expiration === undefined || Object.values(leave).some((one) => !one.trim())) {
    throw new Error('阿里云 OSS 临时上传凭证无效')
  }
  return { ...leave, expiration, publicBaseUrl: publicBaseUrl || undefined, visibility: visibility || undefined }
}

async function requestCredential(scene?: string): Promise<StsCredential> {
  const started = generation
  const query = scene?.trim() ? { scene: scene.trim() } : undefined
  const credential = readCredential(await httpClient.get(`${families.upload}/sts-token`, query, { needToast: false }))
  if (generation === started) credentials.set(keyOf(scene), credential)
  return credential
}

/** Leave to upload for a scene. It belongs to the login that asked, so another login starts afresh. */
export async function getAliOssStsToken(scene?: string): Promise<StsCredential> {
  const token = safeGetRequestToken()
  if (lastToken !== undefined && lastToken !== token) clearAliOssStsCache()
  lastToken = token

  const key = keyOf(scene)
  const kept = credentials.get(key)
  if (kept && kept.expiration - serverTime() > REUSE_MARGIN) return kept
  const running = requests.get(key)
  if (running) return running
  const request = requestCredential(scene).finally(() => {
    if (requests.get(key) === request) requests.delete(key)
  })
  requests.set(key, request)
  return request
}

/** Without a scene: all. */
export function clearAliOssStsCache(scene?: string): void {
  generation++
  for (const map of [credentials, requests]) {
    if (scene === undefined) map.clear()
    else map.delete(keyOf(scene))
  }
}

/** Files that go up side by side fail together: only the first of them drops the credential. */
export function dropCredential(scene: string | undefined, refused: StsCredential): void {
  if (credentials.get(keyOf(scene)) === refused) clearAliOssStsCache(scene)
}
