/*
 * Checks a link and returns a new object with just the fields of its kind. The type is read first,
 * because it decides which other keys are allowed; unknown types and targets are refused. There is
 * no draft mode here, so an unfinished link has to be given as none.
 */
import { expectKeys, expectNonEmptyString, expectObject, expectString } from './checks'
import { failValidation } from './errors'

/** What a tap on a title, a poster or a cell of a magic cube leads to. */
export type DecorationLink =
  | { type: 'none' }
  | { type: 'external'; url: string }
  | { type: 'internal'; target: 'productDetail'; params: { spuId: string } }
  | { type: 'internal'; target: 'shopCategory'; params: { categoryId: string } }

/** A secure address of a named host. */
export const HTTPS_WHITELIST_PATTERN = /^https:\/\/([a-zA-Z\d-]+\.)+[a-zA-Z]{2,}(:\d+)?([/?#]\S*)?$/

export function validateDecorationLink(value: unknown, path: string): DecorationLink {
  const type = expectString(expectObject(value, path).type, `${path}.type`)
  switch (type) {
    case 'none':
      expectKeys(value, path, ['type'])
      return { type }
    case 'external': {
      const url = expectNonEmptyString(expectKeys(value, path, ['type', 'url']).url, `${path}.url`)
      if (!HTTPS_WHITELIST_PATTERN.test(url)) {
        failValidation(path, 'EXTERNAL_URL', `${path}.url must be a whitelist HTTPS URL`)
      }
      return { type, url }
    }
    case 'internal': {
      const link = expectKeys(value, path, ['type', 'target', 'params'])
      const target = expectString(link.target, `${path}.target`)
      // Called once the target is known, so an unregistered target is reported before anything in
      // params. Exactly one key is allowed there.
      const readId = (key: string) =>
        expectNonEmptyString(expectKeys(link.params, `${path}.params`, [key])[key], `${path}.params.${key}`)
      if (target === 'productDetail') return { type, target, params: { spuId: readId('spuId') } }
      if (target === 'shopCategory') return { type, target, params: { categoryId: readId('categoryId') } }
      return failValidation(path, 'INTERNAL_TARGET', `${path}.target is not a registered target`)
    }
    default:
      return failValidation(path, 'LINK_TYPE', `${path}.type is not a supported link type`)
  }
}
