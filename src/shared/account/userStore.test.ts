import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { clearSession } from '@/base/login/clearSession'
import type { AuthUserInfo } from '@/base/login/session'
import { memoryStorage, replaceHost } from '@/host/testing'
import type { Address } from '@/shared/address/address'
import { useFavoriteStore } from '@/shared/favorite/favoriteStore'
import { useUserStore } from './userStore'

const userInfo: AuthUserInfo = { userId: '7', userType: 1, username: 'buyer_7' }
const address = (addressId: string, isDefault: 0 | 1 = 0) => ({ addressId, isDefault }) as Address

let storage: ReturnType<typeof memoryStorage>
let undo = () => {}

beforeEach(() => {
  vi.useFakeTimers({ now: 1000 })
  storage = memoryStorage()
  undo = replaceHost({ storage })
  setActivePinia(createPinia())
})
afterEach(() => {
  undo()
  vi.useRealTimers()
})

it('is logged in until the login runs out, also after a restart', () => {
  useUserStore().setSession({ token: 't', expiresAt: 5000, userInfo })
  setActivePinia(createPinia())
  const restarted = useUserStore()
  expect([restarted.isLoggedIn, restarted.isBUser]).toEqual([true, true])
  vi.setSystemTime(5000)
  expect(restarted.isLoggedIn).toBe(false)
})

it('leaves nothing of one buyer to the next', () => {
  const user = useUserStore()
  user.setSession({ token: 't', expiresAt: null, userInfo })
  user.setAddressList([address('1', 1)])
  user.setCurrentAddress(address('1'))
  useFavoriteStore().commitProductFavoriteStatus('1', true)
  user.setSession({ token: 'u', expiresAt: null, userInfo: { ...userInfo, userId: '8' } })
  expect([user.addressList, user.getDefaultAddress(), user.currentAddress]).toEqual([[], null, null])
  expect(useFavoriteStore().isProductFavoriteKnown('1')).toBe(false)
  clearSession('logout')
  expect([...storage.content.keys()]).toEqual([])
})

it.each([
  ['server-expired', '7', address('2')],
  ['server-expired', '8', null],
  ['logout', '7', null],
] as const)('after "%s" buyer %s finds the address that 7 has chosen: %j', (reason, userId, found) => {
  const user = useUserStore()
  user.setSession({ token: 't', expiresAt: null, userInfo })
  user.setCurrentAddress(address('2'))
  clearSession(reason)
  expect([user.currentAddress, storage.content.has('current_address')]).toEqual([null, false])
  user.setSession({ token: 'u', expiresAt: null, userInfo: { ...userInfo, userId } })
  expect(user.currentAddress).toEqual(found)
})

it('forgets the buyer on logout', () => {
  const user = useUserStore()
  user.setSession({ token: 't', expiresAt: 5000, userInfo })
  user.setAddressList([address('1', 1)])
  user.setCurrentAddress(address('1'))
  useFavoriteStore().commitProductFavoriteStatus('1', true)
  user.logout()
  expect([user.token, user.expiresAt, user.userInfo, user.userType]).toEqual(['', null, null, 2])
  expect([user.addressList, user.getDefaultAddress(), user.currentAddress]).toEqual([[], null, null])
  expect(useFavoriteStore().isProductFavoriteKnown('1')).toBe(false)
  expect(
    ['token', 'token_expires_at', 'user_info', 'current_address'].filter((key) => storage.content.has(key)),
  ).toEqual([])
})

it('keeps the favourites when the same buyer comes back with a number as id', () => {
  const user = useUserStore()
  user.setSession({ token: 't', expiresAt: null, userInfo })
  useFavoriteStore().commitProductFavoriteStatus('1', true)
  user.setUser(JSON.parse('{"userId":7,"userType":2}') as AuthUserInfo)
  expect([useFavoriteStore().isProductFavorited('1'), user.userType]).toEqual([true, 2])
})

it('keeps one default address', () => {
  const user = useUserStore()
  user.setAddressList([address('1', 1), address('2')])
  user.addAddress(address('3', 1))
  expect(user.addressList.map((entry) => entry.isDefault)).toEqual([0, 0, 1])
  user.deleteAddress('3')
  expect(user.getDefaultAddress()).toEqual(address('1', 1))
  user.updateAddress(address('2', 1))
  expect(user.addressList.map((entry) => entry.isDefault)).toEqual([0, 1])
})

it('stores no address over the one that another tab has chosen since', () => {
  const user = useUserStore()
  user.setCurrentAddress(address('1', 1))
  storage.content.set('current_address', 'of the other tab')
  user.setAddressList([address('1', 1), address('2')])
  expect([user.currentAddress?.addressId, storage.content.get('current_address')]).toEqual(['1', 'of the other tab'])
})

it('follows the chosen address through a change and a new list', () => {
  const user = useUserStore()
  user.setCurrentAddress(address('1'))
  user.setAddressList([address('1', 1)])
  expect(user.currentAddress).toEqual(address('1', 1))
  user.updateAddress({ ...address('1', 1), houseNumber: '2层' })
  expect(user.currentAddress?.houseNumber).toBe('2层')
  user.setAddressList([address('2')])
  expect([user.currentAddress, storage.content.has('current_address')]).toEqual([null, false])
  user.setCurrentAddress(address('0'))
  user.setAddressList([address('2')])
  expect(user.currentAddress).toEqual(address('0'))
  user.forgetBuyer() // the phone is where it was
  expect(user.currentAddress).toEqual(address('0'))
})
