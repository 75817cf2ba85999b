import { seam } from './seam'

export const now = seam('clock.now', (): number => Date.now())

/**
 * ms since a moment that was noted by `now`. One that lies ahead was noted before the clock was set back: that is long
 * ago, or whatever waits for it would wait until the clock has caught up.
 */
export function timeSince(moment: number): number {
  const passed = now() - moment
  return passed < 0 ? Infinity : passed
}

/** ms since some moment: no correction of the phone's clock makes it jump. It may stand still while the phone sleeps. */
export const steadyNow = seam('clock.steadyNow', (): number => performance.now())

/** Not for secrets: those come from `randomBytes` of the codecs. */
export const random = seam('clock.random', (): number => Math.random())

/** Runs once after `ms`; the result cancels it. */
export function after(ms: number, fn: () => void): () => void {
  const timer = setTimeout(fn, ms)
  return () => clearTimeout(timer)
}

export function every(ms: number, fn: () => void): () => void {
  const timer = setInterval(fn, ms)
  return () => clearInterval(timer)
}

/** The next turn of the event loop, first in, first out; never a microtask of the running turn. */
export function nextTurn(fn: () => void): void {
  setTimeout(fn, 0)
}

/**
 * When what was drawn just now is on the screen: a cheap phone may need a while for it. Nobody sees a window in the
 * background, and it draws nothing.
 */
export const nextPicture = (): Promise<void> =>
  new Promise((resolve) => {
    requestAnimationFrame(() => requestAnimationFrame(() => setTimeout(resolve)))
    setTimeout(resolve, document.hidden ? 0 : 1000)
  })

/** In the first moment in which the processor has nothing to do; `latest` in ms. */
export function inPause(latest: number, fn: () => void): void {
  if ('requestIdleCallback' in globalThis) requestIdleCallback(fn, { timeout: latest })
  else setTimeout(fn, latest / 10) // such an engine doesn't tell
}

const dateForm = /^(\d{4})[-/](\d{1,2})[-/](\d{1,2})(?:[ T](\d{1,2}):(\d{1,2})(?::(\d{1,2})(?:\.\d+)?)?)?$/

/** "YYYY-MM-DD[ HH:mm[:ss]]" in local time; engines read such texts as local or universal time as they like. */
export function parseDate(text: string): Date | undefined {
  const parts = dateForm.exec(text.trim())
  if (!parts) return undefined
  const [year = 0, month = 0, day = 0, hour = 0, minute = 0, second = 0] = parts
    .slice(1)
    .map((part) => Number(part ?? 0))
  const date = new Date(year, month - 1, day, hour, minute, second)
  return date.getMonth() === month - 1 && date.getDate() === day ? date : undefined
}
