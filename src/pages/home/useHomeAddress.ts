/*
 * Makes the text of the address pill from the account's current address or, without one, from the
 * place the phone has found. The rest of the product location is handed through to the page, and a
 * tap on the pill opens the choice of address.
 */
import { storeToRefs } from 'pinia'
import { computed } from 'vue'
import { useLocation } from '@/base/place/useLocation'
import { useUserStore } from '@/shared/account/userStore'
import { chooseCurrentAddress, formatAddressPlace } from '@/shared/address/addressChoice'
import { useProductLocation } from '@/shared/address/useProductLocation'

/** Where the buyer wants things sent: what the pill at the top says, and what the products are chosen for. */
export function useHomeAddress({ onChange, onLatePlace }: Record<'onChange' | 'onLatePlace', () => void>) {
  const { currentAddress } = storeToRefs(useUserStore())
  const { location } = useLocation()
  const { isPlaceSought, ...place } = useProductLocation({ onLatePlace })

  const addressText = computed(() => {
    const address = currentAddress.value
    if (address) return formatAddressPlace(address)
    const located = location.value
    // The finest name wins, and || also passes over empty strings: an empty address with the
    // street 文三路 gives 文三路.
    const name = located?.address || located?.street || located?.district || located?.city
    // Without any name the text asks for a choice once the place has been sought, and until then
    // says that the search is going on.
    return name || (isPlaceSought.value ? formatAddressPlace(null) : '定位中...')
  })

  return { addressText, chooseAddress: () => void chooseCurrentAddress(onChange), ...place }
}
