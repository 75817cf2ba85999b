/*
 * Pins that only the number 1 means followed: the text '1' reads as false, just like 0.
 */
import { expect, test } from 'vitest'
import { useBackend } from '@/base/request/testing'
import { fetchShopFollowStatus } from './favorites'

const { backend } = useBackend()

test.each([
  [1, true],
  ['1', false],
  [0, false],
])('a shop answered with %j is followed: %s', async (answer, followed) => {
  backend.data = answer
  expect(await fetchShopFollowStatus({ shopId: '1' })).toBe(followed)
})
