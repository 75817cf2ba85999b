/*
 * Holds the buyer's login, his type and his addresses for the pages, and keeps the login and the
 * chosen address in storage too. Storage is read once, when the store is first used; after that
 * the refs lead and the setters write through to it. The address list and the default address live
 * in memory only. A session of a different buyer passes through `logout` first, so that nothing of
 * the last one is left beside it.
 */
import { defineStore } from 'pinia'
import { computed, ref, shallowRef, toRef } from 'vue'
import { readStorage, removeStorage, writeStorage } from '@/base/storage'
import { CURRENT_ADDRESS_KEY, TOKEN_EXPIRES_AT_KEY, TOKEN_KEY, USER_INFO_KEY } from '@/base/storageKeys'
import { toText, toTrimmedId } from '@/base/values'
import type { Address } from '@/shared/address/address'
import { useFavoriteStore } from '@/shared/favorite/favoriteStore'
import { isTokenExpired, resolveTokenExpiry } from './tokenExpiry'

/** 1 enterprise buyer, 2 personal buyer */
export type UserType = 1 | 2

/** The signed-in buyer; what follows `phone` comes with a refreshed profile. */
export interface AuthUserInfo {
  userId: string
  userType: UserType
  username: string
  displayName?: string
  mobile?: string
  clientType?: string
  nickname?: string
  phone?: string
  avatar?: string
  gender?: number
  birthday?: string
  /** 0 unverified, 1 pending, 2 approved, 3 rejected */
  certStatus?: number
  isNewUser?: boolean
  status?: number
  wxOpenidMini?: string
  wxOpenidApp?: string
  wxUnionid?: string
  wxNickname?: string
  wxAvatar?: string
}

export interface Session {
  /** empty when nobody is logged in */
  token: string
  /** ms; null: lasts until the server refuses it */
  expiresAt: number | null
  userInfo: AuthUserInfo | null
}

/**
 * Also the type while nobody is logged in, so `isCUser` is true for a visitor.
 */
const PERSONAL_BUYER: UserType = 2
/** The address made from the phone's position is in no list of the server's. */
const DEVICE_ADDRESS_ID = '0'

export function readStoredSession(): Session {
  const token = toText(readStorage(TOKEN_KEY))
  return {
    token,
    expiresAt: resolveTokenExpiry(token, readStorage(TOKEN_EXPIRES_AT_KEY)),
    userInfo: readStorage<AuthUserInfo>(USER_INFO_KEY),
  }
}

/**
 * Two addresses without an id are not the same: an empty id matches nothing.
 */
const isSameAddress = (a: Address | null | undefined, id: unknown) =>
  toTrimmedId(id) !== '' && toTrimmedId(a?.addressId) === toTrimmedId(id)

/**
 * Copies each address instead of changing it, so lists handed out earlier keep their flags.
 */
const withDefault = (list: Address[], isDefault: (address: Address) => boolean): Address[] =>
  list.map((address) => ({ ...address, isDefault: isDefault(address) ? 1 : 0 }))

export const useUserStore = defineStore('user', () => {
  const stored = readStoredSession()
  const token = ref(stored.token)
  const expiresAt = ref(stored.expiresAt)
  const userInfo = shallowRef(stored.userInfo)
  const userType = ref<UserType>(stored.userInfo?.userType ?? PERSONAL_BUYER)
  // Judged at every read: a computed value would go on saying yes after the login has run out.
  const isLoggedIn = toRef(() => userInfo.value !== null && !isTokenExpired(token.value, expiresAt.value))

  // Shallow: only a new array is noticed, not a `push` into the old one, which is why the methods
  // below assign a fresh list.
  const addressList = shallowRef<Address[]>([])
  const defaultAddress = shallowRef<Address | null>(null)
  const currentAddress = shallowRef(readStorage<Address>(CURRENT_ADDRESS_KEY))

  function keepToken(newToken: string, explicitExpiry: number | null) {
    token.value = newToken
    expiresAt.value = resolveTokenExpiry(newToken, explicitExpiry)
    if (newToken) writeStorage(TOKEN_KEY, newToken)
    else removeStorage(TOKEN_KEY)
    // An end left over from the previous token would win over what the new token says of itself,
    // so the key has to go when there is none.
    if (expiresAt.value === null) removeStorage(TOKEN_EXPIRES_AT_KEY)
    else writeStorage(TOKEN_EXPIRES_AT_KEY, expiresAt.value)
  }

  function keepUser(user: AuthUserInfo) {
    userInfo.value = user
    writeStorage(USER_INFO_KEY, user)
  }

  // With buyer 7 known, a session of buyer 8 clears everything first, while one of buyer 7 leaves
  // addresses and favourites alone. After a visitor only the favourites go, and the address he
  // chose stays. The comparison and `logout` must come before `keepToken`, since `logout` empties
  // the token and the user.
  function setSession(session: Session) {
    const known = toText(userInfo.value?.userId)
    if (known && known !== toText(session.userInfo?.userId))
      logout() // the addresses of another buyer
    else if (!known) useFavoriteStore().clearFavoriteState() // a visitor's answers knew no favourites
    keepToken(session.token, session.expiresAt)
    userInfo.value = session.userInfo
    userType.value = session.userInfo?.userType ?? PERSONAL_BUYER
    writeStorage(USER_INFO_KEY, session.userInfo)
  }

  // Renews the token of the same login; buyer and addresses stay. Without `expiry` the token's own
  // `exp` counts: 100 seconds there become 100000 ms.
  function setToken(newToken: string, expiry: number | null = null) {
    keepToken(newToken, expiry)
  }

  /** Takes the buyer's refreshed profile. */
  function setUser(user: AuthUserInfo) {
    // Compared before `keepUser` replaces the user, else the ids would be equal every time.
    if (toText(userInfo.value?.userId) !== toText(user.userId)) useFavoriteStore().clearFavoriteState()
    userType.value = user.userType
    keepUser(user)
  }

  // A visitor's choice lasts only in memory, because the type is stored as part of the user.
  function setUserType(type: UserType) {
    userType.value = type
    if (userInfo.value) keepUser({ ...userInfo.value, userType: type })
  }

  // Without a user the patch is dropped, so an answer that arrives after a logout brings no
  // partial profile back. The spread makes a new object, which the shallow ref needs to notice the
  // change.
  function updateUserInfo(patch: Partial<AuthUserInfo>) {
    if (userInfo.value) keepUser({ ...userInfo.value, ...patch })
  }

  function logout() {
    useFavoriteStore().clearFavoriteState()
    // An empty token has no end, so this removes both the token and its expiry from storage.
    keepToken('', null)
    userInfo.value = null
    userType.value = PERSONAL_BUYER
    removeStorage(USER_INFO_KEY)
    addressList.value = []
    defaultAddress.value = null
    setCurrentAddress(null)
  }

  function setCurrentAddress(address: Address | null) {
    currentAddress.value = address
    if (address) writeStorage(CURRENT_ADDRESS_KEY, address)
    else removeStorage(CURRENT_ADDRESS_KEY)
  }

  // Brings the chosen address in line with the new list. If 5 is chosen and listed, the listed
  // copy replaces it; if 5 is missing, the choice is cleared. The device's address 0 stays, though
  // no list has it.
  function setAddressList(list: Address[]) {
    addressList.value = list
    defaultAddress.value = list.find((address) => address.isDefault === 1) ?? null
    const current = currentAddress.value
    if (!current) return
    const listed = list.find((address) => isSameAddress(address, current.addressId))
    if (listed) setCurrentAddress(listed)
    else if (toTrimmedId(current.addressId) !== DEVICE_ADDRESS_ID) setCurrentAddress(null)
  }

  function addAddress(address: Address) {
    let list = addressList.value
    if (address.isDefault === 1) {
      // One default at a time: adding C as default to A (1) and B (0) gives A 0, B 0, C 1.
      list = withDefault(list, () => false)
      defaultAddress.value = address
    }
    addressList.value = [...list, address]
  }

  /** Wherever the app holds that address. */
  function updateAddress(address: Address) {
    // Comes before the early return, because the chosen address may be in use while the list is
    // not loaded.
    if (isSameAddress(currentAddress.value, address.addressId)) setCurrentAddress(address)
    if (!addressList.value.some((listed) => isSameAddress(listed, address.addressId))) return
    let list = addressList.value
    if (address.isDefault === 1) {
      list = withDefault(list, () => false)
      defaultAddress.value = address
    }
    // Runs after the flags were reset, so the updated address goes in with its own flag of 1.
    addressList.value = list.map((listed) => (isSameAddress(listed, address.addressId) ? address : listed))
  }

  function deleteAddress(id: string) {
    const left = addressList.value.filter((address) => !isSameAddress(address, id))
    // The first address left takes over as default: of 3 (default), 5 and 9, deleting 3 makes it
    // 5. With none left the default is null.
    if (isSameAddress(defaultAddress.value, id)) {
      addressList.value = left.map((address, index) => (index === 0 ? { ...address, isDefault: 1 } : address))
      defaultAddress.value = addressList.value[0] ?? null
    } else {
      addressList.value = left
    }
  }

  // An id that is not in the list leaves no address flagged and the default null.
  function setDefaultAddress(id: string) {
    addressList.value = withDefault(addressList.value, (address) => isSameAddress(address, id))
    defaultAddress.value = addressList.value.find((address) => address.isDefault === 1) ?? null
  }

  /** Takes the server's default address without touching the list. */
  function setDefaultAddressData(address: Address | null) {
    defaultAddress.value = address
  }

  // The default held on its own wins; the flag in the list counts only when that one is null.
  const getDefaultAddress = (): Address | null =>
    defaultAddress.value ?? addressList.value.find((address) => address.isDefault === 1) ?? null

  // The two type checks may be computed, since they depend on `userType` alone and not on the
  // clock as `isLoggedIn` does.
  return {
    token,
    expiresAt,
    userInfo,
    userType,
    isLoggedIn,
    isBUser: computed(() => userType.value === 1),
    isCUser: computed(() => userType.value === 2),
    addressList,
    defaultAddress,
    currentAddress,
    setSession,
    setToken,
    setUser,
    setUserType,
    updateUserInfo,
    logout,
    setAddressList,
    addAddress,
    updateAddress,
    deleteAddress,
    setDefaultAddress,
    setDefaultAddressData,
    getDefaultAddress,
    setCurrentAddress,
  }
})
