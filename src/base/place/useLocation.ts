import { storeToRefs } from 'pinia'
import { ref } from 'vue'
import { oneAtATime } from '@/base/lateAnswers'
import { timeSince } from '@/host/clock'
import { fetchQuietly, TRIES } from '@/host/fetchQuietly'
import { log } from '@/host/log'
import { toast } from '@/host/ui'
import { useAppStore, type DeviceLocation } from './appStore'

/** ms for which a located place is good enough */
const LOCATION_LIFE = 1_800_000

const isNamed = (place: DeviceLocation) => Boolean(place.address || place.district || place.street)
const isGood = (held: DeviceLocation | null): held is DeviceLocation =>
  held !== null && isNamed(held) && timeSince(held.timestamp) < LOCATION_LIFE

const isLocating = ref(false)
const locationError = ref('')

/** The first goods don't wait for it. */
const fetchFinder = () => fetchQuietly(() => import('./findPlace'), TRIES)

/** Before the phone is asked for its place. */
export const fetchFinderAhead = (): void => void fetchFinder().catch(() => {}) // asked for again when it is needed

const locate = oneAtATime(async (): Promise<DeviceLocation | undefined> => {
  isLocating.value = true
  locationError.value = ''
  try {
    const { findPlace } = await fetchFinder()
    const { location, message = '' } = await findPlace()
    const store = useAppStore()
    // without a name it is worth less
    if (location && (isNamed(location) || !isGood(store.location))) store.setLocation(location)
    locationError.value = message
    return location
  } catch (failure) {
    log('error', '[useLocation] 定位组件加载失败:', failure)
    locationError.value = '无法获取位置，请稍后重试'
    toast({ title: locationError.value })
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
