import { tell, type Page } from './page'

const END_DISTANCE = 50

/** Tells the page of its own scrolling, and of its bottom once for each arrival and again after it has grown. */
export function followScroll(page: Page, area: Element): void {
  let heightAtEnd = 0
  const answer = () => {
    const { scrollTop, scrollHeight, clientHeight } = area
    tell(page, 'scroll', { scrollTop })
    const left = scrollHeight - clientHeight - scrollTop
    if (left > (page.record.reachBottom ?? END_DISTANCE)) heightAtEnd = 0
    else if (heightAtEnd !== scrollHeight) {
      heightAtEnd = scrollHeight
      tell(page, 'end', undefined)
    }
  }
  area.addEventListener('scroll', answer, { passive: true })
}
