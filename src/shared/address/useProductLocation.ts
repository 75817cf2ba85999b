import { storeToRefs } from 'pinia'
import { computed, onScopeDispose, ref } from 'vue'
import { waitBriefly } from '@/base/lateAnswers'
import { isPermissionDenied } from '@/base/permission'
import { locationKey, toProductLocation, toProductRegion } from '@/base/place/region'
import { useLocation } from '@/base/place/useLocation'
import { now, timeSince } from '@/host/clock'
import { useUserStore } from '@/shared/account/userStore'
import type { Address } from './address'
import { hasValidAddressId } from './savedAddress'

/** A located place that the map service could not name is as good as none: it must not keep a later try away. */
const isUsable = (address: Address | null) => hasValidAddressId(address) || toProductRegion(address) !== undefined

/** ms until a phone that did not find its place, or a place without a name, is asked for again */
const PAUSE = 300_000
let lastFailure = -Infinity

/**
 * Every product list asks. A buyer who keeps his position private has heard of it once, at the refusal; from then on only
 * a tap on the address speaks of it.
 */
const isHopeless = () => isPermissionDenied('location') || timeSince(lastFailure) < PAUSE

/** The phone has been asked for its place, or there was no use in it. */
const isPlaceSought = ref(false)

/** Whoever comes while the phone is still looking shares the wait too: the browser's question may stand open for long. */
let search: { located: Promise<void>; awaited: Promise<unknown> } | undefined

function seekPlace() {
  if (search) return search
  const located = locate().finally(() => {
    isPlaceSought.value = true
    search = undefined
  })
  return (search = { located, awaited: waitBriefly(located) })
}

async function locate(): Promise<void> {
  const user = useUserStore()
  if (isUsable(user.currentAddress) || isHopeless()) return
  const place = await useLocation().getCurrentLocation()
  lastFailure = toProductRegion(place) || isPermissionDenied('location') ? -Infinity : now()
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
}

/**
 * The place that product lists are asked for: the buyer's current address, else where the phone is. A list does not wait
 * long for a phone that looks for its place; `onLatePlace` hears of one that is found afterwards.
 */
export function useProductLocation({ onLatePlace }: { onLatePlace?: () => void } = {}) {
  const { currentAddress } = storeToRefs(useUserStore())
  const productLocation = computed(() => toProductLocation(currentAddress.value))
  let isOpen = true
  if (onLatePlace) onScopeDispose(() => (isOpen = false), true)
  return {
    isPlaceSought,
    productRegion: computed(() => toProductRegion(currentAddress.value)),
    productLocation,
    productCoordinates: computed(() => {
      const place = productLocation.value
      return place && { lng: place.lng, lat: place.lat }
    }),
    async initCurrentAddressFromLocation(): Promise<void> {
      const before = locationKey(currentAddress.value)
      const { located, awaited } = seekPlace()
      let isLate = false
      void located.then(() => {
        if (isLate && isOpen && locationKey(currentAddress.value) !== before) onLatePlace?.()
      })
      await awaited
      isLate = true
    },
  }
}
