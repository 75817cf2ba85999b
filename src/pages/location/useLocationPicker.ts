/*
 * Runs a page with a map and a search around a single selection. A search selects its first find,
 * a tap selects a place and centres the map on it, and a drag selects the spot under the middle.
 * `center` is also the yardstick for reported moves: one that ends on the same spot changes
 * nothing. Confirming sends the selection to the opener and then goes back.
 */
import { ref, shallowRef } from 'vue'
import { newestWins } from '@/base/lateAnswers'
import { goBack } from '@/base/navigation/router'
import { isSameSpot, parseLngLat, UNNAMED_SPOT } from '@/base/place/coordinates'
import type { LocationPick } from '@/base/place/location'
import { searchPlaces as findPlaces, type PickerPlace } from '@/base/place/places'
import { toNumberOrNull } from '@/base/values'
import { after } from '@/host/clock'
import { mapCentre, type Position } from '@/host/location'
import { log } from '@/host/log'
import { onPageLoad, onPageUnload, openerChannel } from '@/host/pages'
import { toast } from '@/host/ui'

export const MAP_ID = 'location-picker-map'
/** ms */
const MOVE_PAUSE = 200

/** Answers its opener with a place: one that was searched for, or the one under the middle of the map. */
export function useLocationPicker() {
  const opener = openerChannel()

  const center = ref<Position>({ longitude: 116.3974, latitude: 39.9093 })
  const keyword = ref('')
  const searching = ref(false)
  const places = shallowRef<PickerPlace[]>([])
  let selection: PickerPlace | undefined

  onPageLoad((query) => {
    const [longitude, latitude] = [toNumberOrNull(query.longitude), toNumberOrNull(query.latitude)]
    // Takes both coordinates or neither. The comparison is with null because 0 is a valid
    // coordinate.
    if (longitude !== null && latitude !== null) center.value = { longitude, latitude }
    keyword.value = query.keyword ?? ''
    if (keyword.value) void searchPlaces()
  })

  const searches = newestWins()
  async function searchPlaces() {
    // Only the newest search may change the page. If A is overtaken by B, a late A returns without
    // touching the places, and leaves `searching` for B to clear.
    const isNewest = searches.start()
    searching.value = true
    try {
      const found = await findPlaces(keyword.value.trim())
      if (!isNewest()) return
      places.value = found
      // Undefined when nothing was found; confirmLocation then falls back to the centre of the
      // map.
      selection = places.value[0]
    } catch (failure) {
      log('error', '[location-picker] 高德地点搜索失败:', failure)
      if (isNewest()) toast({ title: '搜索地点失败，请稍后重试' })
    } finally {
      if (isNewest()) searching.value = false
    }
  }

  const centerPlace = ({ longitude, latitude }: Position): PickerPlace => ({
    id: 'center',
    name: UNNAMED_SPOT,
    address: '',
    location: `${longitude},${latitude}`,
  })

  let cancelReading = () => {}
  // Wrapped in a function because cancelReading is replaced with each move; passing it directly
  // would keep the empty first one.
  onPageUnload(() => cancelReading())

  /** The map also reports the moves that this page has asked for: those leave the chosen place chosen. */
  function handleRegionChange({ detail }: { detail: { type: 'begin' | 'end' } }) {
    if (detail.type !== 'end') return
    // Only the last end within the pause is read: with ends at 0 and 150 ms, the centre is asked
    // for once, at 350 ms.
    cancelReading()
    cancelReading = after(MOVE_PAUSE, async () => {
      const position = await mapCentre(MAP_ID).catch(() => undefined)
      if (!position || isSameSpot(position, center.value)) return
      center.value = position
      selection = centerPlace(position)
    })
  }

  function selectPlace(place: PickerPlace) {
    selection = place
    // Moving the centre along makes the map's report of this move count as the same spot, which
    // keeps the place selected. A location that can't be parsed leaves the centre where it was.
    center.value = parseLngLat(place.location) ?? center.value
  }

  let answered = false
  async function answer(event: 'locationSelected' | 'locationCanceled', pick?: LocationPick) {
    if (answered) return
    answered = true // a second tap would close the opener too
    opener?.emit(event, pick)
    await goBack()
    // Cleared once goBack has settled, so the page can answer again if it is still there.
    answered = false
  }

  function confirmLocation() {
    const { name, address, location } = selection ?? centerPlace(center.value)
    // The selection holds its location as text, such as "121.5,31.2". If that can't be parsed,
    // nothing is sent and the page stays open.
    const position = parseLngLat(location)
    if (position) void answer('locationSelected', { ...position, name, address })
  }

  return {
    center,
    keyword,
    searching,
    places,
    searchPlaces,
    handleRegionChange,
    selectPlace,
    confirmLocation,
    cancel: () => answer('locationCanceled'),
  }
}
