/*
 * Checks that `pickFirstValidAddress` passes over null, undefined, a blank id and 0, and returns
 * the very object it was given.
 */
import { expect, test } from 'vitest'
import { readAddress } from './address'
import { pickFirstValidAddress } from './savedAddress'

test('an address counts as saved only with an id of its own', () => {
  const [saved, phone, none] = [8001, 0, ' '].map((addressId) => readAddress({ addressId }))
  expect(pickFirstValidAddress(null, none, phone, saved)).toBe(saved)
  expect(pickFirstValidAddress(phone, undefined)).toBeNull()
})
