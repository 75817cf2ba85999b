import { nextTurn, now, timeSince } from '@/host/clock'
import { addInterceptor, decodeText, type NavigationKind } from '@/host/pages'
import { analytics } from './analytics'
import { toEventText, trackCommerceEvent } from './commerce'
import { readCurrentPage } from './currentPage'

/** The page that the buyer sees, from its view to its leave. */
interface PageViewRecord {
  path: string
  key: string
  shownAt: number
  /** the page the buyer came from, "app_launch" or "app_show" */
  source: string
}

const LIFECYCLE_WINDOW = 300

let current: PageViewRecord | undefined
let lastLifecycleStep = 0
let shownBefore = false
const productClickSources = new Map<string, string>()

function sendPageView(page: PageViewRecord): void {
  analytics.pageView(page.path, { page_source: page.source })
}

function sendPageLeave(page: PageViewRecord): void {
  analytics.pageLeave(page.path, { duration_ms: Math.max(0, now() - page.shownAt) }) // the clock may be set back
}

/** `force` counts the same page as seen again, after a return to the app. */
export function trackCurrentPageView(source = 'route', force = false): void {
  const page = readCurrentPage()
  if (!page) return
  if (page.key === current?.key) {
    if (!force) return
    current = { ...current, shownAt: now(), source }
  } else {
    if (current) sendPageLeave(current)
    const cameFrom = source === 'route' ? (current?.path ?? 'app_launch') : source
    current = { path: page.path, key: page.key, shownAt: now(), source: cameFrom }
  }
  sendPageView(current)
}

const productLink = /^\/?pages\/product\/detail\?(?:[^#]*?&)??id=([^&#]+)/

/** Remembers which page led to a product, for the product's own events. */
export function interceptProductNavigation({ url = '', from }: { url?: string; from?: string }): void {
  const productId = toEventText(decodeText(productLink.exec(url)?.[1] ?? ''))
  if (!productId) return
  const source = from ?? current?.path ?? readCurrentPage()?.path ?? 'app_launch'
  productClickSources.set(productId, source)
  trackCommerceEvent('product_click', { product_id: productId, source_page: source })
}

export function productPageSource(productId: string): string {
  return productClickSources.get(toEventText(productId)) ?? current?.source ?? 'app_launch'
}

/** The new page is on the stack by the next turn. */
const scheduleRouteTracking = (): void => nextTurn(trackCurrentPageView)

/** Installed after the login guard, so that a refused navigation counts as none. */
export function installNavigationTracking(kind: NavigationKind): void {
  addInterceptor(kind, {
    before: interceptProductNavigation,
    success: scheduleRouteTracking,
  })
}

/** A phone may report one return to the app twice. */
function isRepeatedStep(): boolean {
  if (timeSince(lastLifecycleStep) < LIFECYCLE_WINDOW) return true
  lastLifecycleStep = now()
  return false
}

export function trackAppShowStep(): void {
  if (isRepeatedStep()) return
  const source = shownBefore ? 'app_show' : 'app_launch'
  shownBefore = true
  analytics.trackAppShow()
  nextTurn(() => trackCurrentPageView(source, true))
}

export function trackAppHideStep(): void {
  if (isRepeatedStep()) return
  if (current) sendPageLeave(current)
  current = undefined
  analytics.trackAppHide()
}
