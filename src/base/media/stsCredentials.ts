import { httpClient, safeGetRequestToken } from '@/base/request/request'
import { toText } from '@/base/values'
import { families } from '@/config/families'
import { now } from '@/host/clock'
import type { StsCredential } from './ossPolicy'

/** A credential is used again only while more than this is left of it, in ms. */
const REUSE_MARGIN = 120_000
const REQUIRED = [
  'accessKeyId',
  'accessKeySecret',
  'securityToken',
  'bucketName',
  'endpoint',
  'objectKeyPrefix',
] as const

const credentials = new Map<string, StsCredential>()
const requests = new Map<string, Promise<StsCredential>>()
/** A credential asked for before a clearing serves its callers, but is not kept. */
let generation = 0
let lastToken: string | undefined

const keyOf = (scene?: string) => scene?.trim() || '__default__'

function validate(answer: Partial<StsCredential> | null): StsCredential {
  const expiration = Number(answer?.expiration ?? NaN)
  const isComplete = REQUIRED.every((name) => typeof answer?.[name] === 'string' && answer[name].trim() !== '')
  if (!isComplete || !Number.isFinite(expiration)) throw new Error('阿里云 OSS 临时上传凭证无效')
  const publicBaseUrl = toText(answer?.publicBaseUrl).trim() || undefined
  return { ...(answer as StsCredential), expiration, publicBaseUrl }
}

async function requestCredential(scene?: string): Promise<StsCredential> {
  const started = generation
  const query = scene?.trim() ? { scene: scene.trim() } : undefined
  const credential = validate(await httpClient.get(`${families.upload}/sts-token`, query, { needToast: false }))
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
  if (kept && kept.expiration - now() > REUSE_MARGIN) return kept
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
