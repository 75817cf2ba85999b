/*
 * Sends real files through uploadApi to the sandbox backend and fetches them back, so that
 * signing, storing and linking are tried together. Before each test a new buyer is created, memory
 * storage replaces the host's, and the buyer's session goes into a fresh Pinia. A picture's
 * content is its name, so the fetched text tells which file arrived where.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { connectSandbox } from '@/../sandbox/browser/testing'
import { httpClient } from '@/base/request/request'
import { addBlob } from '@/host/localFiles'
import { memoryStorage, replaceHost } from '@/host/testing'
import { useUserStore } from '@/shared/account/userStore'
import { uploadApi } from './upload'

let undo = () => {}

beforeEach(async () => {
  const { control } = await connectSandbox()
  const buyer = (await control('buyer.create')) as { buyerId: string; token: string }
  undo = replaceHost({ storage: memoryStorage() })
  setActivePinia(createPinia())
  useUserStore().setSession({
    token: buyer.token,
    expiresAt: null,
    userInfo: { userId: buyer.buyerId, userType: 2, username: '' },
  })
})
afterEach(() => undo())

/** Its content is its name. */
const picture = (name: string) => addBlob(new Blob([name], { type: 'image/png' }), name)
const textAt = async (url = '') => (await fetch(url)).text()

test('a private picture goes into the bucket, and only a temporary link shows it', async () => {
  const paths = [picture('执照 1.PNG'), picture('门头.jpg')]
  const results = await uploadApi.uploadImagesToAliOss(paths, { scene: 'certification' })
  expect(results).toMatchObject([{ provider: 'ali-oss', visibility: 'PRIVATE', etag: expect.any(String) }, {}])
  expect(results.map(({ objectKey }) => objectKey.replace(/.*\./, ''))).toEqual(['png', 'jpg'])

  const links = await Promise.all(results.map(({ objectKey }) => uploadApi.createBuyerTemporaryImageUrl(objectKey)))
  expect(await Promise.all(links.map(textAt))).toEqual(['执照 1.PNG', '门头.jpg'])
  // The part before the "?" names the object but carries no signature, so the bucket must refuse
  // it.
  expect((await fetch(links[0]?.split('?')[0] ?? '')).status).toBe(403)
})

test('a public picture shows at its address', async () => {
  // The name has no extension, so .jpg is added to it before the token is asked for; the address
  // below ends in it.
  const [result] = await uploadApi.uploadBuyerImagesToQiniu([picture('面包')], { scene: 'review' })
  expect(result).toMatchObject({ provider: 'qiniu', bucket: 'buyer-public' })
  expect(result?.url).toMatch(/^https:\/\/cdn\.sandbox\.test\/public\/review\/.*\.jpg$/)
  expect(await textAt(result?.url)).toBe('面包')
})

test('a credential that ends meanwhile costs one more, and no picture', async () => {
  const credential = await uploadApi.getAliOssStsToken('aftersales')
  // The cache hands out the very object it keeps, so this change reaches the uploads below.
  credential.securityToken += 'x' // to the bucket it is now one that has run out
  const get = vi.spyOn(httpClient, 'get')
  const paths = ['a.png', 'b.png', 'c.png'].map((name) => picture(name))
  const results = await uploadApi.uploadImagesToAliOss(paths, { scene: 'aftersales' })
  expect(results).toHaveLength(3)
  // The spy starts after the first credential came. The first refusal drops that one; the other
  // two uploads find it gone and share its replacement.
  expect(get).toHaveBeenCalledTimes(1)
})

test('one key is not for several files', async () => {
  const objectKey = 'private/review/1.png'
  await expect(uploadApi.uploadImagesToAliOss([picture('a'), picture('b')], { objectKey })).rejects.toThrow('对象 Key')
})
