/*
 * Pins down the conversions and argument checks of the protocol client with small literal inputs.
 * The grouped cases follow a notification from its decoded form to what a user reads, including
 * which codes make a response a success. The standalone cases cover the bounds of the code ranges,
 * the checks for missing values and the list helpers.
 */
import { describe, expect, it } from 'vitest'
import { PelkoNotification } from '../codec/envelopes'
import { Response } from '../Response'
import { ResponseStatusCode } from '../ResponseStatusCode'
import { uniqueArray } from './CollectionUtil'
import { getDateTimeStr } from './DataParser'
import { getLongsWithVersion, toMap, transform } from './NotificationUtil'
import { areAllNullOrNonNull, isFalsy, throwIfAnyFalsy } from './Validator'

describe('what users read of a notification', () => {
  it('has dates, null for nothing, and lists without their wrapping', () => {
    const value = {
      joinDate: '5',
      timestamp: '5',
      date: '6',
      longs: { values: ['1'] },
      items: [{ end_date: '7' }],
      name: undefined,
    }
    // The same '5' becomes a date under joinDate but stays text under timestamp, so the name alone
    // decides.
    expect(transform(value)).toEqual({
      joinDate: new Date(5),
      timestamp: '5',
      date: new Date(6),
      longs: ['1'],
      items: [{ end_date: new Date(7) }],
      name: null,
    })
  })

  it("leaves the users' own maps alone", () => {
    // Builds new maps on each call: transform works in place, so comparing its result with its own
    // input would prove nothing.
    const maps = () => ({ details: { value: 'x' }, extra: { startDate: 'soon' }, questionIdToAnswer: { 1: 'a' } })
    expect(transform(maps())).toEqual(maps())
  })

  it('has ids with their version only when there are ids', () => {
    const data = (longs: string[]) => ({ longsWithVersion: { longs, lastUpdatedDate: '5' } }) as never
    expect(getLongsWithVersion(data(['1']))).toEqual({ longs: ['1'], lastUpdatedDate: new Date(5) })
    // The date is given here too, yet without ids the result is undefined as a whole.
    expect(getLongsWithVersion(data([]))).toBeUndefined()
  })

  it('is a success only with a code of success', () => {
    const answer = (code?: number) => ({ ...PelkoNotification.create(), code })
    expect(Response.fromNotification(answer(1001))).toMatchObject({ code: 1001, data: null })
    expect(() => Response.fromNotification(answer())).toThrow('without code')
    expect(() => Response.fromNotification(answer(1100))).toThrow('non-success')
  })
})

it('tells success from error, by numbers and by texts', () => {
  // 1000 and 1099 still succeed, while 999 and 1100 lie just outside. Text may carry spaces and
  // words around its number.
  expect([1000, 1099, '1001', ' 1002 ok'].every(ResponseStatusCode.isSuccessCode)).toBe(true)
  expect([999, 1100, 301, 'ok', undefined].every(ResponseStatusCode.isErrorCode)).toBe(true)
  expect(ResponseStatusCode[2011]).toBe('LOGIN_AUTHENTICATION_FAILED')
})

it('checks and converts arguments', () => {
  expect([0, false, 'a', [0]].some(isFalsy)).toBe(false)
  expect([null, undefined, '', []].every(isFalsy)).toBe(true)
  expect(() => throwIfAnyFalsy()).toThrow('Illegal parameters')
  expect(
    [
      [null, '7'],
      [null, undefined],
      ['7', '8'],
    ].map(areAllNullOrNonNull),
  ).toEqual([false, true, true])
  // The first occurrence keeps its place; later duplicates are dropped.
  expect(uniqueArray([3, 1, 3, 2, 1])).toEqual([3, 1, 2])
  expect(getDateTimeStr(new Date(0))).toBe('0')
  expect(toMap(['a', 1])).toEqual({ a: 1 })
  expect(() => toMap(['a', 1, 'b'])).toThrow('The number of elements must be even')
})
