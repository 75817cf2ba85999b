import { sameAccount, waitBriefly } from '@/base/lateAnswers'
import { DroppedError } from '@/base/request/droppedError'
import { quiet } from '@/base/request/request'
import { sleep } from '@/base/values'
import { log } from '@/host/log'
import { useUserStore } from '@/shared/account/userStore'
import { getDefaultShippingAddress, type Address } from '@/shared/address/address'

/**
 * Ask before the default address changes. The result then makes an address the default one in the app; a buyer whose
 * current address was the default so far goes on with the new one.
 */
export function defaultAddressTaker(): (address: Address) => void {
  const user = useUserStore()
  const current = user.currentAddress
  const follows = !current || current.addressId === user.defaultAddress?.addressId
  const isHis = sameAccount()
  return (address) => {
    if (!isHis()) return // who holds the phone now would read it on the home page
    user.setDefaultAddressData(address)
    if (follows) user.setCurrentAddress(address)
  }
}

const READS = 3
const PAUSE = 150

/** The default address once the server names this one: it may go on naming the former one for a moment. */
export async function readAsDefault(addressId: string): Promise<Address | undefined> {
  for (let read = 1; read <= READS; read++) {
    if (read > 1) await sleep(PAUSE * (read - 1))
    const named = await getDefaultShippingAddress(quiet)
    if (named?.addressId === addressId) return named
  }
  return undefined
}

/** The one that the buyer chose counts also when the server names another to the end, or does not answer soon. */
export async function confirmDefaultAddress(chosen: Address, page: string): Promise<Address> {
  try {
    return (await waitBriefly(readAsDefault(chosen.addressId))) ?? chosen
  } catch (failure) {
    if (failure instanceof DroppedError) throw failure
    log('warn', `[${page}] 默认地址已设置，确认后端状态失败:`, failure)
    return chosen
  }
}
