import { touchCount, touchPoint } from '../system'
import { tell, type Page } from './page'
import './pullDown.css'

const REFRESH_AT = 56
const LONGEST = 80
/** How much of the finger's way the indicator follows. */
const RESISTANCE = 0.45

const picture = `<svg viewBox="0 0 24 24"><circle cx="12" cy="12" r="8" pathLength="100" /></svg>`

/** True when something between the finger and the page has been scrolled: the pull scrolls that back first. */
function isScrolled(target: EventTarget | null, area: Element): boolean {
  for (let node = target instanceof Element ? target : null; node; node = node.parentElement) {
    if (node.scrollTop > 0) return true
    if (node === area) return false
  }
  return false
}

/** Draws the indicator of a page that refreshes by a pull at its top. */
export function followPull(page: Page, area: Element): void {
  const indicator = document.createElement('div')
  indicator.className = 'pull-down'
  indicator.innerHTML = picture
  area.after(indicator)

  let start: { x: number; y: number } | undefined
  let pulled = 0

  const draw = (length: number, state: 'pulled' | 'refreshing' | 'resting') => {
    pulled = length
    indicator.dataset.state = state
    indicator.style.setProperty('--pulled', String(length))
  }
  const rest = () => draw(0, 'resting')
  rest()
  page.stopPullDown = rest

  const begin = (event: Event) => {
    const free = touchCount(event) === 1 && indicator.dataset.state !== 'refreshing' && !isScrolled(event.target, area)
    start = free ? touchPoint(event) : undefined
  }
  const move = (event: Event) => {
    const point = start && touchPoint(event)
    if (!start || !point) return
    const [x, y] = [point.x - start.x, point.y - start.y]
    if (pulled === 0 && (y <= Math.abs(x) || area.scrollTop > 0)) {
      if (Math.hypot(x, y) > 8) start = undefined // another gesture
      return
    }
    draw(Math.max(0, Math.min(LONGEST, y * RESISTANCE)), 'pulled')
  }
  const end = () => {
    if (!start) return
    start = undefined
    if (pulled < REFRESH_AT || page.handlers.pullDown.size === 0) return rest()
    draw(REFRESH_AT, 'refreshing')
    tell(page, 'pullDown', undefined)
  }
  area.addEventListener('touchstart', begin, { passive: true })
  area.addEventListener('touchmove', move, { passive: true })
  area.addEventListener('touchend', end)
  area.addEventListener('touchcancel', end)
}
