/*
 * Feeds each key sequence to typeAmount one key at a time, then checks the text it leaves and the
 * amount readAmount finds there.
 */
import { expect, test } from 'vitest'
import { readAmount, typeAmount } from './amountKeys'

test.each([
  ['00', '0', undefined],
  ['07', '7', 7],
  ['.', '0.', undefined],
  ['.5', '0.5', 0.5],
  ['12.5.6', '12.56', 12.56],
  ['1.234', '1.23', 1.23],
  ['12345678901', '1234567890', 1_234_567_890],
  ['12⌫⌫⌫', '', undefined],
])('the keys %s give %s', (keys, text, amount) => {
  const typed = [...keys].reduce(typeAmount, '')
  expect([typed, readAmount(typed)]).toEqual([text, amount])
})
