/*
 * Signs texts with HMAC-SHA256, writes bytes as hex and text as Base64, and draws random bytes.
 */
import { hmac } from '@noble/hashes/hmac.js'
import { sha256 } from '@noble/hashes/sha2.js'
import { seam } from './seam'

const utf8 = new TextEncoder()

export function hmacSha256(key: string | Uint8Array, text: string): Uint8Array {
  return hmac(sha256, typeof key === 'string' ? utf8.encode(key) : key, utf8.encode(text))
}

export function toHex(bytes: Uint8Array): string {
  // Without the padding 0x0b would become "b" instead of "0b".
  return Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('')
}

/** Base64 of the text's UTF-8 bytes. */
export function toBase64(text: string): string {
  // btoa takes characters up to 0xFF, hence one for each byte.
  return btoa(Array.from(utf8.encode(text), (byte) => String.fromCharCode(byte)).join(''))
}

export const randomBytes = seam('codec.randomBytes', (n: number): Uint8Array =>
  crypto.getRandomValues(new Uint8Array(n)),
)
