import { onScopeDispose, ref } from 'vue'
import { after } from '@/host/clock'
import { measure, rpxToPx, touchCount, touchPoint } from '@/host/system'

/** rpx that a pull needs to lead on */
const FAR = 400
/** rpx that a pull down needs to lead back */
const NEAR = 80
const MIN_SLOPE = 1.2
/** ms: a finger that rests has changed its mind */
const REST = 240

interface Pull {
  x: number
  y: number
  /** what was chosen when the finger came down */
  choice: string
  /** where it came down, and whether the list was at its top then */
  start: { x: number; y: number }
  isAtTop: Promise<boolean>
}

/**
 * Whoever pulls on at the end of a list goes to the next one, and at its top back. `area` is the selector of the list, `getChoice` names what
 * it shows; `hasNext` is true when nothing more comes and another list follows.
 */
export function usePullToNext(o: {
  area: string
  getChoice: () => string
  hasNext: () => boolean
  onNext: () => Promise<void>
  onBack: () => Promise<void>
}) {
  const state = ref<'idle' | 'pulling' | 'switching'>('idle')
  let pull: Pull | undefined
  let cancelRest = () => {}
  onScopeDispose(() => cancelRest())

  function handleTouchCancel(): void {
    cancelRest()
    pull = undefined
    state.value = 'idle'
  }

  function handleTouchStart(event: Event): void {
    handleTouchCancel()
    const point = touchCount(event) === 1 ? touchPoint(event) : undefined
    pull = point && { ...point, choice: o.getChoice(), start: point, isAtTop: isAtTop() }
  }

  async function isAtTop(): Promise<boolean> {
    const list = await measure(o.area)
    return list !== undefined && list.scrollTop <= 1
  }

  async function isAtEnd(): Promise<boolean> {
    const list = await measure(o.area)
    return list !== undefined && list.scrollTop + list.height >= list.scrollHeight - 1
  }

  /** px pulled upwards beyond the end; 0 for any other movement. */
  async function pulledSoFar(event: Event): Promise<number> {
    const from = pull
    const point = touchPoint(event)
    if (!from || !point || !o.hasNext() || o.getChoice() !== from.choice) return 0
    if (!(await isAtEnd())) {
      if (pull === from) pull = { ...from, ...point } // the list still scrolls: the pull has yet to begin
      return 0
    }
    const height = from.y - point.y
    return height / Math.max(Math.abs(point.x - from.x), 1) >= MIN_SLOPE ? height : 0
  }

  async function isPulledDown(event: Event): Promise<boolean> {
    const from = pull
    const point = touchPoint(event)
    if (!from || !point || o.getChoice() !== from.choice) return false
    const height = point.y - from.start.y
    const isSteep = height / Math.max(Math.abs(point.x - from.start.x), 1) >= MIN_SLOPE
    return isSteep && height >= rpxToPx(NEAR) && (await from.isAtTop)
  }

  async function handleTouchMove(event: Event): Promise<void> {
    const length = await pulledSoFar(event)
    if (!pull) return // let go meanwhile
    cancelRest()
    state.value = length > 0 ? 'pulling' : 'idle'
    if (length > 0) cancelRest = after(REST, handleTouchCancel)
  }

  async function handleTouchEnd(event: Event): Promise<void> {
    const [length, leadsBack] = await Promise.all([pulledSoFar(event), isPulledDown(event)])
    handleTouchCancel()
    if (leadsBack) return o.onBack()
    if (length < rpxToPx(FAR)) return
    state.value = 'switching'
    await o.onNext()
    state.value = 'idle'
  }

  return { pullState: state, handleTouchStart, handleTouchMove, handleTouchEnd, handleTouchCancel }
}
