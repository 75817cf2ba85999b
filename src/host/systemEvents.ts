import { Capacitor } from '@capacitor/core'
import { reportVisible } from './appLife'
import { setPageCover } from './layers'
import { onBrowserMove } from './stack/history'
import { setCovered } from './stack/stack'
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

/** Passes on what phone or browser report of the app: moved away, returned, back pressed. */
export function listenToSystem(): void {
  setPageCover(setCovered)
  if (Capacitor.isNativePlatform()) return void listenToPhone()
  document.addEventListener('visibilitychange', () => reportVisible(!document.hidden))
  onBrowserMove((move) => void followBrowser(move))
}
