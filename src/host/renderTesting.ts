import type { ElementBox } from './geometry'
import type { ObserveOptions, RenderEnv, RenderEvent, Seen } from './render'

/**
 * A browser for render modules, with one element in a window of 375 × 812. Give `env` to the module, then let things
 * happen to it.
 */
export function fakeRenderEnv(replaced: Partial<RenderEnv> = {}) {
  const viewport = { width: 375, height: 812 }
  const listeners = new Set<{ event: RenderEvent; fn: () => void }>()
  const observers = new Set<{ options: ObserveOptions; fn: (seen: Seen) => void; last?: number }>()
  const frames = new Map<number, () => void>()
  let lastFrame = 0
  let hidden = false
  let place = { top: 0, height: 200 }

  const box = (): ElementBox => ({
    id: '',
    ...place,
    left: 0,
    right: viewport.width,
    bottom: place.top + place.height,
    width: viewport.width,
    scrollTop: 0,
    scrollLeft: 0,
    scrollHeight: place.height,
  })

  function look(): void {
    for (const observer of observers) {
      const margin = Number.parseInt(observer.options.margin ?? '0', 10)
      const { top, bottom, height } = box()
      const inside = Math.min(bottom, viewport.height + margin) - Math.max(top, -margin)
      const ratio = Math.max(inside, 0) / height
      if (observer.last === ratio) continue
      observer.last = ratio
      observer.fn({ isIntersecting: ratio > 0, ratio })
    }
  }

  function raise(event: RenderEvent): void {
    for (const listener of [...listeners]) if (listener.event === event) listener.fn()
  }

  const env: RenderEnv = {
    document: globalThis.document,
    userAgent: '',
    isHidden: () => hidden,
    box,
    viewport: () => viewport,
    on(event, fn) {
      const listener = { event, fn }
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
    observe(_element, options, fn) {
      const observer = { options, fn }
      observers.add(observer)
      return () => void observers.delete(observer)
    },
    requestFrame(fn) {
      frames.set(++lastFrame, fn)
      return lastFrame
    },
    cancelFrame: (id) => void frames.delete(id),
    ...replaced,
  }

  return {
    env,
    raise,
    /** Covers the page or uncovers it. */
    hide(now: boolean): void {
      hidden = now
      raise('visibility')
    },
    /** Scrolls the element to this distance from the window's top, and tells the observers. */
    moveTo(top: number, height = place.height): void {
      place = { top, height }
      look()
    },
    /** Draws the next frame. */
    drawFrame(): void {
      const due = [...frames.values()]
      frames.clear()
      due.forEach((fn) => fn())
    },
    /** What the module has not given back. */
    open: () => listeners.size + observers.size + frames.size,
  }
}
