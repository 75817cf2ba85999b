import { after, inPause, steadyNow } from './clock'
import { firstPicture } from './firstPicture'

let busyUntil = 0
/** The buyer waits for something that needs the processor whole: for so many ms nothing counts as idle. */
export function keepBusy(ms: number): void {
  busyUntil = Math.max(busyUntil, steadyNow() + ms)
}

/**
 * Runs once the processor has nothing more urgent to do, at the latest a second after the first picture: what nobody
 * waits for must not hold up what is on its way to the screen.
 */
export function whenIdle(fn: () => void): void {
  void firstPicture().then(() => {
    const wait = busyUntil - steadyNow()
    if (wait > 0) after(wait, () => whenIdle(fn))
    else inPause(1000, fn)
  })
}
