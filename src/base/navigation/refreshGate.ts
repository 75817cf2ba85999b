import { ref, shallowReactive } from 'vue'
import { toPagePath } from '@/base/pagePath'
import { now, timeSince } from '@/host/clock'

/** How long the server data of a page counts as fresh, in ms. */
export const HOME_REFRESH_INTERVAL = 180_000
export const CATEGORY_REFRESH_INTERVAL = 600_000
export const CART_REFRESH_INTERVAL = 30_000
export const ORDER_LIST_REFRESH_INTERVAL = 60_000
export const USER_REFRESH_INTERVAL = 300_000

interface PageRefreshMark {
  lastRefreshTime: number
  /** counts what has changed on the server that the page shows */
  changes: number
  /** how many of them the newest load may know, and how many the page shows */
  asked?: number
  shown?: number
}

const pageRefreshMarks = new Map<string, PageRefreshMark>()

function markOf(path: string): PageRefreshMark {
  const mark = pageRefreshMarks.get(path) ?? shallowReactive<PageRefreshMark>({ lastRefreshTime: 0, changes: 0 })
  pageRefreshMarks.set(path, mark)
  return mark
}

/** A page asks on every show whether to load again, and says so when a load has succeeded. */
export function createPageRefreshGate(pagePath: string, interval: number) {
  const path = toPagePath(pagePath)
  const end = (changes: number) => Object.assign(markOf(path), { lastRefreshTime: now(), shown: changes })
  return {
    shouldRefreshPage(): boolean {
      const { lastRefreshTime, changes, shown } = markOf(path)
      return shown !== changes || timeSince(lastRefreshTime) >= interval
    },
    /** To watch: an answer may come when the buyer is on the page again, and no show follows. */
    countChanges: () => markOf(path).changes,
    markPageRefreshed: () => void end(markOf(path).changes),
    /** For slow answers: take it before asking. What changes later is not in the answer, and the page loads again. */
    startRefresh() {
      const mark = markOf(path)
      const { changes, asked } = mark
      mark.asked = changes
      return {
        /** A load that is still on its way comes too late. */
        isChanged: asked !== changes,
        markRefreshed: () => void end(changes),
      }
    },
  }
}

/** Something that page shows has changed: it loads again on its next show, or at once when it watches. */
export function invalidatePageRefresh(pagePath: string): void {
  markOf(toPagePath(pagePath)).changes++
}

/** How often that was said of every page: for data that has an age of its own. */
export const everyPageChanges = ref(0)

export function invalidateEveryPage(): void {
  everyPageChanges.value++
  for (const path of pageRefreshMarks.keys()) invalidatePageRefresh(path)
}
