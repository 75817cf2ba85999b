import { Capacitor } from '@capacitor/core'
import { reportVisible } from './appLife'
import { setPageCover } from './layers'
import { onBrowserMove } from './stack/history'
import { resizePages, setCovered } from './stack/stack'
import { systemInfo } from './system'
import { followBrowser, pressBack } from './stack/systemBack'

async function listenToPhone(): Promise<void> {
  const { App } = await import('@capacitor/app')
  await App.addListener('backButton', () => void pressBack(() => App.exitApp()))
  if (Capacitor.getPlatform() === 'ios') {
    // the app's state also changes there for a look at the notifications
    await App.addListener('pause', () => reportVisible(false))
    await App.addListener('resume', () => reportVisible(true))
  } else {
    await App.addListener('appStateChange', ({ isActive }) => reportVisible(isActive))
  }
}

function measureKeyboard(): void {
  const height = window.innerHeight - (window.visualViewport?.height ?? window.innerHeight)
  document.documentElement.style.setProperty('--keyboard-height', `${Math.max(0, height)}px`)
}

/** Passes on what phone or browser report of the app: moved away, returned, back pressed. */
export function listenToSystem(frame: Element): void {
  setPageCover(setCovered)
  window.addEventListener('resize', resizePages)
  window.visualViewport?.addEventListener('resize', measureKeyboard)
  if (systemInfo().osName === 'ios') void import('./stack/edgeSwipe').then(({ drawEdgeSwipe }) => drawEdgeSwipe(frame))
  if (Capacitor.isNativePlatform()) return void listenToPhone()
  document.addEventListener('visibilitychange', () => reportVisible(!document.hidden))
  onBrowserMove((move) => void followBrowser(move))
}
