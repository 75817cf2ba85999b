/*
 * Reshapes decoded protocol objects for their readers: transform walks a value recursively and
 * picks the strings to turn into dates by the name of the field that holds them, and Plain mirrors
 * that naming rule at the type level. The smaller helpers convert single timestamps, lists and
 * maps, or take one payload out of a notification. Records and lists are rewritten in place, so a
 * caller that still needs the old form must copy it first.
 */
import type { PelkoNotificationData } from '../codec/envelopes'
import { ResponseError } from '../ResponseError'
import { ResponseStatusCode } from '../ResponseStatusCode'

/** Turns what the codec reads into what the client's users read: dates in place of milliseconds, null for nothing. */

type DateName = 'date' | `${string}Date` | `${string}_date`

/** Bytes by their position, which is all that anybody reads of them. */
export type BytesByPosition = Record<number, number>

/**
 * Distributes over unions: a joinDate of string | undefined becomes Date | null | undefined. Types
 * with a string index keep their shape, as their keys are not field names.
 */
export type Plain<T, Name = ''> = T extends undefined
  ? null | undefined
  : T extends string
    ? Name extends DateName
      ? Date
      : T
    : T extends Uint8Array
      ? BytesByPosition
      : T extends (infer Element)[]
        ? Plain<Element>[]
        : T extends object
          ? string extends keyof T
            ? T
            : { [K in keyof T]: Plain<T[K], K> }
          : T

/** The maps of the protocol: their keys are their senders' own and say nothing about the values. */
export const mapFields = new Set(['details', 'deviceDetails', 'extra', 'memberIdToReadDate', 'questionIdToAnswer'])

const namesDate = (fieldName: string) => fieldName === 'date' || /(Date|_date)$/.test(fieldName)

/** Converts in place. */
export function transform<T>(value: T, fieldName?: string): Plain<T>
export function transform(value: unknown, fieldName = ''): unknown {
  if (value == null) return null
  // With '5', joinDate becomes new Date(5), while timestamp keeps its text.
  if (typeof value === 'string') return namesDate(fieldName) ? new Date(Number(value)) : value
  // Must stand before the unwrapping below, which would turn details: { value: 'x' } into plain
  // 'x'.
  if (typeof value !== 'object' || value instanceof Uint8Array || mapFields.has(fieldName)) return value
  if (Array.isArray(value)) {
    // Elements get no field name, so strings directly inside a list stay strings.
    value.forEach((element, i) => (value[i] = transform(element)))
    return value
  }
  const record = value as Record<string, unknown>
  const names = Object.keys(record)
  // A lone value or values key marks a wrapper, whose content replaces it: { values: ['1'] }
  // becomes ['1'].
  if (names.length === 1 && (names[0] === 'value' || names[0] === 'values')) return record[names[0]]
  for (const name of names) record[name] = transform(record[name], name)
  return record
}

export const transformDate = (text: string | undefined): Date | undefined => (text ? new Date(Number(text)) : undefined)

export const transformOrEmpty = <T>(list: T[] | undefined): Plain<T>[] => (list ? (transform(list) as Plain<T>[]) : [])

export const transformMapValToDate = (record: Record<string, string> | undefined): Record<string, Date> | undefined =>
  record && Object.fromEntries(Object.entries(record).map(([key, text]) => [key, new Date(Number(text))]))

export function getLongOrThrow(data: PelkoNotificationData): string {
  if (data.long !== undefined) return data.long
  throw ResponseError.from({
    code: ResponseStatusCode.INVALID_RESPONSE,
    reason: `Could not get a long value from the invalid response: ${JSON.stringify(data)}`,
  })
}

export function getLongsWithVersion(
  data: PelkoNotificationData,
): { longs: string[]; lastUpdatedDate?: Date } | undefined {
  const { longs, lastUpdatedDate } = data.longsWithVersion ?? {}
  // An empty list counts as no answer, and its date is dropped with it.
  return longs?.length ? { longs, lastUpdatedDate: transformDate(lastUpdatedDate) } : undefined
}

/** From a flat list of keys and values. */
export function toMap<T>(list: T[]): Record<string, T> {
  if (list.length % 2) {
    throw ResponseError.from({
      code: ResponseStatusCode.ILLEGAL_ARGUMENT,
      reason: 'The number of elements must be even',
    })
  }
  // Even positions are keys and the next element is the value; a repeated key keeps its last
  // value.
  return Object.fromEntries(list.flatMap((key, i) => (i % 2 ? [] : [[key, list[i + 1]]])))
}
