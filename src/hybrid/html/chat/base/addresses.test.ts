/*
 * Checks which https address a stored picture path leads to.
 */
import { expect, it } from 'vitest'
import { resolveQiniuImageUrl } from './addresses'
import { runtimeConfig } from './runtimeConfig'

// Escapes, `+` and `/` in a query must survive untouched, or a signed address stops working.
it.each([
  ['http://img.test/a%2Fb.jpg?Expires=1&Signature=x%2By/+=', 'https://img.test/a%2Fb.jpg?Expires=1&Signature=x%2By/+='],
  ['HTTPS://img.test/a.jpg', 'HTTPS://img.test/a.jpg'],
  ['//img.test/a.jpg', 'https://img.test/a.jpg'],
  [' /shop/a.jpg ', `${runtimeConfig.qiniuCdnOrigin}/shop/a.jpg`],
  [null, ''],
])('shows the picture %j over https', (path, address) => expect(resolveQiniuImageUrl(path)).toBe(address))
