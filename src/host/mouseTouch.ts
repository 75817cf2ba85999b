/**
 * On a desktop a mouse press arrives as touches too, so that swipes and sheets work there. Pointer events tell a real
 * mouse from the mouse events that follow every touch.
 */
export function touchWithMouse(): void {
  let target: EventTarget | null = null

  const send = (type: string, { clientX, clientY, pageX, pageY, screenX, screenY }: PointerEvent) => {
    const touch = { identifier: 0, target, clientX, clientY, pageX, pageY, screenX, screenY }
    const touches = type === 'touchend' ? [] : [touch]
    const event = new Event(type, { bubbles: true, cancelable: true })
    target?.dispatchEvent(Object.assign(event, { touches, targetTouches: touches, changedTouches: [touch] }))
  }

  const listen = (type: 'pointerdown' | 'pointermove' | 'pointerup', fn: (event: PointerEvent) => void) =>
    document.addEventListener(type, (event) => event.pointerType === 'mouse' && fn(event), true)

  listen('pointerdown', (event) => {
    if (event.button !== 0) return
    target = event.target
    send('touchstart', event)
  })
  listen('pointermove', (event) => target && send('touchmove', event))
  listen('pointerup', (event) => {
    if (!target) return
    send('touchend', event)
    target = null
  })
  // else the browser drags the picture away and the swipe never ends
  document.addEventListener('dragstart', (event) => event.preventDefault())
}
