import { toFiniteNumber } from '@/base/values'
import { now } from '@/host/clock'

/** The UTF-8 text in base64url; characters outside the alphabet are skipped, bytes that are no UTF-8 fail. */
export function decodeBase64Url(text: string): string {
  const [body = ''] = text.replaceAll('-', '+').replaceAll('_', '/').split('=')
  const digits = body.replace(/[^A-Za-z0-9+/]/g, '')
  const whole = digits.length % 4 === 1 ? digits.slice(0, -1) : digits // a single digit holds no byte
  const bytes = Uint8Array.from(atob(whole), (character) => character.charCodeAt(0))
  return new TextDecoder('utf-8', { fatal: true }).decode(bytes)
}

/**
 * When a login ends, in ms: what the server said, else what the token says of itself. null: only the server knows.
 * 0, which is long past: a signed token that can't be read.
 */
export function resolveTokenExpiry(token: string, explicit?: unknown): number | null {
  const told = toFiniteNumber(explicit)
  if (told > 0) return told
  const parts = token.split('.')
  if (parts.length !== 3) return null
  try {
    const payload: unknown = JSON.parse(decodeBase64Url(parts[1] ?? ''))
    if (typeof payload !== 'object' || payload === null) return 0
    const seconds = toFiniteNumber((payload as { exp?: unknown }).exp)
    return seconds > 0 ? seconds * 1000 : null
  } catch {
    return 0
  }
}

export function isTokenExpired(token: string, expiresAt?: unknown, at = now()): boolean {
  if (!token) return true
  const end = resolveTokenExpiry(token, expiresAt)
  return end !== null && at >= end
}

/** The end of a login that lasts so many seconds, as the login answers give it. */
export function expiresInToTimestamp(seconds: unknown, from = now()): number | null {
  const lifetime = toFiniteNumber(seconds)
  return lifetime > 0 ? from + lifetime * 1000 : null
}
