import { ref } from 'vue'
import { quiet } from '@/base/request/request'
import { requestConfig } from '@/base/request/requestConfig'
import { after, steadyNow } from '@/host/clock'
import { useUserStore } from '@/shared/account/userStore'
import { getDefaultShippingAddress, listShippingAddresses, type Address } from './address'
import { hasValidAddressId } from './savedAddress'

/** how many ask for them now */
const asking = ref(0)

let cancelLook = () => {}

/**
 * The chosen address has outlived a list without it, which may come from an older copy. Only another look tells whether it
 * has been deleted, on another phone say, and no page is bound to take one.
 */
function lookAgain(): void {
  cancelLook()
  cancelLook = after(requestConfig.mostBehind, () => {
    if (useUserStore().isLoggedIn) refreshShippingAddresses().catch(() => {})
  })
}

/** Brings the buyer's addresses up to date before a checkout is priced for one of them; answers the default one. */
export async function refreshShippingAddresses(): Promise<Address | null> {
  asking.value++
  const askedAt = steadyNow()
  try {
    const [list, defaultAddress] = await Promise.all([listShippingAddresses(quiet), getDefaultShippingAddress(quiet)])
    const user = useUserStore()
    user.setAddressList(list, askedAt)
    user.setDefaultAddressData(defaultAddress)
    const chosen = user.currentAddress
    if (hasValidAddressId(chosen) && !list.some(({ addressId }) => addressId === chosen?.addressId)) lookAgain()
    return defaultAddress
  } finally {
    asking.value--
  }
}

/** Why a page has no address to show; `none` asks the buyer for one, once it is sure that he has none. */
export function missingAddressText(none: string): string {
  const user = useUserStore()
  if (!user.isLoggedIn || user.areAddressesKnown) return none
  return asking.value ? '地址加载中...' : '地址加载失败'
}
