import { toNumberOrNull, toText } from './values'

/**
 * Where a server's record comes in, it is made sound: each endpoint names its record's fields with these readers and
 * takes the record's type from them. Behind that door every field is what its type says, and nobody converts again.
 */
export type Reader<T> = (value: unknown) => T

const isRow = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

/** Ids and texts; "" when absent. An object is no text. */
export const text: Reader<string> = (value) => (typeof value === 'object' ? '' : toText(value))

/** For names and ids that somebody typed or copied: without the blanks around them. */
export const trimmedText: Reader<string> = (value) => text(value).trim()

/** Sent as a number or in digits. Absent stays absent, and so does a blank: neither is a 0. */
export const number: Reader<number | undefined> = (value) =>
  typeof value === 'object' || typeof value === 'boolean'
    ? undefined
    : (toNumberOrNull(trimmedText(value)) ?? undefined)

export const numberOr =
  (fallback: number): Reader<number> =>
  (value) =>
    number(value) ?? fallback

/** Amounts and quantities that nobody may owe; 0 when absent. */
export const notNegative: Reader<number> = (value) => Math.max(0, number(value) ?? 0)

/** For rights: only the number itself counts, so that "1" or true opens nothing. */
export const strictNumber: Reader<number | undefined> = (value) => (typeof value === 'number' ? value : undefined)

/** One of the codes that the app knows, sent as a number or in digits. */
export const oneOf =
  <const T extends number>(...known: T[]): Reader<T | undefined> =>
  (value) =>
    known.find((one) => one === number(value))

/** true and 1, as a number or in digits. */
export const flag: Reader<boolean> = (value) => value === true || value === 'true' || number(value) === 1

/** A list without its empty rows; one that is missing is empty. */
export const list =
  <T>(read: Reader<T>): Reader<T[]> =>
  (value) =>
    Array.isArray(value) ? value.filter((row) => row != null && row !== '').map((row) => read(row)) : []

/** A list whose rows are there to be opened or chosen: one without an id can't be. */
export const listWithIds =
  <T extends { id: string }>(read: Reader<T>): Reader<T[]> =>
  (value) =>
    list(read)(value).filter(({ id }) => id !== '')

/** Texts by their names, such as { 规格: '5kg' }, without the empty ones. */
export const texts: Reader<Record<string, string>> = (value) =>
  Object.fromEntries(
    Object.entries(isRow(value) ? value : {})
      .map(([name, field]) => [name, text(field)] as const)
      .filter(([, field]) => field !== ''),
  )

type Shape = Record<string, Reader<unknown>>
type OptionalKeys<S extends Shape> = { [K in keyof S]: undefined extends ReturnType<S[K]> ? K : never }[keyof S]
type RecordOf<S extends Shape> = { [K in Exclude<keyof S, OptionalKeys<S>>]: ReturnType<S[K]> } & {
  [K in OptionalKeys<S>]?: ReturnType<S[K]>
}
/** The record that a reader hands over. */
export type Read<R extends Reader<unknown>> = NonNullable<ReturnType<R>>

/** A record with exactly these fields, whatever the server sent. */
export function record<S extends Shape>(shape: S): Reader<{ [K in keyof RecordOf<S>]: RecordOf<S>[K] }> {
  const fields = Object.entries(shape)
  return (value) => {
    const row = isRow(value) ? value : {}
    const read: Record<string, unknown> = {}
    for (const [name, readField] of fields) {
      const field = readField(row[name])
      if (field !== undefined) read[name] = field
    }
    return read as RecordOf<S>
  }
}

/** For an answer that may hold no record: null, and not one made of defaults. */
export const orNull =
  <T>(read: Reader<T>): Reader<T | null> =>
  (value) =>
    isRow(value) ? read(value) : null

/** The server has answered, and there is nothing in it. */
export class MissingRecordError extends TypeError {}

/** For an answer that must hold a record: without one the request has failed. */
export const required =
  <T>(read: Reader<T>): Reader<T> =>
  (value) => {
    if (!isRow(value)) throw new MissingRecordError('the answer holds no record')
    return read(value)
  }

/** For a record inside another one that may be absent. */
export const optional =
  <T>(read: Reader<T>): Reader<T | undefined> =>
  (value) =>
    value == null ? undefined : read(value)
