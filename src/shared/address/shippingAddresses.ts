import { sameBuyer } from '@/base/lateAnswers'
import { quiet } from '@/base/request/request'
import { useUserStore } from '@/shared/account/userStore'
import { getDefaultShippingAddress, listShippingAddresses, type Address } from './address'

/** Brings the buyer's addresses up to date before a checkout is priced for one of them; answers the default one. */
export async function refreshShippingAddresses(): Promise<Address | null> {
  const isSameBuyer = sameBuyer()
  const [list, defaultAddress] = await Promise.all([listShippingAddresses(quiet), getDefaultShippingAddress(quiet)])
  if (isSameBuyer()) {
    const user = useUserStore()
    user.setAddressList(list)
    user.setDefaultAddressData(defaultAddress)
  }
  return defaultAddress
}
