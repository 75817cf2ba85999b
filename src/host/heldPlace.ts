import { after } from './clock'

/** ms without a scroll event: the list stands still */
const STILL = 150

/** px from the area's upper edge; a point may lie between two rows */
const LOOKS = [4, 24, 48]

/** Bars that stay while the rows pass below them. */
function isPinned(element: Element, area: Element): boolean {
  for (let one: Element | null = element; one && one !== area; one = one.parentElement) {
    if (['fixed', 'sticky'].includes(getComputedStyle(one).position)) return true
  }
  return false
}

/** The smallest thing at the area's upper edge. */
function firstInSight(area: Element): Element | undefined {
  const { left, width, top } = area.getBoundingClientRect()
  const hits = LOOKS.flatMap((below) => {
    const all = document.elementsFromPoint(left + width / 4, top + below) // in the middle two columns may meet
    return all.find((hit) => hit !== area && area.contains(hit) && !isPinned(hit, area)) ?? []
  })
  return hits.sort((a, b) => a.clientHeight - b.clientHeight)[0]
}

interface Place {
  width: number
  row?: Element
  /** of the row's height that lies above the area's edge */
  share: number
}
const places = new WeakMap<Element, Place>()
const stops = new WeakMap<Element, () => void>()

function readPlace(area: Element): void {
  if (!area.clientWidth) return // covered
  const row = firstInSight(area)
  const box = row?.getBoundingClientRect()
  const share = box?.height ? (area.getBoundingClientRect().top - box.top) / box.height : 0
  places.set(area, { width: area.clientWidth, row, share })
}

/** At each scroll event. What the buyer reads is looked up once the area stands still. */
export function notePlace(area: Element): void {
  stops.get(area)?.()
  stops.set(
    area,
    after(STILL, () => readPlace(area)),
  )
}

/** After each change of its size. Only another width moves anything. */
export function restorePlace(area: Element): void {
  const place = places.get(area)
  if (!place || !area.scrollTop || !area.clientWidth || area.clientWidth === place.width) return
  const { row, share, width } = place
  place.width = area.clientWidth
  if (!row?.isConnected) return void (area.scrollTop *= area.clientWidth / width)
  const box = row.getBoundingClientRect()
  area.scrollTop += box.top + share * box.height - area.getBoundingClientRect().top
}

/**
 * A window of another width, a folding phone that opens say, draws all rows in another size, and only the scrolled
 * distance stays. This brings back what the buyer was reading: at once, and on a covered page when it shows again.
 * `within` is a single area, or the window for all that it holds.
 */
export function holdPlaces(within: EventTarget = window): void {
  const sizes = new ResizeObserver((changes) => {
    for (const { target } of changes) {
      if (target.isConnected) restorePlace(target)
      else sizes.unobserve(target)
    }
  })
  const onScroll = ({ target: area }: Event) => {
    if (!(area instanceof Element) || !area.scrollTop) return
    notePlace(area)
    sizes.observe(area)
  }
  within.addEventListener('scroll', onScroll, { capture: true, passive: true })
}
