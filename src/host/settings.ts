/** Settings of the machine that serves the app, read from #host-settings in the document. A release has none. */
export interface HostSettings {
  mapPicker: { amapScriptUrl: string; placeSearchUrl: string; reverseGeocodeUrl: string }
  osName?: 'android' | 'ios'
  outsideApps?: string
  pageAddresses?: Record<string, string>
}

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
