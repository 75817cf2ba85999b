import { seam } from './seam'

/** What lies over the page that the buyer sees: the host's dialogs, and sheets of the page itself. */
let covers = 0
const waiting: (() => void)[] = []

/** Until the result is called. */
export function coverScreen(): () => void {
  let isOver = false
  covers++
  return () => {
    if (isOver) return
    isOver = true
    covers--
    if (!covers) waiting.splice(0).forEach((goOn) => goOn())
  }
}

export const isScreenCovered = (): boolean => covers > 0

let lastTurn: Promise<void> = Promise.resolve()

/**
 * For what comes up without being asked for: an advertisement, the question for the phone's position, an update. One
 * after the other, and none over what the buyer has open. The result makes room for the next.
 */
export async function takeScreenTurn(): Promise<() => void> {
  const before = lastTurn
  let end = () => {}
  lastTurn = new Promise((resolve) => (end = resolve))
  await before
  while (isScreenCovered()) await new Promise<void>((resolve) => waiting.push(resolve))
  return end
}

/** The buyer's next touch, wherever it is; the result stops listening. */
export const onNextTouch = seam('screen.onNextTouch', (fn: () => void): (() => void) => {
  document.addEventListener('pointerdown', fn, { capture: true, once: true, passive: true })
  return () => document.removeEventListener('pointerdown', fn, { capture: true })
})
