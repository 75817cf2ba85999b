import { expect, test } from 'vitest'
import { pickFirstValidAddress } from './savedAddress'

test('an address counts as saved only with an id of its own', () => {
  const saved = { addressId: '8001' }
  expect(pickFirstValidAddress(null, {}, { addressId: ' ' }, { addressId: 0 }, { addressId: '0' }, saved)).toBe(saved)
  expect(pickFirstValidAddress({ addressId: '0' }, undefined)).toBeNull()
})
