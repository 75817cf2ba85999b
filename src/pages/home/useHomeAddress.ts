import { storeToRefs } from 'pinia'
import { computed } from 'vue'
import type { Address } from '@/api/address'
import { useLocation } from '@/hooks/useLocation'
import { useProductLocation } from '@/hooks/useProductLocation'
import { useUserStore } from '@/stores/user'
import { openPage } from '@/utils/router'
import { setHomeAddressSelection } from '@/utils/savedAddress'

/** Where the buyer wants things sent: what the pill at the top says, and what the products are chosen for. */
export function useHomeAddress({ onChange }: { onChange: () => void }) {
  const user = useUserStore()
  const { currentAddress } = storeToRefs(user)
  const { location } = useLocation()

  const addressText = computed(() => {
    const address = currentAddress.value
    if (address) return [address.detailAddress, address.houseNumber].filter(Boolean).join(' ') || '请选择地址'
    const place = location.value
    return place?.address || place?.street || place?.district || place?.city || '定位中...'
  })

  function chooseAddress(): void {
    setHomeAddressSelection(currentAddress.value)
    const query = { select: '1', from: 'home', current: '1' }
    void openPage('/pages/user/address', query, {
      selectAddress(address: Address) {
        user.setCurrentAddress(address)
        onChange()
      },
    })
  }

  return { addressText, chooseAddress, ...useProductLocation() }
}
