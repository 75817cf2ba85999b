import { nextPicture } from '@/host/clock'

const waiting = new Set<HTMLElement>()

function settle(): void {
  // all are measured before any changes, or each would have the page laid out anew
  const measured = [...waiting].map((element) => ({ element, height: element.offsetHeight }))
  waiting.clear()
  for (const { element, height } of measured) {
    if (!height) continue
    element.style.setProperty('contain-intrinsic-size', `${height}px`)
    element.style.setProperty('contain-intrinsic-size', `auto ${height}px`) // older browsers keep the plain one
    element.style.setProperty('content-visibility', 'auto')
  }
}

/**
 * From its next picture on the browser leaves the element out while it is off the screen. With its real height there is no
 * jump then, also in browsers that don't hold the place by themselves.
 */
export function leaveOutUnseen(element: HTMLElement): void {
  if (!waiting.size) void nextPicture().then(settle)
  waiting.add(element)
}
