/** The part of the map service's web map that the embedded map pages use. */
export interface WebMap {
  getCenter(): { lng: number; lat: number }
  setCenter(centre: [longitude: number, latitude: number]): void
  setZoom?(zoom: number): void
  on(event: 'movestart' | 'moveend', fn: () => void): void
  add?(overlay: unknown): void
}
export interface WebMapService {
  Map: new (
    element: string | HTMLElement,
    options: { center: [number, number]; zoom: number; viewMode: '2D'; resizeEnable: boolean },
  ) => WebMap
  CircleMarker?: new (options: Record<string, unknown>) => unknown
}

declare global {
  interface Window {
    AMap?: WebMapService
  }
}

/** Over the air only encrypted; this machine serves development. */
function isTrusted(address: string): boolean {
  try {
    const { protocol, hostname } = new URL(address)
    return protocol === 'https:' || ['localhost', '127.0.0.1', '[::1]'].includes(hostname)
  } catch {
    return false
  }
}

/**
 * Adds the map script whose address this page was given. Only a page without an origin of its own runs it: beside the
 * app's stored login, a crafted link could bring any script.
 */
export function loadMapScript(address: string): Promise<void> {
  return new Promise((resolve, reject) => {
    if (self.origin !== 'null') return reject(new Error('The map needs a sandboxed frame'))
    if (!isTrusted(address)) return reject(new Error('No address for a map script'))
    const script = document.createElement('script')
    script.async = true
    script.src = address
    script.onload = () => resolve()
    script.onerror = () => reject(new Error('The map script does not load'))
    document.head.append(script)
  })
}
