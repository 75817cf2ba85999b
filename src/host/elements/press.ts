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
const WAYS_ON = ['pointerup', 'pointermove', 'pointercancel', 'pointerleave'] as const

const values = new WeakMap<EventTarget, PressValue>()
/** Ends the feedback that an element still shows. */
const fading = new WeakMap<Element, () => void>()

function press(element: HTMLElement, { clientX: x, clientY: y }: PointerEvent): void {
  const value = values.get(element)
  const { class: shown = 'pressed', stay = 80 } = typeof value === 'string' ? { class: value } : (value ?? {})
  const show = () => element.classList.add(shown)
  const hide = () => element.classList.remove(shown)
  fading.get(element)?.()
  const cancel = after(LANDING, show)

  function goOn({ type, clientX, clientY }: PointerEvent): void {
    if (type === 'pointermove' && Math.hypot(clientX - x, clientY - y) <= SLOP) return
    for (const way of WAYS_ON) element.removeEventListener(way, goOn)
    cancel()
    if (type !== 'pointerup') return hide()
    show()
    fading.set(element, after(stay, hide))
  }
  for (const way of WAYS_ON) element.addEventListener(way, goOn)
}

let isListening = false

/** One listener for all: a list of a thousand buttons costs no more than one. A button on a card does not press the card. */
function listen(): void {
  if (isListening) return
  isListening = true
  document.addEventListener('pointerdown', (event) => {
    const element = event.composedPath().find((target) => values.has(target))
    if (event.button === 0 && element instanceof HTMLElement) press(element, event)
  })
}

/** Press feedback: `v-press`, `v-press="'card--pressed'"` or `v-press="{ class: 'card--pressed', stay: 150 }"`. */
export const vPress: Directive<HTMLElement, PressValue> = (element, { value }) => {
  listen()
  values.set(element, value)
}
