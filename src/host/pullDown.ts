import './pullDown.css'
import { touchCount, touchPoint } from './geometry'

const REFRESH_AT = 56
const LONGEST = 80
/** How much of the finger's way the indicator follows. */
const RESISTANCE = 0.45

const picture = `<svg viewBox="0 0 24 24"><circle cx="12" cy="12" r="8" pathLength="100" /></svg>`

/** True when something between the finger and the area has been scrolled: the pull scrolls that back first. */
function isScrolled(target: EventTarget | null, area: Element): boolean {
  for (let node = target instanceof Element ? target : null; node; node = node.parentElement) {
    if (node.scrollTop > 0) return true
    if (node === area) return false
  }
  return false
}

export interface PullDown {
  /** Shows the indicator at work, also without a pull. */
  refresh(): void
  /** Ends it. */
  rest(): void
  /** Follows the area no longer. */
  stop(): void
}

/**
 * Lets `indicator` follow a pull at the top of `area`; one that is long enough calls `pulled` and shows work until
 * `rest`. The content stays where it is: a cheap phone moves a small disc smoothly, not a whole list.
 */
export function followPull(area: Element, indicator: HTMLElement, pulled: () => void): PullDown {
  indicator.classList.add('pull-down')
  indicator.innerHTML = picture

  let start: { x: number; y: number } | undefined
  let length = 0

  const draw = (now: number, state: 'pulled' | 'refreshing' | 'resting') => {
    length = now
    indicator.dataset.state = state
    indicator.style.setProperty('--pulled', String(now))
  }
  const rest = () => draw(0, 'resting')
  const refresh = () => draw(REFRESH_AT, 'refreshing')
  rest()

  const begin = (event: Event) => {
    const free = touchCount(event) === 1 && indicator.dataset.state !== 'refreshing' && !isScrolled(event.target, area)
    start = free ? touchPoint(event) : undefined
  }
  const move = (event: Event) => {
    const point = start && touchPoint(event)
    if (!start || !point) return
    const [x, y] = [point.x - start.x, point.y - start.y]
    if (length === 0 && (y <= Math.abs(x) || area.scrollTop > 0)) {
      if (Math.hypot(x, y) > 8) start = undefined // another gesture
      return
    }
    draw(Math.max(0, Math.min(LONGEST, y * RESISTANCE)), 'pulled')
  }
  const end = () => {
    if (!start) return
    start = undefined
    if (length < REFRESH_AT) return rest()
    refresh()
    pulled()
  }
  const listeners = { touchstart: begin, touchmove: move, touchend: end, touchcancel: end }
  for (const [type, listener] of Object.entries(listeners)) area.addEventListener(type, listener, { passive: true })
  const stop = () => {
    for (const [type, listener] of Object.entries(listeners)) area.removeEventListener(type, listener)
  }
  return { refresh, rest, stop }
}
