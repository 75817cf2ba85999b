import { storeToRefs } from 'pinia'
import { computed } from 'vue'
import { useLocation } from '@/base/place/useLocation'
import { whenIdle } from '@/host/clock'
import { useUserStore } from '@/shared/account/userStore'
import { chooseCurrentAddress, formatAddressPlace } from '@/shared/address/addressChoice'
import { useProductLocation } from '@/shared/address/useProductLocation'

/** Where the buyer wants things sent: what the pill at the top says, and what the products are chosen for. */
export function useHomeAddress({ onChange, onLatePlace }: Record<'onChange' | 'onLatePlace', () => void>) {
  const user = useUserStore()
  const { currentAddress } = storeToRefs(user)
  const { location } = useLocation()
  const { isPlaceSought, initCurrentAddressFromLocation, ...place } = useProductLocation({ onLatePlace })

  async function loadDefaultAddress(): Promise<void> {
    if (currentAddress.value || !user.isLoggedIn || user.areAddressesKnown) return
    const { refreshShippingAddresses } = await import('@/shared/address/shippingAddresses')
    await refreshShippingAddresses()
  }

  const addressText = computed(() => {
    const address = currentAddress.value
    if (address) return formatAddressPlace(address)
    const located = location.value
    const name = located?.address || located?.street || located?.district || located?.city
    return name || (isPlaceSought.value ? formatAddressPlace(user.getDefaultAddress()) : '定位中...')
  })

  return {
    ...place,
    addressText,
    chooseAddress: () => void chooseCurrentAddress(onChange),
    async initCurrentAddressFromLocation(): Promise<void> {
      await initCurrentAddressFromLocation()
      whenIdle(() => void loadDefaultAddress().catch(() => {})) // the address book asks again, and tells
    },
  }
}
