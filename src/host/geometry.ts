import { nextTick } from 'vue'
import { seam } from './seam'
import { topPage } from './stack/stack'

export type Edges = Record<'top' | 'right' | 'bottom' | 'left', number>

/** px, relative to the app's frame */
export type ElementBox = { id: string } & Record<
  keyof Edges | 'width' | 'height' | 'scrollTop' | 'scrollLeft' | 'scrollHeight',
  number
>

const currentPage = (): Element => topPage()?.element ?? document.body

export function boxOf(element: Element): ElementBox {
  const { left, top, width, height } = element.getBoundingClientRect()
  // a page that still slides in counts as in its place
  const frame = (element.closest('.host-page') ?? document.body).getBoundingClientRect()
  return {
    id: element.id,
    left: left - frame.left,
    top: top - frame.top,
    right: left - frame.left + width,
    bottom: top - frame.top + height,
    width,
    height,
    scrollTop: element.scrollTop,
    scrollLeft: element.scrollLeft,
    scrollHeight: element.scrollHeight,
  }
}

/** Not in a covered page and not hidden otherwise. */
const isDrawn = (element: Element | null | undefined): element is Element =>
  element !== null && element !== undefined && element.getClientRects().length > 0

/** Element of a component, as its template's `this` or `getCurrentInstance()` know it. */
function elementOf(scope: object | undefined): Element | undefined {
  const owner = scope && 'proxy' in scope && scope.proxy instanceof Object ? scope.proxy : scope
  const node = owner && '$el' in owner ? owner.$el : owner
  if (node instanceof Element) return node
  return node instanceof Node ? (node.parentElement ?? undefined) : undefined // a component with several roots
}

/** Reads after the pending render. Looks in the scope first, then in its whole page. */
export const measure = seam(
  'system.measure',
  async (selector: string, scope?: object): Promise<ElementBox | undefined> => {
    await nextTick()
    const inner = elementOf(scope)
    const page = inner?.closest('.host-page') ?? currentPage()
    const element = inner?.matches(selector) ? inner : (inner?.querySelector(selector) ?? page.querySelector(selector))
    return isDrawn(element) ? boxOf(element) : undefined
  },
)

export const measureAll = seam('system.measureAll', async (selector: string): Promise<ElementBox[]> => {
  await nextTick()
  return [...currentPage().querySelectorAll(selector)].filter(isDrawn).map(boxOf)
})

export const scrollIntoView = seam(
  'system.scrollIntoView',
  /** `middle`: clear of the bars that lie over the page. */
  (selector: string, { animated = false, middle = false }: { animated?: boolean; middle?: boolean } = {}): void =>
    currentPage()
      .querySelector(selector)
      ?.scrollIntoView({
        behavior: animated ? 'smooth' : 'auto',
        block: middle ? 'center' : 'start',
        inline: 'nearest',
      }),
)

/** Of the page on top, px from its beginning. */
export const scrollPageTo = seam('system.scrollPageTo', (top: number): void => {
  const area = currentPage().querySelector('.host-page__area')
  if (area) area.scrollTop = top
})

/** Where the finger is, in the app's frame: the first changed touch, else the first one on the screen, else the tap. */
export const touchPoint = seam('system.touchPoint', (event: Event): { x: number; y: number } | undefined => {
  const { changedTouches, touches } = event as Partial<TouchEvent>
  const { clientX, clientY } = changedTouches?.[0] ?? touches?.[0] ?? (event as Partial<MouseEvent>)
  if (clientX === undefined || clientY === undefined) return undefined
  const frame = document.body.getBoundingClientRect()
  return { x: clientX - frame.left, y: clientY - frame.top }
})

export const touchCount = seam(
  'system.touchCount',
  (event: Event): number => (event as Partial<TouchEvent>).touches?.length ?? 0,
)
