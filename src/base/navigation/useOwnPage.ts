import { after } from '@/host/clock'
import { asideTeller, onPageHide, onPageShow, onPageUnload, pages } from '@/host/pages'
import { goBack } from './router'

/**
 * Answers and timers may come when the buyer is elsewhere. A page asks here before it takes a step that changes what is
 * on the screen: what lies there now may be another page, or another app.
 */
export function useOwnPage() {
  const place = pages().length
  const isAside = asideTeller()
  let isOpen = true
  let isShown = true
  /** waits for the buyer's return */
  let nextStep: (() => void) | undefined
  let isDone = false

  onPageShow(() => {
    isShown = true
    const step = nextStep
    nextStep = undefined
    step?.()
    if (isDone) close()
  })
  onPageHide(() => (isShown = false))
  onPageUnload(() => (isOpen = false))

  /** No page has taken its place or lies over it; the app may be in the background. */
  const isOnTop = () => isOpen && !isAside() && pages().length === place
  function close(): void {
    if (isOnTop()) void goBack(1, isOnTop) // asked again then: a page may be opening
  }

  return {
    isOnTop,
    /** The buyer looks at it. */
    isInSight: () => isOpen && isShown,
    /** Skips the step when the page is not on top by then. */
    later: (ms: number, step: () => void) => after(ms, () => isOnTop() && step()),
    /**
     * For the way on after a success: when another page lies over this one by then, the step waits for the buyer's
     * return. The result cancels it; a closed page takes none.
     */
    leaveAfter(ms: number, step: () => void): () => void {
      const cancelTimer = after(ms, () => {
        if (isOnTop()) step()
        else if (isOpen) nextStep = step
      })
      return () => {
        cancelTimer()
        if (nextStep === step) nextStep = undefined
      }
    },
    /** The page closes; as long as another one lies over it, when the buyer is back from that. */
    closeAfter(ms: number): void {
      after(ms, () => {
        isDone = true
        close()
      })
    },
  }
}
export type OwnPage = ReturnType<typeof useOwnPage>
