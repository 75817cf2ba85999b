import { now } from '../clock'
import { touchCount, touchPoint } from '../system'
import { settle } from './motion'
import type { Page } from './page'
import { stack, topPage } from './stack'
import { pressBack } from './systemBack'
import { concealCovered } from './view'

/** px from the left edge in which the swipe begins */
const EDGE = 24
/** Share of the width, or px for each ms, from which a released page leaves. */
const FAR = 0.4
const FAST = 0.5

/** iOS leaves this swipe to the app. The page follows the finger; the release counts as a back press. */
export function drawEdgeSwipe(container: Element): void {
  const begin = (event: Event) => {
    const page = topPage()
    const start = touchCount(event) === 1 ? touchPoint(event) : undefined
    if (!page || !start || start.x > EDGE || stack.length < 2 || page.record.backGesture === false) return
    follow(page, start)
  }
  container.addEventListener('touchstart', begin, { capture: true, passive: true })
}

function follow(page: Page, start: { x: number; y: number }): void {
  const layer = page.element
  if (!layer) return
  const began = now()
  let way = 0
  let swiping = false

  const move = (event: Event) => {
    const point = touchPoint(event)
    if (!point) return
    const [x, y] = [point.x - start.x, point.y - start.y]
    if (!swiping) {
      if (Math.hypot(x, y) < 8) return
      if (x < Math.abs(y)) return stop()
      swiping = true
      stack[stack.length - 2]?.element?.classList.remove('host-page--covered')
    }
    event.preventDefault()
    event.stopPropagation() // a page that listens for such swipes itself would go back a second time
    way = Math.max(0, x)
    layer.style.transform = `translateX(${way}px)`
  }

  const end = async (event: Event) => {
    stop()
    if (!swiping) return
    event.stopPropagation()
    const leaves = way > layer.clientWidth * FAR || way > (now() - began) * FAST
    if (leaves && event.type === 'touchend') await pressBack(() => {})
    if (page.element !== layer) return
    settle(layer, concealCovered)
  }

  const stop = () => {
    layer.removeEventListener('touchmove', move, true)
    layer.removeEventListener('touchend', end, true)
    layer.removeEventListener('touchcancel', end, true)
  }
  layer.addEventListener('touchmove', move, { capture: true, passive: false })
  layer.addEventListener('touchend', end, true)
  layer.addEventListener('touchcancel', end, true)
}
