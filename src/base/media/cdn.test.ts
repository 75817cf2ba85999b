/*
 * Checks how addresses are built: the change to https, object keys put on the CDN host, thumbnail
 * parameters and the lookup of pictures named in code. The host is read at each call, first from
 * storage and then from the build, so the tests run on an in-memory storage and a fixed build
 * domain.
 */
import { replaceHost, memoryStorage } from '@/host/testing'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { assetKeyFor, assetUrl, ASSET_GROUPS } from './assets'
import { buildCdnThumbnailUrl, getCdnDomain, resolveCdnUrl, resolveContentMediaUrl } from './cdn'
import { toHttps } from './toHttps'

// Vitest lifts this above the imports, so `cdn.ts` loads with the fake domain. The port stays in
// built addresses but is cut off when hosts are compared, which is why plain `cdn.test` counts as
// the CDN below.
vi.mock('@/config/buildEnv', () => ({ buildEnv: { cdnDomain: 'cdn.test:8443' } }))

const storage = memoryStorage()
let undo = () => {}
beforeEach(() => {
  undo = replaceHost({ storage })
})
afterEach(() => {
  // All tests share one storage; a `qiniu_domains` entry left behind would replace `cdn.test:8443`
  // in the tests that follow.
  storage.content.clear()
  undo()
})

test.each([
  [' http://a.test/x ', 'https://a.test/x'],
  ['HTTP://a.test/x', 'https://a.test/x'],
  ['//a.test/x', 'https://a.test/x'],
  ['https://a.test/x', 'https://a.test/x'],
  ['', ''],
  [null, ''],
])('%s over https is %s', (address, secure) => expect(toHttps(address)).toBe(secure))

test.each([
  ['/static/common/icons/x.png', '/static/common/icons/x.png'],
  ['//other.test/x.png', 'https://other.test/x.png'],
  ['HTTP://other.test/x.png', 'https://other.test/x.png'],
  ['http://other.test/a%20b//x.png/?sign=a+b%2F%3D&e=1#p', 'https://other.test/a%20b//x.png/?sign=a+b%2F%3D&e=1#p'],
  ['/private/x.png/', 'https://cdn.test:8443/private/x.png'],
  [undefined, ''],
])('%s shows as %s', (value, address) => {
  // A key loses its outer slashes, while a whole address keeps its path, escapes, query and
  // fragment to the letter.
  expect([resolveCdnUrl(value), resolveContentMediaUrl(value)]).toEqual([address, address])
})

test('the host that the backend named wins over the build', () => {
  // The full-width comma separates hosts too; blank, scheme and path are cut from the first one.
  storage.setItem('qiniu_domains', ' https://img.test/path，other.test')
  expect(getCdnDomain()).toBe('img.test')
})

describe('thumbnails', () => {
  // Width 0 counts as absent and gives 480, whereas -5 is raised to 1 and 5000 lowered to 2000.
  // Fractions are cut, not rounded: 320.9 gives 320.
  const base = 'https://cdn.test:8443/a.jpg'
  test.each([
    [undefined, `${base}?imageView2/2/w/480/q/75`],
    [{ width: 0, quality: 150 }, `${base}?imageView2/2/w/480/q/100`],
    [{ width: -5 }, `${base}?imageView2/2/w/1/q/75`],
    [{ width: 5000, format: 'webp' as const }, `${base}?imageView2/2/w/2000/q/75/format/webp`],
    [{ width: 320.9 }, `${base}?imageView2/2/w/320/q/75`],
  ])('with %o', (options, address) => expect(buildCdnThumbnailUrl('a.jpg', options)).toBe(address))

  test('extend a query and reach sub-domains', () => {
    // The host passes because it ends in `.cdn.test`, and the query already there makes `&` the
    // joint.
    expect(buildCdnThumbnailUrl('https://eu.cdn.test/a.jpg?v=1')).toBe(
      'https://eu.cdn.test/a.jpg?v=1&imageView2/2/w/480/q/75',
    )
  })

  // One reason each: a foreign host, a host that matches only without the dot, a picture already
  // processed, a video in capitals before a query, and a package file.
  test.each([
    'https://other.test/a.jpg',
    'https://notcdn.test/a.jpg',
    'https://cdn.test/a.jpg?imageMogr2/rotate/90',
    'https://cdn.test/a.MP4?v=1',
    '/static/a.jpg',
  ])('leave %s alone', (address) => expect(buildCdnThumbnailUrl(address)).toBe(address))
})

test('pictures of the code are found on the CDN, files of the package stay', () => {
  expect(assetKeyFor('/static/pages/assistant/personal.png')).toBe(
    'buyer/assets/v1/pages/assistant/personal.725730e6.png',
  )
  // The eight characters are left open, so the test holds when that part of the key changes.
  expect(assetKeyFor('applet/images/home/category-dried-fruit.png')).toMatch(
    /^buyer\/content\/catalog\/categories\/dried-fruit\/category-dried-fruit\.[\w-]{8}\.png$/,
  )
  expect(assetUrl(ASSET_GROUPS.home.marketEntry)).toBe(
    'https://cdn.test:8443/buyer/assets/v1/pages/home/market.FtUJw5VB.png',
  )
  expect(assetUrl('/static/common/icons/navigation.png')).toBe('/static/common/icons/navigation.png')
})
