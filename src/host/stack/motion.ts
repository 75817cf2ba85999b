import type { TransitionHooks } from 'vue'

const OUTSIDE = 'translateX(100%)'

function slide(layer: HTMLElement, transform: [from: string, to: string], duration: number, done: () => void): void {
  if (duration <= 0) return done()
  const animation = layer.animate({ transform }, { duration, easing: 'cubic-bezier(0.2, 0.6, 0.3, 1)' })
  animation.onfinish = animation.oncancel = done
}

export const slideIn = (layer: HTMLElement, duration: number, done: () => void): void =>
  slide(layer, [OUTSIDE, 'none'], duration, done)

/** Back to its place, from where a finger has left it. */
export function settle(layer: HTMLElement, done: () => void): void {
  slide(layer, [layer.style.transform, 'none'], 200, done)
  layer.style.transform = ''
}

/** Vue ends the page at once and asks here when to take its picture away: after that has slid out. */
export function slideOut(duration: () => number, done: () => void): TransitionHooks<HTMLElement> {
  const hooks: TransitionHooks<HTMLElement> = {
    mode: 'default',
    persisted: false,
    beforeEnter() {},
    enter() {},
    leave(layer, remove) {
      layer.classList.add('host-page--leaving')
      slide(layer, [layer.style.transform || 'none', OUTSIDE], duration(), () => {
        remove()
        done()
      })
    },
    clone: () => hooks,
  }
  return hooks
}
