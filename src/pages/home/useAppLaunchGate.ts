import { ref, watch } from 'vue'
import { getInitialTabPath, switchTabPage } from '@/base/navigation/tabPages'
import { HOME_PAGE } from '@/base/pagePath'
import { after } from '@/host/clock'
import { onPageUnload } from '@/host/pages'
import { onNextTouch } from '@/host/screen'
import { SPLASH_POSITION_LAUNCH } from '@/shared/cms/cms'
import { navigateByJumpTarget, resolveJumpTarget, type JumpTarget } from '@/shared/cms/jumpTarget'
import { useSplashScreen, type DisplayImage } from './useSplashScreen'

/** ms; a tab that hasn't come by then does not come, and the home page serves instead */
const TAB_LIMIT = 3000

let launchSplashCompleted = false

/**
 * Every start of the app comes through the home page: the launch splash stands before it, then the app follows a tapped
 * picture, returns to the tab used last, or stays. Whoever touches the page before has begun: then nothing covers it any
 * more, nor leads away from it.
 */
export function useAppLaunchGate({
  isPageVisible,
  onRelease,
}: {
  isPageVisible: () => boolean
  onRelease: () => void
}) {
  const initialTab = getInitialTabPath() // before this page is remembered as the last one
  let hasBegun = false
  const launchSplash = useSplashScreen(SPLASH_POSITION_LAUNCH, { mayShow: () => !hasBegun })
  const isGateShown = ref(false)
  const isReleased = ref(false)

  let openHome = () => {}
  const homeReady = new Promise<void>((resolve) => (openHome = resolve))

  let cancelTabLimit = () => {}
  const ignoreTouches = onNextTouch(() => {
    if (launchSplashCompleted || launchSplash.isVisible.value) return
    hasBegun = true
    completeAppLaunch()
  })
  onPageUnload(() => {
    ignoreTouches()
    cancelTabLimit()
    launchSplashCompleted = true
  })

  function releaseHomePage(): void {
    openHome()
    isReleased.value = true
    onRelease()
  }

  function completeAppLaunch(target?: JumpTarget): void {
    const isFirst = !launchSplashCompleted
    launchSplashCompleted = true
    isGateShown.value = false
    // whoever has gone on to another page is not led away from it
    if (isFirst && isPageVisible() && !hasBegun) {
      if (target) navigateByJumpTarget(target)
      else if (initialTab !== HOME_PAGE && switchTabPage(initialTab)) {
        cancelTabLimit = after(TAB_LIMIT, releaseHomePage)
        return
      }
    }
    releaseHomePage()
  }

  watch(launchSplash.isVisible, (visible) => {
    if (!visible) completeAppLaunch()
  })

  /** On every show of the page. */
  async function initializeAppLaunchSplash(): Promise<void> {
    if (launchSplashCompleted) return completeAppLaunch()
    if (launchSplash.hasInitialized.value) return launchSplash.resume()
    const hasSplash = await launchSplash.initialize()
    if (hasSplash && isPageVisible()) isGateShown.value = true
    else if (hasSplash) launchSplash.finish(false)
    else completeAppLaunch()
  }

  function handleLaunchImageClick(image: DisplayImage): void {
    const target = resolveJumpTarget(image)
    if (target.type === 'none') return
    launchSplash.finish()
    completeAppLaunch(target)
  }

  return {
    launchSplash,
    isGateShown,
    isReleased,
    waitForHomeReady: () => homeReady,
    /** The launch may end on another tab: then this page has nothing to load. */
    mayLeadAway: () => !launchSplashCompleted && initialTab !== HOME_PAGE,
    initializeAppLaunchSplash,
    handleLaunchImageClick,
  }
}
