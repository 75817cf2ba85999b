/** px: no keyboard is lower, and no bar of a browser higher */
const LOWEST_KEYBOARD = 150

/** The app ends this page above the keyboard: the phone's own lower edge then needs no room in it. */
export function followKeyboard(): void {
  let whole = { width: innerWidth, height: innerHeight }
  window.addEventListener('resize', () => {
    if (innerWidth !== whole.width || innerHeight > whole.height) whole = { width: innerWidth, height: innerHeight }
    const isOpen = innerHeight < whole.height - LOWEST_KEYBOARD
    document.documentElement.classList.toggle('above-keyboard', isOpen)
  })
}
