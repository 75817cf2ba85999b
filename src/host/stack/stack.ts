import { tell, type Page } from './page'

/** Bottom to top. */
export const stack: Page[] = []

export const topPage = (): Page | undefined => stack[stack.length - 1]

let background = false
let covers = 0

/** Shows the top page, unless it is shown already or something hides all pages. */
export function showTopPage(): void {
  const page = topPage()
  if (!page?.loaded || page.shown || background || covers > 0) return
  page.shown = true
  tell(page, 'show', undefined)
  if (page.resized) tellResized(page)
}

export function hideTopPage(): void {
  const page = topPage()
  if (!page?.shown) return
  page.shown = false
  tell(page, 'hide', undefined)
}

export function setBackground(now: boolean): void {
  background = now
  if (now) hideTopPage()
  else showTopPage()
}

/** For a layer that counts as a page. */
export function setCovered(covered: boolean): void {
  covers += covered ? 1 : -1
  if (covered) hideTopPage()
  else showTopPage()
}

function tellResized(page: Page): void {
  page.resized = false
  tell(page, 'resize', undefined)
}

/** Pages out of sight can't be measured, so they hear of it when they show again. */
export function resizePages(): void {
  for (const page of stack) {
    if (page.shown) tellResized(page)
    else page.resized = true
  }
}
