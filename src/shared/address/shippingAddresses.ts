import { ref } from 'vue'
import { quiet } from '@/base/request/request'
import { steadyNow } from '@/host/clock'
import { useUserStore } from '@/shared/account/userStore'
import { getDefaultShippingAddress, listShippingAddresses, type Address } from './address'

/** how many ask for them now */
const asking = ref(0)

/** Brings the buyer's addresses up to date before a checkout is priced for one of them; answers the default one. */
export async function refreshShippingAddresses(): Promise<Address | null> {
  asking.value++
  const askedAt = steadyNow()
  try {
    const [list, defaultAddress] = await Promise.all([listShippingAddresses(quiet), getDefaultShippingAddress(quiet)])
    const user = useUserStore()
    user.setAddressList(list, askedAt)
    user.setDefaultAddressData(defaultAddress)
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
