import { openPage } from '@/base/navigation/router'
import { isPermissionDenied, offerPermissionSettings } from '@/base/permission'
import { useUserStore } from '@/shared/account/userStore'
import type { Address } from './address'
import { setHomeAddressSelection } from './savedAddress'

/** Street and house, as the pages show it above their content. */
export const formatAddressPlace = (address: Pick<Address, 'detailAddress' | 'houseNumber'> | null): string =>
  [address?.detailAddress, address?.houseNumber].filter(Boolean).join(' ') || '请选择地址'

/**
 * Opens the address book to choose from; the chosen address becomes the current one. Where there is none because the
 * phone may not tell its place, a tap on the address says so first.
 */
export async function chooseCurrentAddress(onChosen?: () => void): Promise<void> {
  const user = useUserStore()
  const address = user.currentAddress ?? user.getDefaultAddress()
  if (!address && isPermissionDenied('location') && (await offerPermissionSettings('location'))) return
  setHomeAddressSelection(user.currentAddress)
  await openPage('/pages/user/address?select=1&from=home&current=1', undefined, {
    selectAddress(address: Address) {
      user.setCurrentAddress(address)
      onChosen?.()
    },
  })
}
