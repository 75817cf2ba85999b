import { createApp, h, render, type App, type Component } from 'vue'
import type { AppConfig } from '@/config/app'
import { launchApp } from './appLife'
import { after } from './clock'
import { awaitFirstPicture } from './firstPicture'
import { log } from './log'
import { setHostSettings, type HostSettings } from './settings'
import { readAddress, type PageAddress } from './stack/address'
import { addressInBar } from './stack/history'
import { openFirstPage, setRoutes } from './stack/navigation'
import type { RouteRecord } from './stack/page'
import { fetchNextPages } from './stack/pageFiles'
import { endLaunchScreen, StartFailure } from './stack/startFailure'
import { setPlace } from './stack/view'
import { prepareStorage } from './storage'
import { prepareSystem } from './system'
import { listenToSystem } from './systemEvents'
import { preloadDialogs } from './ui'

export { onAppHide, onAppLaunch, onAppShow, type LaunchOptions } from './appLife'
export type { HostSettings } from './settings'
export type { RouteRecord } from './stack/page'

/** The page that the browser's address names; its route has no leading "/" and is empty on a phone. */
export const askedPage = (): PageAddress => readAddress(addressInBar())

/** Synchronous reads of the host answer from the end of this on. */
export async function prepareHost(settings: HostSettings): Promise<void> {
  setHostSettings(settings)
  awaitFirstPicture()
  await Promise.all([prepareStorage(), prepareSystem()])
  after(3000, preloadDialogs) // the first page has the network for itself
}

/** The Vue app; its `mount` launches it. */
export function createHostApp(root: Component, { routes, config }: { routes: RouteRecord[]; config: AppConfig }): App {
  const app = createApp(root)
  // In development too: a page that fails stays blank, and the way back works.
  app.config.errorHandler = (failure) => log('error', '[host] component failed:', failure)
  const mount = app.mount
  app.mount = (container) => {
    const frame = typeof container === 'string' ? document.querySelector(container) : container
    if (!(frame instanceof Element)) throw new Error(`No element to mount the app in: ${String(container)}`)
    setRoutes(routes, config.entryPage)
    setPlace({ container: frame, context: app._context, background: config.background })
    const { route, query } = openFirstPage()
    const instance = mount(frame)
    listenToSystem(frame)
    launchApp({ path: route, query })
    void fetchNextPages(routes)
    return instance
  }
  return app
}

/** Instead of a white screen when the app itself can't be loaded. */
export function showStartFailure(failure: unknown): void {
  log('error', '[host] the app did not start:', failure)
  endLaunchScreen()
  render(h(StartFailure), document.body)
}
