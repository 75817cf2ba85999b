/*
 * Stores and serves files in two places: a private bucket read through signed links that expire,
 * and a public CDN. For a private upload the sts-token route gives out a credential, the client
 * signs a form with it, and checkForm verifies the form before the file is kept. A public upload
 * needs a token made for one key. Reads try the uploads first, then shipped files and drawings.
 * State lives in db.media, and expiry follows the sandbox clock.
 */
import { createHash, createHmac, randomBytes, timingSafeEqual } from 'node:crypto'
import { existsSync, readFileSync } from 'node:fs'
import { extname, normalize } from 'node:path'
import { fileURLToPath } from 'node:url'
import { clock, db, defineFamily, HOUR, MINUTE, newId, raw, Refusal, SECOND } from '../kit'
import { drawAppImage } from '../media/appImages'
import { drawKey } from '../media/draw'

interface StoredFile {
  bytes: Uint8Array<ArrayBuffer>
  type: string
}
/**
 * What the server remembers of a credential, filed under its access key id. prefix has no slash at
 * its end, and expiration is in milliseconds.
 */
interface Credential {
  accessKeySecret: string
  securityToken: string
  prefix: string
  expiration: number
}
interface MediaState {
  /** uploads by key: buyers' own in the bucket, public ones on the CDN */
  bucket: Map<string, StoredFile>
  cdn: Map<string, StoredFile>
  credentials: Map<string, Credential>
  /** upload tokens of the CDN's store, with the key that each is for */
  uploadTokens: Map<string, string>
  /** keys that other buyers may see, by buyer */
  shown: Map<string, Set<string>>
}
declare module '../kit' {
  interface Db {
    media: MediaState
  }
}

const BUCKET = 'buyer-private'
const REGION = 'cn-hangzhou'
const ENDPOINT = `oss-${REGION}.sandbox.test`
const CDN = 'cdn.sandbox.test'
const LINK_LIVES = 5 * MINUTE

const files = fileURLToPath(new URL('../media/files/', import.meta.url))
const types: Record<string, string> = {
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.png': 'image/png',
  '.gif': 'image/gif',
  '.webp': 'image/webp',
  '.svg': 'image/svg+xml',
  '.webm': 'video/webm',
  '.mp4': 'video/mp4',
  '.pdf': 'application/pdf',
}
const typeOf = (key: string) => types[extname(key).toLowerCase()] ?? 'application/octet-stream'

/** The address of a public key: pictures, files, uploads to the CDN. */
export const publicUrl = (key: string): string => `https://${CDN}/${key}`

/**
 * The expiry is part of the signed text, so a link with a changed Expires no longer matches its
 * signature.
 */
const signatureOf = (key: string, expires: string) =>
  createHmac('sha256', 'temporary links').update(`${key}\n${expires}`).digest('hex')

/** An address at which anybody can see the key for five minutes. */
export function temporaryUrl(key: string): string {
  // Whole seconds, rounded down: at 1,000,900 ms the link ends at second 1300, a little under five
  // minutes later.
  const expires = String(Math.floor((clock.now() + LINK_LIVES) / SECOND))
  // Encodes segment by segment to keep the slashes; the signature covers the key before encoding.
  const path = key.split('/').map(encodeURIComponent).join('/')
  return `https://${BUCKET}.${ENDPOINT}/${path}?Expires=${expires}&Signature=${signatureOf(key, expires)}`
}
/** Lets a buyer see another's private upload, such as a picture sent in their chat. */
export function showTo(buyerId: string, key: string): void {
  // add returns the set itself, so a first key both creates and stores the buyer's set.
  db.media.shown.set(buyerId, (db.media.shown.get(buyerId) ?? new Set()).add(key))
}

/** A shipped file or a drawn picture, if the key is one. */
function ownPicture(key: string): StoredFile | undefined {
  // The leading slash stops .. from climbing above the root: ../../a.png becomes a.png.
  const path = normalize(`/${key}`).slice(1)
  // An extension missing from the types table is passed over here, even if such a file exists.
  if (path && typeOf(path) !== 'application/octet-stream' && existsSync(files + path)) {
    return { bytes: new Uint8Array(readFileSync(files + path)), type: typeOf(path) }
  }
  const drawn = drawKey(key) ?? drawAppImage(key)
  return drawn === undefined ? undefined : { bytes: new TextEncoder().encode(drawn), type: 'image/svg+xml' }
}

/** Whole, or the part that a video player asks for. */
function send({ bytes, type }: StoredFile, request: Request): Response {
  const headers = { 'accept-ranges': 'bytes', 'cache-control': 'max-age=3600' }
  // Reads one range with a first byte. No header, or another form such as bytes=-500, gets the
  // whole file.
  const [, first, last] = /^bytes=(\d+)-(\d*)$/.exec(request.headers.get('range') ?? '') ?? []
  if (first === undefined) return raw(bytes, { type, headers })
  const from = Number(first)
  // An open or too distant end stops at the last byte: bytes=4- of a 10-byte file means 4 to 9.
  const to = Math.min(last ? Number(last) : Infinity, bytes.length - 1)
  const range = `bytes ${from > to ? '*' : `${from}-${to}`}/${bytes.length}`
  if (from > to) return raw(null, { status: 416, headers: { 'content-range': range } })
  return raw(bytes.slice(from, to + 1), { status: 206, type, headers: { ...headers, 'content-range': range } })
}

/**
 * The type sent with the file wins; its extension counts only when there is none.
 */
const store = async (file: File): Promise<StoredFile> => ({
  bytes: new Uint8Array(await file.arrayBuffer()),
  type: file.type || typeOf(file.name),
})

/**
 * Carries the code for the XML answer. The upload route turns only this class into a 403 and
 * throws other errors on.
 */
class Denied extends Error {
  constructor(
    readonly code: 'AccessDenied' | 'InvalidSecurityToken',
    message: string,
  ) {
    super(message)
  }
}
const xmlError = ({ code, message }: Denied) =>
  raw(
    `<?xml version="1.0" encoding="UTF-8"?>\n<Error><Code>${code}</Code><Message>${message}</Message><RequestId>${newId()}</RequestId></Error>`,
    { status: 403, type: 'application/xml' },
  )

/** Whether the form was signed by the credential's holder, for this key, and is still good. */
function checkForm(field: (name: string) => string): void {
  // The order matters: credential first, then signature, then the policy. The policy is parsed
  // only once its signature has matched.
  const key = field('key')
  const [keyId = '', day = '', region = '', service = '', scope = ''] = field('x-oss-credential').split('/')
  const credential = db.media.credentials.get(keyId)
  if (
    !credential ||
    credential.securityToken !== field('x-oss-security-token') ||
    credential.expiration <= clock.now()
  ) {
    throw new Denied('InvalidSecurityToken', 'The security token you provided is invalid or has expired.')
  }
  // Repeats the client's derivation, each digest being the secret for the next part. The parts
  // come from the form, so region, service and scope are compared with the expected ones below.
  const signingKey = [day, region, service, scope].reduce<Buffer | string>(
    (secret, part) => createHmac('sha256', secret).update(part).digest(),
    `aliyun_v4${credential.accessKeySecret}`,
  )
  const expected = createHmac('sha256', signingKey).update(field('policy')).digest()
  // Text that is not hexadecimal decodes to fewer bytes. timingSafeEqual throws on unequal
  // lengths, so the lengths are compared before it.
  const signature = Buffer.from(field('x-oss-signature'), 'hex')
  if (
    `${region}/${service}/${scope}` !== `${REGION}/oss/aliyun_v4_request` ||
    signature.length !== expected.length ||
    !timingSafeEqual(signature, expected)
  ) {
    throw new Denied('AccessDenied', 'The request signature does not match.')
  }
  const policy = JSON.parse(Buffer.from(field('policy'), 'base64').toString()) as {
    expiration: string
    conditions: (Record<string, string> | [string, string, string])[]
  }
  // Negated so that an unreadable date, which parses to NaN, counts as expired.
  if (!(Date.parse(policy.expiration) > clock.now()))
    throw new Denied('AccessDenied', 'Invalid according to Policy: expired.')
  // The bucket is not taken from the form but from the constant.
  const value = (name: string) => (name === 'bucket' ? BUCKET : field(name))
  const met = policy.conditions.every((condition) => {
    // A condition is either an object of exact values or a triple such as ['starts-with', '$key',
    // 'private/']; slice(1) drops the dollar sign.
    if (!Array.isArray(condition)) return Object.entries(condition).every(([name, wanted]) => value(name) === wanted)
    const [how, name, wanted] = condition
    return how === 'starts-with' ? value(name.slice(1)).startsWith(wanted) : value(name.slice(1)) === wanted
  })
  // The client writes the conditions itself, so the folder is checked apart from them. The slash
  // after the prefix matters: without it, buyer 1 could write into the folder of buyer 12.
  if (!met || !key.startsWith(`${credential.prefix}/`) || key.split('/').includes('..')) {
    throw new Denied('AccessDenied', 'Invalid according to Policy: the object key is outside the granted folder.')
  }
}

export default defineFamily({
  name: 'media',
  routes: {
    '○ GET apis/basic/buyer/files/getQiniuDomains': () => CDN,
    'GET apis/basic/buyer/upload/sts-token'(c, db) {
      // scene loses its slashes and dots, so a/../b becomes ab and stays one segment. The buyer's
      // id must remain the third segment, where createTemporaryUrls looks for the owner.
      const credential = {
        accessKeySecret: randomBytes(15).toString('base64url'),
        securityToken: randomBytes(60).toString('base64'),
        prefix: `private/${c.text('scene').replace(/[^\w-]/g, '') || 'default'}/${c.buyer.id}`,
        expiration: clock.now() + HOUR,
      }
      const accessKeyId = `STS.${randomBytes(12).toString('base64url')}`
      db.media.credentials.set(accessKeyId, credential)
      return {
        accessKeyId,
        accessKeySecret: credential.accessKeySecret,
        securityToken: credential.securityToken,
        bucketName: BUCKET,
        endpoint: ENDPOINT,
        objectKeyPrefix: credential.prefix,
        expiration: credential.expiration,
        visibility: 'PRIVATE',
      }
    },
    'POST apis/basic/buyer/files/createTemporaryUrls'(c, db) {
      const key = c.text('imageUrl')
      const isPrivate = key.startsWith('private/')
      const own = key.split('/')[2] === c.buyer.id || db.media.shown.get(c.buyer.id)?.has(key)
      // A private key must be in the bucket and be the buyer's own or one that showTo shared with
      // them. Any other key must be a shipped file or a drawing; public uploads are refused, as
      // the link would read the bucket.
      if (isPrivate ? !own || !db.media.bucket.has(key) : !ownPicture(key)) throw new Refusal('图片不存在')
      return temporaryUrl(key)
    },
    'POST apis/basic/buyer/files/qiniu/upload-token'(c, db) {
      const extension = extname(c.text('fileName')).toLowerCase()
      // The server makes the key, and the client affects only the scene and the extension.
      const objectKey = `public/${c.text('scene').replace(/[^\w-]/g, '')}/${c.buyer.id}/${newId()}${extension}`
      const token = randomBytes(30).toString('base64url')
      db.media.uploadTokens.set(token, objectKey)
      // The token ends by being removed, so the upload route needs no look at the time.
      clock.at(clock.now() + HOUR, () => db.media.uploadTokens.delete(token))
      return {
        uploadUrl: 'https://up.sandbox.test/',
        token,
        objectKey,
        bucket: 'buyer-public',
        accessUrl: publicUrl(objectKey),
      }
    },
    '○ POST https://:bucket{[a-z0-9-]+\\.oss-[a-z0-9-]+\\.sandbox\\.test}/'(c, db) {
      return c.request.formData().then(async (form) => {
        try {
          // A missing field becomes empty text, so checkForm can compare it without a test for
          // null.
          checkForm((name) => String(form.get(name) ?? ''))
        } catch (error) {
          if (error instanceof Denied) return xmlError(error)
          throw error
        }
        const file = form.get('file')
        if (!(file instanceof File)) throw new Refusal('no file', 'InvalidArgument', 400)
        const stored = await store(file)
        db.media.bucket.set(String(form.get('key')), stored)
        return raw(null, {
          headers: { etag: `"${createHash('md5').update(stored.bytes).digest('hex').toUpperCase()}"` },
        })
      })
    },
    '○ GET https://:bucket{[a-z0-9-]+\\.oss-[a-z0-9-]+\\.sandbox\\.test}/:key{.+}'(c, db) {
      const { key = '' } = c.params
      const expires = c.text('Expires')
      // Signs the key and the Expires text again as they came. Expires is in seconds and the clock
      // in milliseconds, hence the factor.
      const signed = c.text('Signature') === signatureOf(key, expires) && Number(expires) * SECOND > clock.now()
      if (!signed) return xmlError(new Denied('AccessDenied', 'Request has expired.'))
      const found = db.media.bucket.get(key) ?? ownPicture(key)
      return found ? send(found, c.request) : raw('Not found', { status: 404 })
    },
    '○ POST https://up.sandbox.test/': async (c, db) => {
      const form = await c.request.formData()
      const token = String(form.get('token') ?? '')
      const key = db.media.uploadTokens.get(token)
      const file = form.get('file')
      // A token serves only its own key: an unknown, ended or mismatched one gets 401 before the
      // file is looked at.
      if (!key || key !== form.get('key'))
        return raw('{"error":"bad token"}', { status: 401, type: 'application/json' })
      if (!(file instanceof File))
        return raw('{"error":"file is not specified"}', { status: 400, type: 'application/json' })
      const stored = await store(file)
      db.media.cdn.set(key, stored)
      return { key, hash: createHash('sha1').update(stored.bytes).digest('base64url') }
    },
    '○ GET https://cdn.sandbox.test/:key{.+}'(c, db) {
      const { key = '' } = c.params
      // The private bucket is not consulted here, so knowing a private upload's key does not open
      // it.
      const found = db.media.cdn.get(key) ?? ownPicture(key)
      return found ? send(found, c.request) : raw('Not found', { status: 404 })
    },
  },
  seed(db) {
    db.media = { bucket: new Map(), cdn: new Map(), credentials: new Map(), uploadTokens: new Map(), shown: new Map() }
  },
})
