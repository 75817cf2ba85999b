/** A block of a long list that keeps its content only near the screen. */
interface Room {
  element: HTMLElement
  /** its room on the page in px while it is empty */
  height: number | undefined
  /** fills the block, or empties it to the given height */
  show(height: number | undefined): void
}

const rooms = new Set<Room>()
const lastLooks = new WeakMap<Element, number>()
let isDue = false

/** Content begins two screens from what the buyer sees. */
function look(): void {
  isDue = false
  const reach = 2 * innerHeight
  const seen = Array.from(rooms, (room) => ({ room, box: room.element.getBoundingClientRect() }))
  for (const { room, box } of seen) {
    if (!box.width) continue // on a covered page
    const isNear = box.bottom > -reach && box.top < innerHeight + reach
    if (isNear === (room.height === undefined)) continue
    room.height = isNear ? undefined : box.height
    room.show(room.height)
  }
}

/**
 * Only after every half screen: for hundreds of blocks, an observer would ask in each frame, and that costs more than
 * all else that scrolling takes.
 */
function onScroll({ target }: Event): void {
  if (!(target instanceof Element)) return
  const last = lastLooks.get(target)
  if (last !== undefined && Math.abs(target.scrollTop - last) < innerHeight / 2) return
  lastLooks.set(target, target.scrollTop)
  look()
}

function lookSoon(): void {
  if (isDue) return
  isDue = true
  requestAnimationFrame(look)
}

/** Returns the end of it. */
export function addOffscreenRoom(element: HTMLElement, show: Room['show']): () => void {
  const room: Room = { element, height: undefined, show }
  if (!rooms.size) {
    addEventListener('scroll', onScroll, { capture: true, passive: true })
    addEventListener('resize', lookSoon)
  }
  rooms.add(room)
  lookSoon()
  return () => {
    rooms.delete(room)
    if (rooms.size) return
    removeEventListener('scroll', onScroll, { capture: true })
    removeEventListener('resize', lookSoon)
  }
}
