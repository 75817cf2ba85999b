/** What the host puts into its embedded pages as `window.hostBridge`. */
export interface HostBridge {
  navigateTo(o: { url: string }): void
  navigateBack(o: { delta: number }): void
  postMessage(o: { data: unknown }): void
  /** Whether the system's way back is the page's own now; the page then hears `hostbridgeback`. */
  keepBack?(isKept: boolean): void
  /**
   * A page that is empty until a late script has run says so while its document loads, and calls the answer when it has:
   * until then it counts as loading.
   */
  awaitPart?(): () => void
  /** Phones only: requests outside the browser's cross-origin rules, answered with the text as it came. */
  HttpRequest?: new () => HostHttpRequest
}

export interface HostHttpRequest {
  timeout: number
  readonly readyState: number
  readonly status: number
  readonly responseText: string
  onreadystatechange: (() => void) | null
  onerror: (() => void) | null
  ontimeout: (() => void) | null
  open(method: string, url: string): void
  setRequestHeader(name: string, value: string): void
  send(body?: string): void
}

export interface PhoneRequest {
  method: string
  url: string
  headers: Record<string, string>
  body?: string
  /** ms, 0 for none */
  timeout: number
}

declare global {
  interface Window {
    hostBridge?: HostBridge
    hostBridgeReady?: boolean
    /** the page that shows this one is covered, or the app is in the background */
    hostBridgeCovered?: boolean
    Capacitor?: { isNativePlatform?(): boolean }
    /** the browser's own, kept by Capacitor where it puts others in their place */
    CapacitorWebFetch?: typeof fetch
    CapacitorWebXMLHttpRequest?: { fullObject: typeof XMLHttpRequest }
  }
  interface DocumentEventMap {
    hostbridgeready: Event
    hostbridgecovered: Event
    hostbridgeback: Event
  }
}

/** From an embedded page to the host. */
export type FrameMessage =
  | { bridge: 'ready' }
  /** its own scripts have run */
  | { bridge: 'alive' }
  /** they have, but for a part that takes its time */
  | { bridge: 'awaitsPart' }
  /** it has heard of the system's way back */
  | { bridge: 'heardBack' }
  | { bridge: 'title'; title: string }
  | { bridge: 'navigateTo'; url: string }
  | { bridge: 'navigateBack'; delta: number }
  | { bridge: 'postMessage'; data: unknown }
  | { bridge: 'keepBack'; isKept: boolean }
  | { bridge: 'request'; id: number; request: PhoneRequest }

/** From the host to an embedded page. */
export type HostMessage = { bridge: 'covered'; covered: boolean } | { bridge: 'back' } | RequestAnswer

export type RequestAnswer = { bridge: 'answer'; id: number } & (
  { status: number; text: string } | { failure: 'error' | 'timeout' }
)
