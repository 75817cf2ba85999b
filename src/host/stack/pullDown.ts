import { followPull } from '../pullDown'
import { tell, type Page } from './page'

/** The indicator of a page that refreshes by a pull at its top. */
export function refreshByPull(page: Page, area: Element): void {
  const indicator = document.createElement('div')
  area.after(indicator)
  const pull = followPull(area, indicator, () => {
    if (page.handlers.pullDown.size === 0) pull.rest()
    else tell(page, 'pullDown', undefined)
  })
  page.stopPullDown = pull.rest
}
