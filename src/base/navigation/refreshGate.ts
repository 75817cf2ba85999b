import { toPagePath } from '@/base/pagePath'
import { now } from '@/host/clock'

/** How long the server data of a page counts as fresh, in ms. */
export const HOME_REFRESH_INTERVAL = 180_000
export const CATEGORY_REFRESH_INTERVAL = 600_000
export const CART_REFRESH_INTERVAL = 30_000
export const ORDER_LIST_REFRESH_INTERVAL = 60_000
export const USER_REFRESH_INTERVAL = 300_000

interface PageRefreshMark {
  lastRefreshTime: number
  invalidated: boolean
  initialized: boolean
}

const pageRefreshMarks = new Map<string, PageRefreshMark>()

/** A page asks on every show whether to load again, and says so when a load has succeeded. */
export function createPageRefreshGate(pagePath: string, interval: number) {
  const path = toPagePath(pagePath)
  return {
    shouldRefreshPage(): boolean {
      const mark = pageRefreshMarks.get(path)
      return !mark?.initialized || mark.invalidated || now() - mark.lastRefreshTime >= interval
    },
    markPageRefreshed(): void {
      pageRefreshMarks.set(path, { lastRefreshTime: now(), invalidated: false, initialized: true })
    },
  }
}

/** Something that page shows has changed: it loads again on its next show. */
export function invalidatePageRefresh(pagePath: string): void {
  const path = toPagePath(pagePath)
  const mark = pageRefreshMarks.get(path) ?? { lastRefreshTime: 0, initialized: false }
  pageRefreshMarks.set(path, { ...mark, invalidated: true })
}

export function invalidateEveryPage(): void {
  for (const path of pageRefreshMarks.keys()) invalidatePageRefresh(path)
}
