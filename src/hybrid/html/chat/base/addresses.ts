import { toHttps } from '@/base/media/toHttps'
import { toText } from '@/base/values'
import { runtimeConfig } from './runtimeConfig'

/** An object of the private bucket, as messages name it. */
export function isObjectKey(key: unknown): key is string {
  return (
    typeof key === 'string' &&
    key !== '' &&
    !/[\s\\?#\u0000-\u001f\u007f]|:\/\//.test(key) &&
    key.split('/').every((segment) => segment !== '' && segment !== '.' && segment !== '..')
  )
}

/** Without a user's name, a fragment or blanks: nothing that hides where it leads. */
export const httpsMediaUrl = (value: unknown): value is string =>
  typeof value === 'string' && /^https:\/\/[^/?#@\s]+([/?][^#\s]*)?$/i.test(value)

/** Address of a picture as the server's records name it: a path on the CDN or a whole address. */
export function resolveQiniuImageUrl(path: unknown): string {
  const text = toText(path).trim()
  if (!text || /^(https?:)?\/\//i.test(text)) return toHttps(text)
  const { qiniuCdnOrigin } = runtimeConfig
  return qiniuCdnOrigin && `${qiniuCdnOrigin}/${text.replace(/^\/+/, '')}`
}
