import { storeToRefs } from 'pinia'
import { computed } from 'vue'
import type { Address } from '@/api/address'
import { useUserStore } from '@/stores/user'
import { oneAtATime } from '@/utils/lateAnswers'
import { isPermissionDenied } from '@/utils/permission'
import { toProductLocation, toProductRegion } from '@/utils/region'
import { hasValidAddressId } from '@/utils/savedAddress'
import { useLocation } from './useLocation'

/** A located place that the map service could not name is as good as none: it must not keep a later try away. */
const isUsable = (address: Address | null) => hasValidAddressId(address) || toProductRegion(address) !== undefined

/** Every product list asks, but a buyer who keeps their position private wants to hear of it once. */
let wasToldWhy = false

const initCurrentAddress = oneAtATime(async () => {
  const user = useUserStore()
  if (isUsable(user.currentAddress) || (wasToldWhy && isPermissionDenied('location'))) return
  const place = await useLocation().getCurrentLocation()
  wasToldWhy = !place
  // the buyer may have picked an address while the phone was locating
  if (!place || isUsable(user.currentAddress)) return
  user.setCurrentAddress({
    addressId: '0',
    receiverName: '',
    receiverPhone: '',
    province: place.province,
    city: place.city,
    district: place.district,
    detailAddress: place.street || place.address,
    houseNumber: '',
    label: '',
    isDefault: 0,
    lng: place.longitude,
    lat: place.latitude,
  })
})

/** The place that product lists are asked for: the buyer's current address, else where the phone is. */
export function useProductLocation() {
  const { currentAddress } = storeToRefs(useUserStore())
  const productLocation = computed(() => toProductLocation(currentAddress.value))
  return {
    productRegion: computed(() => toProductRegion(currentAddress.value)),
    productLocation,
    productCoordinates: computed(() => {
      const place = productLocation.value
      return place && { lng: place.lng, lat: place.lat }
    }),
    initCurrentAddressFromLocation: () => initCurrentAddress(),
  }
}
