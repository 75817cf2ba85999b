import { isInApp } from '@/host/frame/kit'

/**
 * The page's address tells how much room the phone's bar took at the start. A phone that is turned has that on another
 * side, and only the app around this page knows it.
 */
export function followSafeTop(): void {
  let width = innerWidth
  window.addEventListener('resize', () => {
    if (innerWidth === width || !isInApp() || !frameElement) return
    width = innerWidth
    const top = getComputedStyle(frameElement).getPropertyValue('--safe-top')
    document.documentElement.style.setProperty('--chat-safe-area-top', top)
  })
}
