export interface MediaPreviewSource {
  kind: 'image' | 'video'
  /** a private object of the platform's storage, or a public address */
  sourceType: 'oss' | 'https'
  source: string
  /** the address to show; "" for an object until its temporary link has arrived */
  url: string
}

const MAX_KEY = 1024
const MAX_ADDRESS = 4096

const HTTPS = /^https:\/\//i
const ENCODED_HTTPS = /^https%(25)*3a(%(25)*2f){2}/i
const ENCODED_PATH_CHARACTER = /%(25)*(2e|2f|5c)/i
/** white space, control characters (also encoded ones) and a "%" that encodes nothing */
const MISPLACED = /[\s\p{Cc}]|%(?![\da-f]{2})|%([01][\da-f]|7f)/iu
const WEB_ADDRESS = /^https:\/\/([a-z\d](?:[a-z\d.-]*[a-z\d])?)(?::(\d{1,5}))?(?:[/?]|$)/i

/** Senders encode once or twice; what is encoded more often hides something. */
function decodeTwice(text: string, isEncoded: (text: string) => boolean): string | undefined {
  let decoded = text
  for (let pass = 0; pass < 2 && isEncoded(decoded); pass++) {
    try {
      decoded = decodeURIComponent(decoded)
    } catch {
      return undefined
    }
  }
  return isEncoded(decoded) ? undefined : decoded
}

function isObjectKey(text: string): boolean {
  return (
    text.length <= MAX_KEY &&
    !MISPLACED.test(text) &&
    !/[\\?#]|:\/\//.test(text) &&
    text.split('/').every((segment) => !['', '.', '..'].includes(segment))
  )
}

function isWebAddress(text: string): boolean {
  const [, host = '', port = '0'] = WEB_ADDRESS.exec(text) ?? []
  return (
    host !== '' &&
    !host.includes('..') &&
    Number(port) <= 65535 &&
    text.length <= MAX_ADDRESS &&
    !MISPLACED.test(text) &&
    !/[\\#]/.test(text)
  )
}

/** The page opens from outside the app too, so only a well-formed source is taken. */
export function parseMediaPreviewSource(query: Record<string, string>): MediaPreviewSource | undefined {
  const { kind, sourceType, source = '' } = query
  if (kind !== 'image' && kind !== 'video') return undefined
  if (sourceType === 'oss') {
    const key = decodeTwice(source, (text) => ENCODED_PATH_CHARACTER.test(text))
    return key && isObjectKey(key) ? { kind, sourceType, source: key, url: '' } : undefined
  }
  if (sourceType === 'https') {
    const address = decodeTwice(source, (text) => !HTTPS.test(text) && ENCODED_HTTPS.test(text))
    return address && isWebAddress(address) ? { kind, sourceType, source: address, url: address } : undefined
  }
  return undefined
}
