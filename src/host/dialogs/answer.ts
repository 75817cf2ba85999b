import { createApp, h, shallowRef, type Component } from 'vue'
import { openLayer } from '../layers'

export interface Dialog<Answer> {
  /** undefined: dismissed without a choice */
  answer: Promise<Answer | undefined>
  dismiss(): void
  /** settles when it has left the screen */
  gone: Promise<void>
}

/**
 * Shows a dialog over the app, in its frame, until it is answered. The component takes `show` and emits `answer`, with
 * nothing for a dismissal, and `closed` after its way out. The system back press dismisses it, unless it must stay.
 */
export function showDialog<Answer>(
  component: Component,
  props: Record<string, unknown>,
  { stays = false } = {},
): Dialog<Answer> {
  let leave = () => {}
  let dismiss = () => {}
  const gone = new Promise<void>((resolve) => (leave = resolve))
  const answer = new Promise<Answer | undefined>((resolve) => {
    const shown = shallowRef(true)
    const settle = (value?: Answer) => {
      shown.value = false
      release()
      resolve(value)
    }
    dismiss = () => settle()
    const release = openLayer(() => stays || settle())
    const root = document.body.appendChild(document.createElement('div'))
    const app = createApp(() => h(component, { ...props, show: shown.value, onAnswer: settle, onClosed }))
    const onClosed = () => {
      app.unmount()
      root.remove()
      leave()
    }
    app.mount(root)
  })
  return { answer, dismiss, gone }
}
