/*
 * Checks what the user store keeps, hands on or forgets when a login begins, runs out or is ended
 * by choice. Memory storage outlives a change of the active Pinia, so a new Pinia over the same
 * storage plays a restart or a second browser tab. The chosen address gets the most attention: it
 * may come back to the same buyer after an expired login, but not after a logout or to somebody
 * else. The last tests follow the address list, its one default, and lists that may lag behind a
 * change.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { clearSession } from '@/base/login/clearSession'
import { followOtherTabs } from '@/base/login/otherTabs'
import type { AuthUserInfo, SessionProblem } from '@/base/login/session'
import { requestConfig } from '@/base/request/requestConfig'
import { readStorage, writeStorage } from '@/base/storage'
import { BUYER_KEYS, ORDER_LIST_STATUS_KEY, SELECTED_LEDGER_BOOK_KEY } from '@/base/storageKeys'
import { memoryStorage, replaceHost } from '@/host/testing'
import { readAddress } from '@/shared/address/address'
import { useFavoriteStore } from '@/shared/favorite/favoriteStore'
import { useUserStore } from './userStore'

const userInfo: AuthUserInfo = { userId: '7', userType: 1, username: 'buyer_7' }
const address = (addressId: string, isDefault: 0 | 1 = 0) => readAddress({ addressId, isDefault })

let storage: ReturnType<typeof memoryStorage>
let undo = () => {}

beforeEach(() => {
  // Later than 0 and earlier than the 5000 at which some of the logins below run out.
  vi.useFakeTimers({ now: 1000 })
  storage = memoryStorage()
  undo = replaceHost({ storage, pages: { replace: async () => ({ opened: true }) } })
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
  // Only the clock moves here. The login is over at the very moment of expiresAt, not one tick
  // later.
  vi.setSystemTime(5000)
  expect(restarted.isLoggedIn).toBe(false)
})

it('leaves nothing of one buyer to the next', () => {
  const user = useUserStore()
  user.setSession({ token: 't', expiresAt: null, userInfo })
  user.setAddressList([address('1', 1)])
  user.setCurrentAddress(address('1'))
  useFavoriteStore().commitProductFavoriteStatus('1', true)
  // No logout comes between the two logins, so the different userId alone has to clear the
  // addresses and favourites.
  user.setSession({ token: 'u', expiresAt: null, userInfo: { ...userInfo, userId: '8' } })
  expect([user.addressList, user.getDefaultAddress(), user.currentAddress]).toEqual([[], null, null])
  expect(useFavoriteStore().isProductFavoriteKnown('1')).toBe(false)
  clearSession('logout')
  expect([...storage.content.keys()]).toEqual([])
})

const endLogin = (...reasons: SessionProblem[]) => reasons.forEach((reason) => clearSession(reason))

// After an expired login, buyer 7 finds his address again, with or without a reload. Buyer 8
// doesn't, and a logout gives it up even when it follows an expiry.
it.each<[ends: SessionProblem[], reloads: boolean, userId: string, found: string | undefined]>([
  [['server-expired'], false, '7', '2'],
  [['local-expired', 'missing'], false, '7', '2'], // the request without a login was refused too
  [['local-expired'], true, '7', '2'],
  [['server-expired'], false, '8', undefined],
  [['server-expired'], true, '8', undefined],
  [['server-expired', 'logout'], false, '7', undefined],
])('after %j (reload: %s) buyer %s finds address %s, chosen by 7', (ends, reloads, userId, found) => {
  useUserStore().setSession({ token: 't', expiresAt: null, userInfo })
  useUserStore().setCurrentAddress(address('2'))
  endLogin(...ends)
  // While nobody is logged in, the address is gone from the store and from its usual key.
  expect([useUserStore().currentAddress, storage.content.has('current_address')]).toEqual([null, false])
  if (reloads) setActivePinia(createPinia())
  useUserStore().setSession({ token: 'u', expiresAt: null, userInfo: { ...userInfo, userId } })
  expect(useUserStore().currentAddress?.addressId).toBe(found)
  // A second restart shows that the result was stored too, and wasn't just held in memory.
  setActivePinia(createPinia())
  expect(useUserStore().currentAddress?.addressId).toBe(found)
})

it('finds the chosen address also where another tab has logged the buyer in', () => {
  const here = createPinia()
  const there = createPinia()
  useUserStore().setSession({ token: 't', expiresAt: null, userInfo })
  useUserStore().setCurrentAddress(address('2'))
  // Both tabs create their store while the login still holds, so each begins with buyer 7 and has
  // something to lose or follow later.
  for (const tab of [here, there]) useUserStore(tab)
  setActivePinia(there)
  endLogin('server-expired')
  setActivePinia(here)
  // The tab learns of the end of the login from the shared storage, not from a call of its own.
  followOtherTabs()
  expect(useUserStore().currentAddress).toBeNull()
  setActivePinia(there)
  useUserStore().setSession({ token: 'u', expiresAt: null, userInfo })
  setActivePinia(here)
  followOtherTabs()
  expect(useUserStore().currentAddress).toEqual(address('2'))
})

it('keeps nothing that is heard after a logout, and leaves nothing stored for the next buyer but his own wish', () => {
  const user = useUserStore()
  user.setSession({ token: 't', expiresAt: null, userInfo })
  // Puts a leftover of buyer 7 under each key, so that one which the next login fails to clear
  // would show.
  for (const key of BUYER_KEYS) writeStorage(key, 'of 7')
  endLogin('server-expired')
  // Written after the login ended and before the next one, so it belongs to whoever logs in now
  // and has to survive that.
  writeStorage(ORDER_LIST_STATUS_KEY, 'COMPLETED')
  user.setSession({ token: 'u', expiresAt: null, userInfo: { ...userInfo, userId: '8' } })
  const left = () => BUYER_KEYS.filter((key) => storage.content.has(key))
  // The user_info left here is the one that buyer 8's login wrote.
  expect([left(), readStorage(ORDER_LIST_STATUS_KEY)]).toEqual([['user_info', ORDER_LIST_STATUS_KEY], 'COMPLETED'])
  setActivePinia(createPinia()) // the new start
  endLogin('logout')
  // Both writes come after the logout, and neither may leave anything in storage.
  writeStorage(SELECTED_LEDGER_BOOK_KEY, '5')
  useUserStore().setCurrentAddress(address('2', 1))
  expect(left()).toEqual([])
})

it('forgets the buyer on logout', () => {
  const user = useUserStore()
  user.setSession({ token: 't', expiresAt: 5000, userInfo })
  user.setAddressList([address('1', 1)])
  user.setCurrentAddress(address('1'))
  useFavoriteStore().commitProductFavoriteStatus('1', true)
  // Calls the store directly, where the other tests go through clearSession.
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
  // Parsing gets a numeric id past the type check. 7 and "7" have to count as the same buyer, or
  // the favourites would be cleared, while the new userType is still taken over.
  user.setUser(JSON.parse('{"userId":7,"userType":2}') as AuthUserInfo)
  expect([useFavoriteStore().isProductFavorited('1'), user.userType]).toEqual([true, 2])
})

it('keeps one default address', () => {
  const user = useUserStore()
  user.setAddressList([address('1', 1), address('2')])
  user.addAddress(address('3', 1))
  // The new default takes the mark from address 1.
  expect(user.addressList.map((entry) => entry.isDefault)).toEqual([0, 0, 1])
  user.deleteAddress('3')
  // With the default deleted, address 1 is marked again, so a list that isn't empty doesn't end up
  // without one.
  expect(user.getDefaultAddress()).toEqual(address('1', 1))
  user.updateAddress(address('2', 1))
  expect(user.addressList.map((entry) => entry.isDefault)).toEqual([0, 1])
})

it('stores no address over the one that another tab has chosen since', () => {
  const user = useUserStore()
  user.setCurrentAddress(address('1', 1))
  // Written past the store, as another tab would do it; this tab still holds address 1.
  storage.content.set('current_address', 'of the other tab')
  user.setAddressList([address('1', 1), address('2')])
  // The new list has address 1 unchanged. This tab keeps it, but writing it again would undo the
  // other tab's choice.
  expect([user.currentAddress?.addressId, storage.content.get('current_address')]).toEqual(['1', 'of the other tab'])
})

it('follows the chosen address through a change and a new list', () => {
  const user = useUserStore()
  user.setCurrentAddress(address('1'))
  user.setAddressList([address('1', 1)])
  // The chosen address takes over the list's copy, here with the default mark that it lacked
  // before.
  expect(user.currentAddress).toEqual(address('1', 1))
  user.updateAddress({ ...address('1', 1), houseNumber: '2层' })
  expect(user.currentAddress?.houseNumber).toBe('2层')
  user.setAddressList([address('2')])
  expect([user.currentAddress, storage.content.has('current_address')]).toEqual([null, false])
  user.setCurrentAddress(address('0'))
  user.setAddressList([address('2')])
  // Unlike address 1 above, the one with id 0 stays chosen though the list lacks it.
  expect(user.currentAddress).toEqual(address('0'))
  user.forgetBuyer() // the phone is where it was
  expect(user.currentAddress).toEqual(address('0'))
})

it('keeps a chosen address that a list lacks until every copy of the records must know it', () => {
  let now = 60_000
  const undoClock = replaceHost({ clock: { steadyNow: () => now } })
  // A list may lag up to 5 seconds behind a change.
  requestConfig.mostBehind = 5000
  const user = useUserStore()
  user.addAddress(address('2'))
  user.setCurrentAddress(address('2'))
  // Delivers a list without address 2, asked for at the given time, and tells whether the choice
  // has survived and whether the address counts as gone.
  const lacking = (askedAt = now) => {
    user.setAddressList([address('1', 1)], askedAt)
    return [user.currentAddress?.addressId, user.isAddressGone('2')]
  }
  expect(lacking()).toEqual(['2', false])
  now += 6000
  // The clock is at 66,000, but the list was asked for at 64,000. That is 4 seconds after the
  // address was added, within the 5 allowed, so the lack proves nothing yet.
  expect(lacking(now - 2000)).toEqual(['2', false]) // a slow answer
  // Asked for at 66,000, 6 seconds after the adding, so the lack now counts and the choice is
  // dropped.
  expect(lacking()).toEqual([undefined, true])

  user.addAddress(address('3'))
  user.setCurrentAddress(address('3'))
  user.deleteAddress('3') // here, so nothing is to be waited for
  expect(user.currentAddress).toBeNull()
  // The setting is shared by the module and isn't covered by afterEach, so it is put back here.
  requestConfig.mostBehind = 0
  undoClock()
})
