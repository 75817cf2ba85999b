import { after } from '@/host/clock'

/** How loosely typed values of server records are read. The same value must count the same on every page. */

export function toFiniteNumber(value: unknown, fallback = 0): number {
  const number = Number(value)
  return Number.isFinite(number) ? number : fallback
}

/** A missing, null or empty value is no number, unlike in `Number()`, where it is 0. */
export function toNumberOrNull(value: unknown): number | null {
  if (value === null || value === undefined || value === '') return null
  const number = Number(value)
  return Number.isFinite(number) ? number : null
}

export function toText(value: unknown, fallback = ''): string {
  return value === null || value === undefined || value === '' ? fallback : String(value)
}

export function toTrimmedText(value: unknown): string {
  return typeof value === 'string' ? value.trim() : ''
}

/** Ids are compared as texts; servers send them as numbers too. */
export const toTrimmedId = (value: unknown): string => toText(value).trim()

export const isSameId = (a: unknown, b: unknown): boolean => toText(a) !== '' && toText(a) === toText(b)

/** true or 1, false or 0; anything else says nothing. */
export function toBooleanFlag(value: unknown): boolean | undefined {
  if (value === true || value === 1) return true
  if (value === false || value === 0) return false
  return undefined
}

/** Digits of a count without leading zeros; "" for anything else, so that no wrong count is shown. */
export function toCanonicalIntegerText(value: unknown): string {
  if (typeof value === 'number') return Number.isSafeInteger(value) && value >= 0 ? String(value) : ''
  const digits = toTrimmedText(value)
  return /^\d+$/.test(digits) ? digits.replace(/^0+(?=\d)/, '') : ''
}

export function sleep(ms: number): Promise<void> {
  return new Promise((resolve) => after(ms, resolve))
}
