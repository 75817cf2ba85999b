import type { HostSettings } from './start'

let settings: HostSettings = { mapPicker: { amapScriptUrl: '', placeSearchUrl: '', reverseGeocodeUrl: '' } }

export const hostSettings = (): HostSettings => settings

/** Once, while the host prepares. */
export function setHostSettings(given: HostSettings): void {
  settings = given
}

/** Where a page of the web lives for frames and new tabs: in development some are served by this machine. */
export function servedAddress(url: string): string {
  for (const [address, local] of Object.entries(settings.pageAddresses ?? {})) {
    if (url.startsWith(address)) return local + url.slice(address.length)
  }
  return url
}
