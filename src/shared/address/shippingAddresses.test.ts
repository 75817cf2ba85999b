/*
 * Runs a refresh against a fake backend and clock: a chosen address missing from the list survives
 * the first look and falls at the second.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { requestConfig } from '@/base/request/requestConfig'
import { useBackend } from '@/base/request/testing'
import { useUserStore } from '@/shared/account/userStore'
import { readAddress } from './address'
import { refreshShippingAddresses } from './shippingAddresses'

const { backend } = useBackend()
afterEach(() => {
  vi.useRealTimers()
  requestConfig.mostBehind = 0
})

it('lets go of a chosen address that another phone has deleted, when every copy of the records must know it', async () => {
  vi.useFakeTimers({ now: 1000 })
  requestConfig.mostBehind = 5000
  backend.answers = { list: () => [{ addressId: '1' }], default: () => ({ addressId: '1' }) }
  const user = useUserStore()
  user.setCurrentAddress(readAddress({ addressId: '2' }))
  await refreshShippingAddresses()
  expect(user.currentAddress?.addressId).toBe('2')
  // Moving the clock by the full `mostBehind` fires the look that `lookAgain` planned. Address 2
  // was in no list, so its age counts from 0 and now reaches 5000.
  await vi.advanceTimersByTimeAsync(5000)
  expect(user.currentAddress).toBeNull()
})
