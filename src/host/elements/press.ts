import type { Directive } from 'vue'
import { after } from '../clock'
import './press.css'

export interface PressFeedback {
  /** class while pressed, "pressed" (a little paler) when absent */
  class?: string
  /** ms that it stays after the finger has left, 80 when absent */
  stay?: number
}
type PressValue = PressFeedback | string | undefined

/** ms: a finger that scrolls also lands somewhere, only one that rests presses. */
const LANDING = 40
/** px that a resting finger may move */
const SLOP = 10

const values = new WeakMap<HTMLElement, PressValue>()
/** Touches that an element further in has answered: a button on a card does not press the card. */
const answered = new WeakSet<Event>()

/** Press feedback: `v-press`, `v-press="'card--pressed'"` or `v-press="{ class: 'card--pressed', stay: 150 }"`. */
export const vPress: Directive<HTMLElement, PressValue> = {
  mounted(element, { value }) {
    values.set(element, value)
    let down: { x: number; y: number } | undefined
    let shown = 'pressed'
    let cancel = () => {}

    const options = (): PressFeedback => {
      const now = values.get(element)
      return typeof now === 'string' ? { class: now } : (now ?? {})
    }
    const show = () => {
      shown = options().class ?? 'pressed'
      element.classList.add(shown)
    }
    const hide = () => element.classList.remove(shown)
    const leave = () => {
      if (!down) return
      down = undefined
      cancel()
      hide()
    }

    element.addEventListener('pointerdown', (event) => {
      if (answered.has(event) || event.button !== 0) return
      answered.add(event)
      down = { x: event.clientX, y: event.clientY }
      cancel()
      cancel = after(LANDING, show)
    })
    element.addEventListener('pointerup', () => {
      if (!down) return
      down = undefined
      cancel()
      show()
      cancel = after(options().stay ?? 80, hide)
    })
    element.addEventListener('pointermove', ({ clientX, clientY }) => {
      if (down && Math.hypot(clientX - down.x, clientY - down.y) > SLOP) leave()
    })
    element.addEventListener('pointercancel', leave)
    element.addEventListener('pointerleave', leave)
  },
  updated(element, { value }) {
    values.set(element, value)
  },
}
