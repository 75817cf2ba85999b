type Listener = (event: { height: number }) => void

const listeners = new Set<Listener>()
let height = 0

export function listenToKeyboard(fn: Listener): () => void {
  listeners.add(fn)
  return () => void listeners.delete(fn)
}

const hasFinger = () => matchMedia('(pointer: coarse)').matches
const isTyping = () => document.activeElement?.matches('input, textarea, [contenteditable]') ?? false

/**
 * The keyboard covers the window's lower end, or on older phones makes the whole window smaller. Pages that ask for it
 * end above the covered part, and keep the field in sight that is being filled. `whole` is the window without it: the
 * buyer may be typing already when this file comes.
 */
export function followKeyboard(whole = { width: window.innerWidth, height: window.innerHeight }): void {
  const view = window.visualViewport
  if (!view) return

  const look = () => {
    const { innerWidth, innerHeight } = window
    const covered = Math.max(0, innerHeight - view.height * view.scale) // zooming in is no keyboard
    document.documentElement.style.setProperty('--keyboard-height', `${covered}px`)
    const field = document.activeElement
    if (field?.closest('.host-page--above-keyboard')) field.scrollIntoView({ block: 'nearest' })

    const shrunk = hasFinger() && isTyping() && innerWidth === whole.width && innerHeight < whole.height
    if (!shrunk) whole = { width: innerWidth, height: innerHeight }
    const now = Math.round(whole.height - innerHeight + covered)
    if (now === height) return
    height = now
    for (const listener of [...listeners]) listener({ height })
  }
  view.addEventListener('resize', look)
  look()
}
