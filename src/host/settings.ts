import type { HostSettings } from './start'

let settings: HostSettings = { mapPicker: { amapScriptUrl: '', placeSearchUrl: '', reverseGeocodeUrl: '' } }

export const hostSettings = (): HostSettings => settings

/** Once, while the host prepares. */
export function setHostSettings(given: HostSettings): void {
  settings = given
}
