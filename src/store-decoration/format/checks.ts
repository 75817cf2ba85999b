/*
 * Turns parsed JSON of unknown shape into typed values. Narrow checks build on broader ones, so a
 * wrong type is reported before a wrong form. A check either answers a usable value or ends in
 * `failValidation`, which never returns, so callers need not test the result. Nothing is kept
 * between calls, and the mode matters here only to `requiredMedia`.
 */
import { failValidation } from './errors'

/**
 * The rules that all of a document's values are made of. Each takes a value and the path that an error names, and
 * answers the value as it is to be used.
 */

/** "publish" is strict; "draft" lets a page through whose pictures, texts or lists are still missing. */
export interface ValidationContext {
  mode: 'publish' | 'draft'
}
export const PUBLISH_CONTEXT: ValidationContext = { mode: 'publish' }
export const DRAFT_CONTEXT: ValidationContext = { mode: 'draft' }

export type JsonObject = Record<string, unknown>
type Check<T> = (value: unknown, path: string) => T

export const isBlank = (text: string): boolean => text.trim() === ''

export function expectObject(value: unknown, path: string): JsonObject {
  // `typeof` says "object" for null and for arrays too, so both have to be ruled out by hand.
  if (typeof value === 'object' && value !== null && !Array.isArray(value)) return value as JsonObject
  return failValidation(path, 'TYPE_OBJECT', `${path} must be an object`)
}

export function expectString(value: unknown, path: string): string {
  return typeof value === 'string' ? value : failValidation(path, 'TYPE_STRING', `${path} must be a string`)
}

export function expectNonEmptyString(value: unknown, path: string): string {
  const text = expectString(value, path)
  return isBlank(text) ? failValidation(path, 'EMPTY_STRING', `${path} must be a non-empty string`) : text
}

export function expectBoolean(value: unknown, path: string): boolean {
  return typeof value === 'boolean' ? value : failValidation(path, 'TYPE_BOOLEAN', `${path} must be a boolean`)
}

export function expectFiniteNumber(value: unknown, path: string): number {
  // Nothing is converted: "5" fails. The finite test matters even for JSON, where 1e999 parses to
  // Infinity.
  if (typeof value === 'number' && Number.isFinite(value)) return value
  return failValidation(path, 'TYPE_NUMBER', `${path} must be a finite number`)
}

export function expectInteger(value: unknown, path: string): number {
  const number = expectFiniteNumber(value, path)
  return Number.isInteger(number) ? number : failValidation(path, 'TYPE_INTEGER', `${path} must be an integer`)
}

export function expectNonNegativeInteger(value: unknown, path: string): number {
  const number = expectInteger(value, path)
  return number >= 0 ? number : failValidation(path, 'RANGE_INTEGER', `${path} must be a non-negative integer`)
}

export function expectIntegerInRange(value: unknown, path: string, min: number, max: number): number {
  // Starts from the finite number, not from `expectInteger`, so that 2.5 is reported with the
  // allowed range, as 99 would be.
  const number = expectFiniteNumber(value, path)
  if (Number.isInteger(number) && number >= min && number <= max) return number
  return failValidation(path, 'RANGE_INTEGER', `${path} must be an integer in [${min}, ${max}]`)
}

export function expectEnum<T extends string>(value: unknown, path: string, allowed: readonly T[]): T {
  const text = expectString(value, path)
  const found = allowed.find((one) => one === text)
  // `??` and not `||`, so that an empty string passes where it is among the allowed values.
  return found ?? failValidation(path, 'ENUM', `${path} must be one of: ${allowed.join(', ')}`)
}

export function expectArray(value: unknown, path: string): unknown[] {
  return Array.isArray(value) ? value : failValidation(path, 'TYPE_ARRAY', `${path} must be an array`)
}

/** Every element by the same check, at its own path. */
export function expectArrayOf<T>(value: unknown, path: string, check: Check<T>): T[] {
  // The third element of `items` is named `items[2]` in an error. An empty array passes, so a
  // minimum length is up to the caller.
  return expectArray(value, path).map((element, i) => check(element, `${path}[${i}]`))
}

export function expectHexColor(value: unknown, path: string): string {
  const text = expectString(value, path)
  // Three, six or eight digits in either case: "#FFF" passes, "#ffff" and "fff" do not.
  const isColor = /^#([\da-f]{3}|[\da-f]{6}|[\da-f]{8})$/i.test(text)
  return isColor ? text : failValidation(path, 'HEX_COLOR', `${path} must be a hex color`)
}

/** A stored picture or video, never an address: a shop's page loads nothing from other hosts. */
export function expectMediaPath(value: unknown, path: string): string {
  const text = expectNonEmptyString(value, path)
  // Matches a scheme or a leading "//" only. "shop/a.png" passes and "data:x" fails, with or
  // without blanks in front. The text itself is answered with its blanks.
  const isAddress = /^([a-z][a-z\d+.-]*:|\/\/)/i.test(text.trim()) // it is shown without the blanks around it
  return isAddress ? failValidation(path, 'MEDIA_PATH', `${path} must be a platform-relative media path`) : text
}

export function optionalMedia(value: unknown, path: string): string {
  // Blanks alone become "", so callers have one form of "no picture" to test for. A value that is
  // not a string still fails.
  return isBlank(expectString(value, path)) ? '' : expectMediaPath(value, path)
}

export function requiredMedia(value: unknown, path: string, { mode }: ValidationContext): string {
  // A draft may leave the path empty, but an address is refused in both modes.
  return mode === 'draft' ? optionalMedia(value, path) : expectMediaPath(value, path)
}

/** All the required keys, and none besides the optional ones. */
export function expectKeys(
  value: unknown,
  path: string,
  required: readonly string[],
  optional: readonly string[] = [],
): JsonObject {
  const object = expectObject(value, path)
  const keys = Object.keys(object)
  // Only the key has to be there: one that holds null counts as present and is left to the check
  // of its value. A missing key is reported before an extra one, and only the first of each kind.
  const missing = required.find((key) => !keys.includes(key))
  if (missing !== undefined) failValidation(`${path}.${missing}`, 'REQUIRED_KEY', `${path}.${missing} is required`)
  const extra = keys.find((key) => !required.includes(key) && !optional.includes(key))
  return extra === undefined ? object : failUnexpectedKey(path, extra)
}

export function failUnexpectedKey(path: string, key: string): never {
  return failValidation(path, 'UNEXPECTED_KEY', `${path} has unexpected key: ${key}`)
}

/** `path` is the component's. */
export function expectComponentVersion(found: unknown, version: number, path: string): void {
  // Strict comparison: the string "1" does not pass for version 1.
  if (found === version) return
  const at = `${path}.componentVersion`
  failValidation(at, 'COMPONENT_VERSION', `${at} must be ${version}`)
}

export function optionalField<T>(object: JsonObject, key: string, path: string, check: Check<T>): T | undefined {
  const value = object[key]
  // Null counts as left out, just like a missing key, and `check` never sees either. Other empty
  // values such as "" or 0 are checked.
  return value === undefined || value === null ? undefined : check(value, `${path}.${key}`)
}

/** The required fields, and those optional ones that hold a value. */
export function withDefinedOptionals<R extends object, O extends object>(required: R, optional: O): R & Partial<O> {
  // Drops the keys whose value is undefined, so that they do not exist at all in the result. Null,
  // 0, "" and false stay: `{ a: 1 }` with `{ b: undefined, c: 0 }` gives `{ a: 1, c: 0 }`.
  const defined = Object.entries(optional).filter(([, value]) => value !== undefined)
  return { ...required, ...(Object.fromEntries(defined) as Partial<O>) }
}
