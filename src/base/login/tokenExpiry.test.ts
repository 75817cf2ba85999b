/*
 * Checks how the end of a login is found, from the server's word or the token's own payload, and
 * how it is compared with a given time.
 */
import { expect, it, test } from 'vitest'
import { toBase64 } from '@/host/codec'
import { decodeBase64Url, expiresInToTimestamp, isTokenExpired, resolveTokenExpiry } from './tokenExpiry'

/**
 * Only the payload matters here: head and signature are fillers that make up the three parts.
 */
const token = (payload: unknown) => `head.${toBase64(JSON.stringify(payload)).replace(/=+$/, '')}.sign`

test.each<[name: string, token: string, explicit: unknown, expiry: number | null]>([
  ['what the server said wins', token({ exp: 100 }), 5000, 5000],
  ['the token says it in seconds', token({ exp: 100, name: '面包房' }), null, 100_000],
  ['as text too', token({ exp: '100' }), null, 100_000],
  ['an empty end is none', token({ exp: 0 }), null, null],
  ['no signed token', 'a.b', null, null],
  ['a signed token that nobody can read has ended', 'a.b.c', null, 0],
  ['a payload that is no record', token(7), null, 0],
])('%s', (_name, text, explicit, expiry) => {
  // 'a.b.c' ends at 0 because the lone digit `b` is dropped, and the empty text left over is no
  // JSON.
  expect(resolveTokenExpiry(text, explicit)).toBe(expiry)
})

it('has expired at the very moment, and never without an end', () => {
  expect(isTokenExpired('t', 1000, 999)).toBe(false)
  expect(isTokenExpired('t', 1000, 1000)).toBe(true)
  expect(isTokenExpired('a.b', null, 1e15)).toBe(false)
  expect(isTokenExpired('')).toBe(true)
  expect(expiresInToTimestamp('60', 1000)).toBe(61_000)
  expect(expiresInToTimestamp(undefined)).toBeNull()
})

it('reads base64url and refuses bytes that are no text', () => {
  expect(decodeBase64Url(toBase64('酥禾仓?>').replaceAll('+', '-').replaceAll('/', '_'))).toBe('酥禾仓?>')
  // `_w` stands for the single byte 0xFF, which UTF-8 never contains.
  expect(() => decodeBase64Url('_w')).toThrow()
})
