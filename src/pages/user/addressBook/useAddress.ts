import { storeToRefs } from 'pinia'
import { computed, ref, shallowRef } from 'vue'
import { copyText } from '@/base/copyText'
import { formatFullAddress } from '@/base/format'
import { newestWins } from '@/base/lateAnswers'
import { onRenewal } from '@/base/navigation/renewal'
import { goBack, openPage } from '@/base/navigation/router'
import { isSilent } from '@/base/request/droppedError'
import { quiet, UnansweredError, type RequestOptions } from '@/base/request/request'
import { showError } from '@/base/request/showError'
import { readStorage, removeStorage, writeStorage } from '@/base/storage'
import { HOME_ADDRESS_FOR_SELECT_KEY, ORDER_CONFIRM_ADDRESS_KEY } from '@/base/storageKeys'
import { steadyNow } from '@/host/clock'
import { log } from '@/host/log'
import { onPageLoad, onPageShow, onPageUnload, openerChannel, routeBelow } from '@/host/pages'
import { modal, toast } from '@/host/ui'
import { useUserStore } from '@/shared/account/userStore'
import { getDefaultShippingAddress, listShippingAddresses, type Address } from '@/shared/address/address'
import { hasValidAddressId } from '@/shared/address/savedAddress'
import { outdateInterruptedAddresses } from '@/shared/order/openCheckouts'
import { isSamePlaceAndReceiver } from './addressForm'
import { deleteAddress, makeDefault } from './addressWrites'
import { confirmDefaultAddress, defaultAddressTaker } from './defaultAddress'

const EDIT_PAGE = '/pages/user/address-edit'

/** The address book: to manage, or for another page to choose an address from. */
export function useAddress() {
  const user = useUserStore()
  const { currentAddress, defaultAddress } = storeToRefs(user)
  const opener = openerChannel()

  const addressList = shallowRef<Address[]>([])
  const loading = ref(false)
  const loaded = ref(false)
  const loadFailure = shallowRef<unknown>()
  const defaultAddressId = computed(() => defaultAddress.value?.addressId ?? '')
  const isCurrentAddress = (address: Address) => address.addressId === currentAddress.value?.addressId

  // --- who opened it

  const selectMode = ref(false)
  let from = ''
  /** what the opener takes for the current address; a saved one that is equal takes its place */
  let handedAddress: Address | null = null

  function initializeAddressPage(query: Record<string, string>) {
    selectMode.value = query.select === '1'
    from = query.from ?? ''
    if (!selectMode.value || query.current !== '1') return
    handedAddress = readStorage<Address>(HOME_ADDRESS_FOR_SELECT_KEY)
    removeStorage(HOME_ADDRESS_FOR_SELECT_KEY)
  }

  function matchHandedCurrentAddress(list: Address[]) {
    const handed = handedAddress
    handedAddress = null
    const equal = handed ? list.filter((address) => isSamePlaceAndReceiver(address, handed)) : []
    const match = equal.find((address) => address.isDefault === 1) ?? equal[0]
    if (match) user.setCurrentAddress(match)
  }

  // --- the list

  const loads = newestWins()
  /** A default that the buyer chooses outdates the one that a running load brings. */
  const defaultReads = newestWins()
  /** A change that nobody has heard of may have made another address the default: then the shown one is a choice too. */
  let isDefaultSure = true
  onPageUnload(loads.cancel)

  function showAddresses(list: Address[], defaultOne: Address | null, askedAt?: number) {
    addressList.value = list
    user.setAddressList(list, askedAt)
    user.setDefaultAddressData(defaultOne)
  }

  /** A reload moves no card from under the buyer's finger: what is new comes last. */
  function inScreenOrder(list: Address[]): Address[] {
    const known = addressList.value.flatMap((shown) => list.find((one) => one.addressId === shown.addressId) ?? [])
    return [...known, ...list.filter((one) => !known.includes(one))]
  }

  /** Before the first answer the page itself tells a failure. */
  async function loadAddressBook(options: RequestOptions | undefined = loaded.value ? undefined : quiet) {
    const isNewest = loads.start()
    const isDefaultFresh = defaultReads.start()
    loading.value = !loaded.value
    const askedAt = steadyNow()
    try {
      const [list, defaultOne] = await Promise.all([listShippingAddresses(options), getDefaultShippingAddress(options)])
      if (!isNewest()) return
      const ordered = inScreenOrder(list)
      showAddresses(ordered, isDefaultFresh() ? defaultOne : defaultAddress.value, askedAt)
      matchHandedCurrentAddress(ordered)
      loaded.value = true
      isDefaultSure = true
    } catch (failure) {
      log('error', `[Address] ${loaded.value ? '刷新' : '获取'}地址列表失败:`, failure)
      if (isNewest()) loadFailure.value = failure
    } finally {
      if (isNewest()) loading.value = false
    }
  }

  onPageLoad(initializeAddressPage)
  onPageShow(() => void loadAddressBook())
  onRenewal(() => loaded.value && loadAddressBook(quiet))

  /** The buyer may have come back before the answer to a save, and the list may not come again. */
  const editorEvents = {
    addressSaved(saved: Address) {
      const isShown = addressList.value.some(({ addressId }) => addressId === saved.addressId)
      const list = addressList.value.map((one) => (one.addressId === saved.addressId ? saved : one))
      if (loaded.value) addressList.value = isShown ? list : [...list, saved]
      void loadAddressBook(quiet)
    },
  }

  // --- what the buyer does

  function fail(title: string, logText: string, failure: unknown) {
    log('error', `[Address] ${logText}失败:`, failure)
    showError(failure, title)
    if (isSilent(failure)) return
    if (failure instanceof UnansweredError) isDefaultSure = false
    void loadAddressBook(quiet) // another phone may have deleted it
  }

  let leaving = false
  async function handleAddressClick(address: Address) {
    if (!selectMode.value || leaving) return
    leaving = true // a second tap would close the opener too
    opener?.emit('selectAddress', address)
    // nobody else takes it up before the next order, which may be meant for elsewhere
    if (from === 'orderConfirm' && routeBelow() === 'pages/order/confirm')
      writeStorage(ORDER_CONFIRM_ADDRESS_KEY, address)
    if (from === 'home' || from === 'productDetail') {
      user.setCurrentAddress(address)
      outdateInterruptedAddresses()
    }
    await goBack()
    leaving = false
  }

  /** The address whose default setting is under way. */
  const pendingDefaultId = ref('')
  async function handleRadioClick(address: Address) {
    if (pendingDefaultId.value || (isDefaultSure && address.addressId === defaultAddressId.value)) return
    pendingDefaultId.value = address.addressId
    const takeDefault = defaultAddressTaker()
    try {
      await makeDefault(address.addressId)
      defaultReads.cancel()
      takeDefault(address)
      const confirmed = await confirmDefaultAddress(address, 'Address')
      takeDefault(confirmed)
      toast({ title: '设置成功', icon: 'success' })
    } catch (failure) {
      fail('设置失败', '设置默认地址', failure)
    } finally {
      pendingDefaultId.value = ''
    }
  }

  /** The address that the buyer is being asked about, or that is being deleted. */
  const deletingId = ref('')
  async function handleDelete({ addressId }: Address) {
    if (deletingId.value) return
    deletingId.value = addressId
    try {
      const answer = await modal({
        title: '删除地址',
        content: '确定删除该收货地址？',
        confirmText: '删除',
        confirmColor: '#FF4D4F',
      })
      if (!answer.confirm) return
      await deleteAddress(addressId)
      const isOther = (one: Address) => one.addressId !== addressId
      const defaultOne = defaultAddress.value
      user.deleteAddress(addressId)
      showAddresses(addressList.value.filter(isOther), defaultOne && isOther(defaultOne) ? defaultOne : null)
      toast({ title: '已删除', icon: 'success' })
      void loadAddressBook(quiet)
    } catch (failure) {
      fail('删除失败', '删除地址', failure)
    } finally {
      deletingId.value = ''
    }
  }

  const handleCopy = (address: Address): Promise<boolean> =>
    copyText(`${address.receiverName} ${address.receiverPhone}\n${formatFullAddress(address)}`)

  return {
    addressList,
    loading,
    /** false after `loading`: the list could not be had */
    loaded,
    loadFailure,
    selectMode,
    defaultAddressId,
    pendingDefaultId,
    deletingId,
    isCurrentAddress,
    reload: () => loadAddressBook(),
    handleAddressClick,
    handleAdd: () => openPage(EDIT_PAGE, {}, editorEvents),
    handleEdit: (address: Address) =>
      openPage(EDIT_PAGE, hasValidAddressId(address) ? { id: address.addressId } : {}, editorEvents),
    handleCopy,
    handleDelete,
    handleRadioClick,
  }
}
