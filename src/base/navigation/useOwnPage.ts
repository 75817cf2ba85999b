import { after } from '@/host/clock'
import { onPageHide, onPageShow, onPageUnload, pages } from '@/host/pages'

/**
 * Answers and timers may come when the buyer is elsewhere. A page asks here before it takes a step that changes what is
 * on the screen: what lies there now may be another page, or another app.
 */
export function useOwnPage() {
  const place = pages().length
  let isOpen = true
  let isShown = true
  onPageShow(() => (isShown = true))
  onPageHide(() => (isShown = false))
  onPageUnload(() => (isOpen = false))

  /** No page has taken its place or lies over it; the app may be in the background. */
  const isOnTop = () => isOpen && pages().length === place

  return {
    isOnTop,
    /** The buyer looks at it. */
    isInSight: () => isOpen && isShown,
    /** Skips the step when the page is not on top by then. */
    later: (ms: number, step: () => void) => after(ms, () => isOnTop() && step()),
  }
}
export type OwnPage = ReturnType<typeof useOwnPage>
