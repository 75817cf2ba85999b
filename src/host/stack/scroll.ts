/*
 * Passes an area's scrolling on to its page as scroll events, and adds an end event when the
 * arrivals check says so.
 */
import { arrivals } from '../arrivals'
import { tell, type Page } from './page'

const END_DISTANCE = 50

/** Tells the page of its own scrolling, and of its bottom. */
export function followScroll(page: Page, area: Element): void {
  const arrivesAtEnd = arrivals()
  const answer = () => {
    const { scrollTop, scrollHeight, clientHeight } = area
    tell(page, 'scroll', { scrollTop })
    // Content 2000 high, 800 of it visible, scrolled by 1150 leaves 50.
    const left = scrollHeight - clientHeight - scrollTop
    if (arrivesAtEnd(left, scrollHeight, page.record.reachBottom ?? END_DISTANCE)) tell(page, 'end', undefined)
  }
  area.addEventListener('scroll', answer, { passive: true })
}
