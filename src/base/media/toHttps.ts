import { toText } from '@/base/values'

/** The content policy refuses "http:". Only the scheme changes, so that a signed link stays valid. */
export function toHttps(address: string | null | undefined): string {
  return toText(address)
    .trim()
    .replace(/^(http:)?(?=\/\/)|^http:/i, 'https:')
}
