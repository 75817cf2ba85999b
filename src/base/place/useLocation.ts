import { storeToRefs } from 'pinia'
import { ref } from 'vue'
import { oneAtATime } from '@/base/lateAnswers'
import { showSettingsModal } from '@/base/permission'
import { now, timeSince } from '@/host/clock'
import { log } from '@/host/log'
import { takeTurn } from '@/host/screen'
import { authorisation } from '@/host/system'
import { toast } from '@/host/ui'
import { useAppStore, type DeviceLocation } from './appStore'
import { getCurrentPosition, mapLocationError } from './location'
import { useReverseGeocode } from './useReverseGeocode'

/** ms for which a located place is good enough */
const LOCATION_LIFE = 1_800_000

const isGood = (held: DeviceLocation | null): held is DeviceLocation =>
  held !== null && Boolean(held.address || held.district || held.street) && timeSince(held.timestamp) < LOCATION_LIFE

const isLocating = ref(false)
const locationError = ref('')

/** After whatever else comes up by itself. */
async function tellRefusal(message: string): Promise<void> {
  const leaveScreen = await takeTurn()
  await showSettingsModal('需要位置权限', message).catch(() => {})
  leaveScreen()
}

/** The phone itself may ask the buyer for his position, over everything else. */
async function askForPosition() {
  const leaveScreen = authorisation().locationAuthorized === 'not determined' ? await takeTurn() : undefined
  return getCurrentPosition().finally(leaveScreen)
}

const locate = oneAtATime(async (): Promise<DeviceLocation | undefined> => {
  isLocating.value = true
  locationError.value = ''
  try {
    const { longitude, latitude } = await askForPosition()
    const place = await useReverseGeocode().reverseGeocode(longitude, latitude)
    const location = {
      longitude,
      latitude,
      province: place?.province ?? '',
      city: place?.city ?? '',
      district: place?.district ?? '',
      street: place?.street ?? '',
      address: place?.formattedAddress ?? '',
      timestamp: now(),
    }
    const store = useAppStore()
    if (place || !isGood(store.location)) store.setLocation(location) // without a name it is worth less
    return location
  } catch (failure) {
    const { message, shouldGuideToSettings } = mapLocationError(failure)
    log('error', '[useLocation] 定位失败:', failure)
    locationError.value = message
    if (shouldGuideToSettings) void tellRefusal(message)
    else toast({ title: message })
    return undefined
  } finally {
    isLocating.value = false
  }
})

/** Where the phone is, for the whole app. */
export function useLocation() {
  const store = useAppStore()

  /** Never fails: without a location the buyer has been told why. */
  async function getCurrentLocation(force = false): Promise<DeviceLocation | undefined> {
    const held = store.location
    return !force && isGood(held) ? held : locate()
  }

  function clearLocation(): void {
    locationError.value = ''
    store.clearLocation()
  }

  return { location: storeToRefs(store).location, isLocating, locationError, getCurrentLocation, clearLocation }
}
