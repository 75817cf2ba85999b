import { reportVisible, showApp } from './appLife'
import { fetchQuietly } from './fetchQuietly'
import { firstScreen } from './firstPicture'
import { setPageCover } from './layers'
import { onPhone, phoneSystem } from './phone'
import { readAddress } from './stack/address'
import { onBrowserMove } from './stack/history'
import { resizePages, setCovered } from './stack/stack'
import { systemInfo } from './system'
import { followBrowser, pressBack } from './stack/systemBack'

/** A link that opened the app or brought it back: the promoter's code stands in its query. */
function reportLink({ url }: { url: string }): void {
  const { route, query } = readAddress(url.replace(/^[^:]+:\/\/[^/?]*/, ''))
  showApp({ path: route, query })
}

async function listenToPhone(): Promise<void> {
  const { App } = await import('@capacitor/app')
  await App.addListener('backButton', () => void pressBack(() => App.exitApp()))
  await App.addListener('appUrlOpen', reportLink)
  const link = await App.getLaunchUrl()
  if (link) reportLink(link)
  if (phoneSystem === 'ios') {
    // the app's state also changes there for a look at the notifications
    await App.addListener('pause', () => reportVisible(false))
    await App.addListener('resume', () => reportVisible(true))
  } else {
    await App.addListener('appStateChange', ({ isActive }) => reportVisible(isActive))
  }
}

/** Passes on what phone or browser report of the app: moved away, returned, back pressed. */
export function listenToSystem(frame: Element): void {
  setPageCover(setCovered)
  window.addEventListener('resize', resizePages)
  const whole = { width: window.innerWidth, height: window.innerHeight }
  void firstScreen().then(async () => (await fetchQuietly(() => import('./keyboard'))).followKeyboard(whole))
  void firstScreen().then(async () => (await fetchQuietly(() => import('./heldPlace'))).holdPlaces())
  if (systemInfo().osName === 'ios') {
    void fetchQuietly(() => import('./stack/edgeSwipe')).then(({ drawEdgeSwipe }) => drawEdgeSwipe(frame))
  }
  if (onPhone) return void listenToPhone()
  document.addEventListener('visibilitychange', () => reportVisible(!document.hidden))
  onBrowserMove((move) => void followBrowser(move))
}
