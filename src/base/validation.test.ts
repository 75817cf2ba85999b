/*
 * Checks how typed or pasted phone numbers and codes are tidied. Each phone number goes in whole,
 * then key by key, with every result fed back before the next key.
 */
import { expect, test } from 'vitest'
import { toPhoneNumber, toSmsCode } from './validation'

// In '8601 2345' the 86 stays, as no mobile number follows it.
test.each([
  ['+86 138 0013 8000', '13800138000'],
  ['(+86)138-0013-8000', '13800138000'],
  ['0086 13800138000', '13800138000'],
  ['8613800138000', '13800138000'],
  ['１３８００１３８０００', '13800138000'],
  ['13800138000 / 13900139000', '13800138000'],
  ['8601 2345', '8601-2345'],
  ['(0571)8888 8888转801', '0571-8888-8888-801'],
])('the phone number "%s" is %s', (typed, number) => {
  expect(toPhoneNumber(typed)).toBe(number)
  // and the same when it comes key by key
  expect([...typed].reduce((shown, key) => toPhoneNumber(shown + key), '')).toBe(number)
})

test('a code may be as wide as Chinese characters', () => expect(toSmsCode('１２３ ４５６')).toBe('123456'))
