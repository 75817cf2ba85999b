/*
 * Tests private uploads, drawn pictures and video ranges through the addresses that the app would
 * use. The upload helper fetches a credential, signs a policy with it and posts the form, and the
 * refusal cases each change one input. A new buyer is made before each test; api reads token at
 * call time, so assigning another token switches buyers.
 */
import { createHmac } from 'node:crypto'
import { beforeEach, expect, it } from 'vitest'
import { useSandbox } from '../testing'

const { control, newBuyer, send } = useSandbox()
let token: string
beforeEach(() => {
  token = newBuyer().token
})

const api = async (method: string, path: string) =>
  (await send(`https://api.sandbox.test/apis/basic/buyer/${path}`, { method, headers: { token } })).json()

/**
 * What is given here replaces the value upload would use; end is the policy's end in milliseconds.
 */
interface Change {
  key?: string
  secret?: string
  securityToken?: string
  end?: number
}
/** Uploads a small text as the app does, with one thing changed. */
async function upload(scene: string, change: Change = {}) {
  const { data: given } = await api('GET', `upload/sts-token?scene=${scene}`)
  const prefix = `${given.objectKeyPrefix}/`
  const key = change.key ?? `${prefix}1.txt`
  // The UTC date as eight digits. It goes into both the signing key and x-oss-credential, from
  // which the server derives the key again, so the two must agree.
  const day = new Date().toISOString().slice(0, 10).replaceAll('-', '')
  const securityToken = change.securityToken ?? given.securityToken
  // The base64 text itself is signed and sent. With a changed key the starts-with condition is
  // left empty and matches anything, so the refusal has to come from the server's own folder
  // check.
  const policy = Buffer.from(
    JSON.stringify({
      expiration: new Date(change.end ?? Date.now() + 60_000).toISOString(),
      conditions: [
        { bucket: given.bucketName },
        ['starts-with', '$key', change.key ? '' : prefix],
        { 'x-oss-security-token': securityToken },
      ],
    }),
  ).toString('base64')
  const hmac = (secret: string | Buffer, text: string) => createHmac('sha256', secret).update(text).digest()
  // Each digest becomes the secret for the next part, so the order of the parts matters and must
  // be that of checkForm.
  const signingKey = [day, 'cn-hangzhou', 'oss', 'aliyun_v4_request'].reduce<string | Buffer>(
    hmac,
    `aliyun_v4${change.secret ?? given.accessKeySecret}`,
  )
  const form = new FormData()
  const fields = {
    key,
    policy,
    'x-oss-credential': `${given.accessKeyId}/${day}/cn-hangzhou/oss/aliyun_v4_request`,
    'x-oss-signature': hmac(signingKey, policy).toString('hex'),
    'x-oss-security-token': securityToken,
  }
  for (const [name, value] of Object.entries(fields)) form.append(name, value)
  form.append('file', new File(['执照'], '1.txt', { type: 'text/plain' }))
  const answer = await send(`${given.bucketName}.${given.endpoint}/`, { method: 'POST', body: form })
  return { key, status: answer.status, etag: answer.headers.get('etag'), text: await answer.text() }
}

it('keeps a signed upload private: seen by its owner, for five minutes', async () => {
  const { key, status, etag } = await upload('certification')
  expect([status, etag]).toEqual([200, expect.stringMatching(/^"[0-9A-F]{32}"$/)])
  const link = (await api('POST', `files/createTemporaryUrls?imageUrl=${encodeURIComponent(key)}`)).data
  expect(await (await send(link)).text()).toBe('执照')
  // Without its query the address has no signature, and the CDN does not look into the private
  // bucket.
  expect((await send(link.split('?')[0])).status).toBe(403)
  expect((await send(`cdn.sandbox.test/${key}`)).status).toBe(404)

  // Knowing the key is not enough: another buyer gets no link to it. The owner's token is put back
  // for the last check.
  const owner = token
  token = newBuyer().token
  expect(await api('POST', `files/createTemporaryUrls?imageUrl=${encodeURIComponent(key)}`)).toMatchObject({
    code: '500',
  })
  token = owner
  // An expiry must lie after the present, so moving on by exactly the life of the link already
  // ends it.
  control('clock.advance', { ms: 5 * 60_000 })
  expect((await send(link)).status).toBe(403)
})

// All four answer 403, so the reason is what proves which check refused.
it.each<[string, Change, string]>([
  ['another secret', { secret: 'guessed' }, 'signature does not match'],
  ['an ended policy', { end: Date.now() - 1000 }, 'Policy: expired'],
  ["another buyer's folder", { key: 'private/certification/1/1.txt' }, 'outside the granted folder'],
  ['a foreign security token', { securityToken: 'x' }, '<Code>InvalidSecurityToken'],
])('refuses an upload with %s', async (_, change, reason) => {
  const { status, text } = await upload('certification', change)
  expect([status, text]).toEqual([403, expect.stringContaining(reason)])
})

it('draws pictures from their keys and sends videos in parts', async () => {
  // Nobody uploaded this key: the picture is drawn on request, and the resizing query is not part
  // of the key.
  const drawn = await send('cdn.sandbox.test/picture/product/honey/bread.butter.svg?imageView2/2/w/480/q/75')
  expect([drawn.headers.get('content-type'), await drawn.text()]).toEqual([
    'image/svg+xml',
    expect.stringContaining('<svg'),
  ])
  // Both ends of a range count, so 4 to 9 is six bytes.
  const part = await send('cdn.sandbox.test/video/bread.webm', { headers: { range: 'bytes=4-9' } })
  expect([part.status, (await part.arrayBuffer()).byteLength]).toEqual([206, 6])
  expect(part.headers.get('content-range')).toMatch(/^bytes 4-9\/\d+$/)
  expect((await send('cdn.sandbox.test/nobody/uploaded/this.png')).status).toBe(404)
})
