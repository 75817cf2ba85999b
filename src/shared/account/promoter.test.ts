/*
 * Checks how a promoter's id is taken from launch options, stored and read back. A fresh memory
 * storage before each test keeps one id from showing up in the next.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import type { LaunchOptions } from '@/host/start'
import { memoryStorage, replaceHost } from '@/host/testing'
import { capturePromoterFromLaunch, readPromoterUserId } from './promoter'

let storage: ReturnType<typeof memoryStorage>
let undo = () => {}
beforeEach(() => {
  storage = memoryStorage()
  undo = replaceHost({ storage })
})
afterEach(() => undo())

// Two rounds of decoding are the limit: "%2534%2532" becomes "%34%32" and then "42", while
// "%252534" stops at "%34" and is no id. An unusable p gives way to the scene, where "xp=" doesn't
// count as "p=".
test.each<[options: Partial<LaunchOptions> | undefined, id: string | null]>([
  [{ query: { p: '00123' } }, '123'],
  [{ query: { p: '000' } }, null],
  [{ query: { p: '9223372036854775807' } }, '9223372036854775807'],
  [{ query: { p: '0009223372036854775807' } }, '9223372036854775807'],
  [{ query: { p: '9223372036854775808' } }, null],
  [{ query: { p: '%2534%2532' } }, '42'],
  [{ query: { p: '%252534' } }, null],
  [{ query: { p: '4x', scene: 'a%3D1%26P%3D77' } }, '77'],
  [{ query: { scene: 'xp=77' }, scene: '?p=8#p=9' }, '8'],
  [{ query: { scene: 'p=' }, scene: 1011 }, null],
  [undefined, null],
])('%j brings %s', (options, id) => {
  expect(capturePromoterFromLaunch(options)).toBe(id)
  expect(readPromoterUserId()).toBe(id)
})

// Plain values are read as well as the object that capturing writes; an unusable one is removed by
// the reading.
test.each([
  ['00991', '991'],
  ['42', '42'],
  ['{"promoterUserId":"x1"}', null],
])('a stored %s is read as %s', (stored, id) => {
  storage.setItem('promoter_user_id', stored)
  expect(readPromoterUserId()).toBe(id)
  expect(storage.content.has('promoter_user_id')).toBe(id !== null)
})
