/*
 * Pins down the order of messages: decimal ids by value, anything else as text, and a missing
 * position before the others.
 */
import { expect, it } from 'vitest'
import { compareMessageIds, compareMessagePositions, compareMessages, isMessageAfter } from './messageOrder'

it('orders messages by date, then by id', () => {
  expect(compareMessageIds('10', '9')).toBe(1)
  expect(compareMessageIds('a10', 'a9')).toBe(-1)
  expect(compareMessageIds('007', '7')).toBe(0)
  // 2^53 + 1 and 2^53: as plain numbers both would be 9007199254740992 and compare as equal.
  expect(compareMessageIds('9007199254740993', '9007199254740992')).toBe(1)
  const date = new Date(5)
  expect(compareMessagePositions(date, '1', date)).toBe(0)
  expect(compareMessagePositions(date, '1')).toBe(1)
  const messages = [
    [6, '1'],
    [5, '10'],
    [5, '9'],
  ].map(([time, id]) => ({ deliveryDate: new Date(Number(time)), messageId: String(id) }))
  expect(messages.sort(compareMessages).map(({ messageId }) => messageId)).toEqual(['9', '10', '1'])
})

it('knows whether a message came after another', () => {
  expect(isMessageAfter('12')).toBe(true)
  expect(isMessageAfter('12', '12')).toBe(false)
  expect(isMessageAfter('12', '9')).toBe(true)
  // A placeholder has no number, so any different id counts as after.
  expect(isMessageAfter('local:1', '12')).toBe(true)
})
