import { decodeText } from './decodeText'
import type { EventChannel } from './stack/channel'
import * as interceptors from './stack/interceptors'
import * as navigation from './stack/navigation'
import { listen, ownPage } from './stack/page'
import { stack } from './stack/stack'
import { seam } from './seam'

export type { EventChannel } from './stack/channel'
export type { Interceptor, NavigationKind } from './stack/interceptors'
export type { NavResult, PushOptions } from './stack/navigation'
export { decodeText }

export interface StackEntry {
  route: string
  fullPath: string
  query: Record<string, string>
  title: string
  channel?: EventChannel
  /** its opener waits for something that is chosen or made here */
  forAnswer?: boolean
}

export const push = seam('pages.push', navigation.push)
export const replace = seam('pages.replace', navigation.replace)
export const relaunch = seam('pages.relaunch', navigation.relaunch)
export const back = seam('pages.back', navigation.back)
export const restart = seam('pages.restart', navigation.restart)
export const expectPage = seam('pages.expectPage', navigation.expectPage)
/** The platform has no tab bar, so this always rejects. */
export const switchTab = seam('pages.switchTab', navigation.switchTab)

/** Where the way back leads: to a page below, or to the opener that a reload has taken away; "" for none. */
export const routeBelow = seam('pages.routeBelow', navigation.routeBelow)

/** In the setup of a page that a push opened; undefined after any other way in. */
export const openerChannel = seam('pages.openerChannel', (): EventChannel | undefined => ownPage()?.channel)

/**
 * In the setup of a page. Call the result once it has something that a page opened anew would lack, the buyer's place in
 * a long list say: then a page that `setsAside` this one keeps it for the way back.
 */
export const placeHolder = seam('pages.placeHolder', () => {
  const page = ownPage()
  return () => void (page && (page.holdsPlace = true))
})
/** In the setup of a page: tells later whether another one has set it aside. */
export const asideTeller = seam('pages.asideTeller', () => {
  const page = ownPage()
  return () => page?.isAside === true
})
export const isSetAside = seam('pages.isSetAside', navigation.isSetAside)

/** Bottom to top. */
export const pages = seam('pages.pages', (): StackEntry[] =>
  stack.map(({ route, fullPath, query, title, channel, forAnswer }) => ({
    route,
    fullPath,
    query,
    title: title.value,
    channel,
    forAnswer,
  })),
)
/** Asked at once in every navigation, in order of installation. */
export const addInterceptor = seam('pages.addInterceptor', interceptors.addInterceptor)
export const setQuery = seam('pages.setQuery', navigation.setQuery)
export const setTitle = seam('pages.setTitle', navigation.setTitle)
export const setTabBarVisible = seam('pages.setTabBarVisible', (_visible: boolean): void => {})

// The life of a page: in the setup of the page, of a hook or of any component in it. Setup, load, first show,
// mounted, ready; a component that is created later gets only what comes later.
export const onPageLoad = seam('pages.onPageLoad', (fn: (query: Record<string, string>) => void) => listen('load', fn))
export const onPageShow = seam('pages.onPageShow', (fn: () => void) => listen('show', fn))
export const onPageReady = seam('pages.onPageReady', (fn: () => void) => listen('ready', fn))
export const onPageHide = seam('pages.onPageHide', (fn: () => void) => listen('hide', fn))
export const onPageUnload = seam('pages.onPageUnload', (fn: () => void) => listen('unload', fn))
export const onPageResize = seam('pages.onPageResize', (fn: () => void) => listen('resize', fn))
export const onPageScroll = seam('pages.onPageScroll', (fn: (e: { scrollTop: number }) => void) => listen('scroll', fn))
/** The page's bottom is reached, at the route's distance. */
export const onPageEnd = seam('pages.onPageEnd', (fn: () => void) => listen('end', fn))
export const onPullDown = seam('pages.onPullDown', (fn: () => void) => listen('pullDown', fn))
/** Ends the indicator; call it after failures too. */
export const stopPullDown = seam('pages.stopPullDown', (): void => stack.forEach((page) => page.stopPullDown?.()))
/** The system's back key, button or swipe, never `back()`. True: the page has used the press itself. */
export const onSystemBack = seam('pages.onSystemBack', (fn: () => boolean | void) => listen('systemBack', fn))
/** Accepted; this runtime never asks. */
export const onShareRequest = seam(
  'pages.onShareRequest',
  (_kind: 'chat' | 'timeline', _answer: () => object): void => {},
)
