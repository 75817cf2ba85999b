import type { App, Component } from 'vue'

export interface LaunchOptions {
  path: string
  query: Record<string, string>
  scene?: string | number
}
export interface RouteRecord {
  /** without leading "/" */
  path: string
  title: string
  component: () => Promise<Component>
  /** the host draws a navigation bar with the title */
  systemBar?: boolean
  pullDown?: boolean
  /** px before the page's bottom at which its end counts as reached, 50 when absent */
  reachBottom?: number
  backGesture?: boolean
  pageScroll?: boolean
  keyboardResize?: boolean
  background?: string
  /** the query holds a secret and appears in no address */
  privateQuery?: boolean
}
export interface AppConfig {
  name: string
  description: string
  entryPage: string
  background: string
  timeouts: Record<'request' | 'socket' | 'upload' | 'download', number>
}
/** Settings of the machine that serves the app, read from #host-settings in the document. A release has none. */
export interface HostSettings {
  mapPicker: { amapScriptUrl: string; placeSearchUrl: string; reverseGeocodeUrl: string }
  osName?: 'android' | 'ios'
  outsideApps?: string
  pageAddresses?: Record<string, string>
}

export declare function prepareHost(settings: HostSettings): Promise<void>
export declare function createHostApp(root: Component, o: { routes: RouteRecord[]; config: AppConfig }): App
export declare function onAppLaunch(fn: (o: LaunchOptions) => void): void
export declare function onAppShow(fn: (o?: LaunchOptions) => void): void
export declare function onAppHide(fn: () => void): void
