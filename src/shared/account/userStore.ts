import { defineStore, storeToRefs } from 'pinia'
import { computed, shallowRef, toRef, watch } from 'vue'
import { forgetLastBuyer, forgetLoginMemory, forgetWithLogin } from '@/base/login/buyerMemory'
import { useSessionStore, type AuthUserInfo, type Session, type UserType } from '@/base/login/session'
import { orNull, record, text } from '@/base/records'
import { requestConfig } from '@/base/request/requestConfig'
import { clearAway, readStorage, removeStorage, writeStorage } from '@/base/storage'
import { AWAITING_ADDRESS_KEY, BUYER_KEYS, CURRENT_ADDRESS_KEY, ORDER_LIST_STATUS_KEY } from '@/base/storageKeys'
import { toText } from '@/base/values'
import { steadyNow } from '@/host/clock'
import { readAddress, type Address } from '@/shared/address/address'
import { hasValidAddressId } from '@/shared/address/savedAddress'

const PERSONAL_BUYER: UserType = 2
/** The address made from the phone's position is in no list of the server's. */
const DEVICE_ADDRESS_ID = '0'

const readCurrentAddress = () => orNull(readAddress)(readStorage(CURRENT_ADDRESS_KEY))

/** The address that a buyer had chosen when his login ended: without it his next order would go to the default one. */
const readAwaiting = record({ buyerId: text, address: readAddress })

const isSameAddress = (a: Address | null, id: string) => id !== '' && a?.addressId === id

const withDefault = (list: Address[], isDefault: (address: Address) => boolean): Address[] =>
  list.map((address) => ({ ...address, isDefault: isDefault(address) ? 1 : 0 }))

/** The buyer who is logged in, and his addresses. */
export const useUserStore = defineStore('user', () => {
  const session = useSessionStore()
  const { token, expiresAt, userInfo } = storeToRefs(session)
  const userType = computed<UserType>(() => userInfo.value?.userType ?? PERSONAL_BUYER)

  const addressList = shallowRef<Address[]>([])
  /** false: nobody has said that the buyer has no address */
  const areAddressesKnown = shallowRef(false)
  const defaultAddress = shallowRef<Address | null>(null)
  const currentAddress = shallowRef(readCurrentAddress())

  /** by id, as `steadyNow` counts: when the app first heard of an address; 0, its start, for what was stored. */
  const heardOf = new Map<string, number>()
  /** when `addressList` was asked for */
  let listAskedAt = 0

  function setSession(next: Session) {
    const known = toText(session.userInfo?.userId)
    if (known && known !== toText(next.userInfo?.userId)) forgetLoginMemory() // what is held of another buyer
    session.greet(toText(next.userInfo?.userId))
    if (session.isMemoryOfAnother) {
      // but for what he has tapped as a visitor, and was asked to log in for
      BUYER_KEYS.filter((key) => key !== ORDER_LIST_STATUS_KEY).forEach(clearAway)
      forgetLastBuyer()
    }
    session.keepToken(next.token, next.expiresAt)
    session.keepUser(next.userInfo)
  }

  /** Whoever logs in, here or in another tab, finds the address that he had chosen. */
  function resumeAddress(buyerId: string) {
    const chosen = readCurrentAddress()
    if (hasValidAddressId(chosen)) return void (currentAddress.value = chosen) // the other tab has it already
    const awaiting = readAwaiting(readStorage(AWAITING_ADDRESS_KEY))
    if (awaiting.buyerId !== buyerId) return
    setCurrentAddress(awaiting.address)
    removeStorage(AWAITING_ADDRESS_KEY)
  }
  watch(
    () => toText(userInfo.value?.userId),
    (buyerId) => buyerId && resumeAddress(buyerId),
    { flush: 'sync' },
  )

  /** Takes the buyer's refreshed profile. */
  function setUser(user: AuthUserInfo) {
    session.keepUser(user)
  }

  function setUserType(type: UserType) {
    updateUserInfo({ userType: type })
  }

  function updateUserInfo(patch: Partial<AuthUserInfo>) {
    if (session.userInfo) session.keepUser({ ...session.userInfo, ...patch })
  }

  /**
   * Whatever is held of the buyer besides the login itself. Where the phone is, is not his: lists of products stand still
   * over an ended login.
   */
  function forgetBuyer() {
    addressList.value = []
    areAddressesKnown.value = false
    defaultAddress.value = null
    const buyerId = toText(session.userInfo?.userId)
    const address = readCurrentAddress() // the newest choice of all tabs
    if (buyerId && hasValidAddressId(address)) writeStorage(AWAITING_ADDRESS_KEY, { buyerId, address })
    if (currentAddress.value?.addressId !== DEVICE_ADDRESS_ID) setCurrentAddress(null)
  }

  /** Ends the login and forgets its buyer, without a word to the server or to the pages: `clearSession` tells those. */
  function logout() {
    session.drop()
    forgetBuyer()
  }

  function setCurrentAddress(address: Address | null) {
    currentAddress.value = address
    if (!address) removeStorage(CURRENT_ADDRESS_KEY)
    else if (userInfo.value || !hasValidAddressId(address)) writeStorage(CURRENT_ADDRESS_KEY, address) // else it is nobody's
  }

  function hearOf({ addressId }: Address) {
    if (!heardOf.has(addressId)) heardOf.set(addressId, steadyNow())
  }

  /** The list lacks it. One that was made just now may only be missing in the copy that the list was read from. */
  const isAddressGone = (id: string): boolean =>
    areAddressesKnown.value &&
    !addressList.value.some((address) => isSameAddress(address, id)) &&
    listAskedAt - (heardOf.get(id) ?? 0) >= requestConfig.mostBehind

  /** `askedAt` as `steadyNow` counts. */
  function setAddressList(list: Address[], askedAt = steadyNow()) {
    list.forEach(hearOf)
    listAskedAt = askedAt
    addressList.value = list
    areAddressesKnown.value = true
    defaultAddress.value = list.find((address) => address.isDefault === 1) ?? null
    const current = currentAddress.value
    if (!current) return
    const listed = list.find((address) => isSameAddress(address, current.addressId))
    if (listed) {
      // what hasn't changed is not stored again: another tab may have chosen an address since
      if (JSON.stringify(listed) !== JSON.stringify(current)) setCurrentAddress(listed)
    } else if (current.addressId !== DEVICE_ADDRESS_ID && isAddressGone(current.addressId)) setCurrentAddress(null)
  }

  function addAddress(address: Address) {
    hearOf(address)
    let list = addressList.value
    if (address.isDefault === 1) {
      list = withDefault(list, () => false)
      defaultAddress.value = address
    }
    addressList.value = [...list.filter((one) => !isSameAddress(one, address.addressId)), address]
  }

  /** Wherever the app holds that address. */
  function updateAddress(address: Address) {
    if (isSameAddress(currentAddress.value, address.addressId)) setCurrentAddress(address)
    if (!addressList.value.some((listed) => isSameAddress(listed, address.addressId))) return
    let list = addressList.value
    if (address.isDefault === 1) {
      list = withDefault(list, () => false)
      defaultAddress.value = address
    }
    addressList.value = list.map((listed) => (isSameAddress(listed, address.addressId) ? address : listed))
  }

  function deleteAddress(id: string) {
    heardOf.set(id, -Infinity)
    if (isSameAddress(currentAddress.value, id)) setCurrentAddress(null)
    const left = addressList.value.filter((address) => !isSameAddress(address, id))
    if (isSameAddress(defaultAddress.value, id)) {
      addressList.value = left.map((address, index) => (index === 0 ? { ...address, isDefault: 1 } : address))
      defaultAddress.value = addressList.value[0] ?? null
    } else {
      addressList.value = left
    }
  }

  function setDefaultAddress(id: string) {
    addressList.value = withDefault(addressList.value, (address) => isSameAddress(address, id))
    defaultAddress.value = addressList.value.find((address) => address.isDefault === 1) ?? null
  }

  /** Takes the server's default address without touching the list. */
  function setDefaultAddressData(address: Address | null) {
    defaultAddress.value = address
  }

  const getDefaultAddress = (): Address | null =>
    defaultAddress.value ?? addressList.value.find((address) => address.isDefault === 1) ?? null

  return {
    token,
    expiresAt,
    userInfo,
    userType,
    isLoggedIn: toRef(() => session.isLoggedIn),
    isBUser: computed(() => userType.value === 1),
    isCUser: computed(() => userType.value === 2),
    addressList,
    areAddressesKnown,
    defaultAddress,
    currentAddress,
    setSession,
    setToken: session.keepToken,
    setUser,
    setUserType,
    updateUserInfo,
    forgetBuyer,
    logout,
    setAddressList,
    isAddressGone,
    addAddress,
    updateAddress,
    deleteAddress,
    setDefaultAddress,
    setDefaultAddressData,
    getDefaultAddress,
    setCurrentAddress,
  }
})

forgetWithLogin(() => useUserStore().forgetBuyer())
