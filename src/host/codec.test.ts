/*
 * Compares the codecs with known HMAC-SHA256 results, for a text and a byte key, and with Node's
 * Base64.
 */
import { expect, test } from 'vitest'
import { hmacSha256, toBase64, toHex } from './codec'

test('signatures and encodings match their known vectors', () => {
  const signature = '5bdcc146bf60754e6a042426089575c75a003f089d2739839dec58b964ec3843'
  expect(toHex(hmacSha256('Jefe', 'what do ya want for nothing?'))).toBe(signature)
  const key = Uint8Array.from({ length: 20 }, () => 0x0b)
  expect(toHex(hmacSha256(key, 'Hi There'))).toBe('b0344c61d8db38535ca8afceaf0bf12b881dc200c9833da726e9376c2e32cff7')
  // btoa alone would throw on such characters.
  expect(toBase64('酥禾仓🥐')).toBe(Buffer.from('酥禾仓🥐').toString('base64'))
})
