/*
 * Finds the device's position, lets the buyer pick a place, and reads the centre of a shown map. A
 * position comes from the browser or from the phone's plugin, is converted to GCJ-02 either way,
 * and races against a timer; failures leave as host errors whose text and number callers can test.
 * The place chooser gets its start point and service addresses through the query of the picker
 * page, and hides the page below while it is open.
 */
import { whileDialog } from './appLife'
import { after } from './clock'
import { showChoice } from './dialogs/choice'
import { codeOf, hostError } from './error'
import { fetchForTap } from './fetchedLater'
import { toGcj02, type Position } from './gcj02'
import { coverPage } from './layers'
import { mapCentres } from './maps'
import { refreshPermissions } from './permissionStates'
import { onPhone } from './phone'
import { seam } from './seam'
import { hostSettings } from './settings'

export type { Position }
export interface ChosenPlace extends Position {
  name: string
  address: string
}

/** What the package's map picker page tells whoever shows it. */
export type MapPickerMessage =
  { action: 'selected'; data: ChosenPlace } | { action: 'canceled' } | { action: 'error'; message: string }

/**
 * `errCode` stays undefined where no number fits, as with 'no location'.
 */
const failed = (reason: string, errCode?: number) => hostError(`getLocation:fail ${reason}`, { errCode })
const refused = () => failed('auth deny', 1505004)
const off = () => failed('location service disabled', 1505003)
const late = () => failed('timeout', 1505600)

/** Codes of the browser and of the phone. */
const failures = new Map<unknown, () => Error>([
  [1, refused],
  [3, late],
  ['OS-PLUG-GLOC-0003', refused],
  ['OS-PLUG-GLOC-0007', off],
  ['OS-PLUG-GLOC-0008', refused],
  ['OS-PLUG-GLOC-0009', off],
  ['OS-PLUG-GLOC-0010', late],
  ['OS-PLUG-GLOC-0017', off],
])

/**
 * A browser starts this `timeout` only once the permission is given, so it cannot bound the whole
 * wait; the timer in `devicePosition` does.
 */
const wanted = { enableHighAccuracy: true, timeout: 10_000 }

/** A browser answers by itself: the plugin would load files for it, and on a bad line lose them. */
async function locateBrowser(): Promise<Position & { accuracy: number }> {
  // A failure rejects with the browser's own error, whose numeric code `devicePosition` looks up
  // in `failures`.
  const { coords } = await new Promise<GeolocationPosition>((resolve, reject) =>
    navigator.geolocation.getCurrentPosition(resolve, reject, wanted),
  )
  return { ...toGcj02(coords), accuracy: coords.accuracy }
}

async function locatePhone(): Promise<Position & { accuracy: number }> {
  const { Geolocation } = await import('@capacitor/geolocation')
  const { coords } = await Geolocation.getCurrentPosition(wanted)
  // A check that fails leaves `permission` undefined, and the position is then accepted as it is.
  const permission = await Geolocation.checkPermissions().catch(() => undefined)
  if (permission?.coarseLocation === 'granted' && permission.location !== 'granted') {
    throw failed('high-accuracy', 1505800) // a street away is another delivery area
  }
  return { ...toGcj02({ longitude: coords.longitude, latitude: coords.latitude }), accuracy: coords.accuracy }
}

/** Gives up after 10 s, an open question for the permission included. */
export const devicePosition = seam('location.devicePosition', async (): Promise<Position & { accuracy: number }> => {
  // The promise's executor runs at once, so the real stop function is in place before the race
  // begins and `finally` can rely on it.
  let stopTimer = () => {}
  const timer = new Promise<never>((_, reject) => {
    stopTimer = after(10_000, () => reject(late()))
  })
  try {
    // Whichever settles first decides. The loser is not stopped, but what it brings later is
    // ignored.
    return await whileDialog(() => Promise.race([onPhone ? locatePhone() : locateBrowser(), timer]))
  } catch (failure) {
    await refreshPermissions()
    // Errors made here, such as `late()` or 'high-accuracy', already have their `errMsg` and pass
    // unchanged. Others are translated by code: 1 becomes 1505004, while 2 is not in the table and
    // becomes 'no location'.
    if (failure instanceof Error && 'errMsg' in failure) throw failure
    throw failures.get(codeOf(failure))?.() ?? failed('no location')
  } finally {
    stopTimer()
  }
})

/** Counts as a page: the one below hides, and shows again before the promise settles. */
export const chooseLocation = seam(
  'location.chooseLocation',
  async ({ longitude, latitude }: Partial<Position>): Promise<ChosenPlace> => {
    const query = new URLSearchParams()
    // Half a position is left out. The comparison is with undefined because 0 is a valid
    // coordinate.
    if (longitude !== undefined && latitude !== undefined) {
      query.set('longitude', String(longitude))
      query.set('latitude', String(latitude))
    }
    // The setting's key becomes the query's name. Addresses are made absolute against this
    // document, as the picker page lies in another folder: '/map.js' goes out with the origin
    // before it.
    for (const [name, address] of Object.entries(hostSettings().mapPicker)) {
      if (address) query.set(name, new URL(address, document.baseURI).href)
    }
    let uncover = () => {}
    const load = async () => {
      const file = await fetchForTap(() => import('./dialogs/PlaceChooser.vue'))
      // The page is covered only when the chooser's file has come; otherwise `uncover` stays a
      // function that does nothing.
      if (file) uncover = coverPage()
      return file?.default
    }
    const place = await showChoice<ChosenPlace>(load, { src: `/hybrid/html/amap-picker/index.html?${query}` })
    // This comes before the check for a place, so that a cancelled choice shows the page again
    // too.
    uncover()
    if (!place) throw hostError('chooseLocation:fail cancel')
    return place
  },
)

/** Centre of the `MapView` with this id. */
export const mapCentre = seam('location.mapCentre', async (id: string): Promise<Position> => {
  // The registry holds functions, so the centre is read at the time of the call.
  const centre = mapCentres.find(id)?.()
  if (!centre) throw hostError('getCenterLocation:fail no map')
  return centre
})
