import { watch } from 'vue'
import {
  analytics,
  analyticsConfigPoller,
  installNavigationTracking,
  startAnalyticsConfigPolling,
  trackAppHideStep,
  trackAppShowStep,
} from '@/analytics'
import { oneAtATime } from '@/base/lateAnswers'
import { clearSession } from '@/base/login/clearSession'
import { guardPageAccess } from '@/base/login/loginGuard'
import { getSessionProblem, loginNumber } from '@/base/login/session'
import { ensureCdnDomains } from '@/base/media/qiniuDomains'
import { recentTabSwitchTarget } from '@/base/navigation/tabPages'
import { getCurrentPageUrl, toPagePath } from '@/base/pagePath'
import { after, nextTurn, now, timeSince } from '@/host/clock'
import { log } from '@/host/log'
import { takeTurn } from '@/host/screen'
import { onAppHide, onAppLaunch, onAppShow, type LaunchOptions } from '@/host/start'
import { capturePromoterFromLaunch } from '@/shared/account/promoter'
import { useUserStore } from '@/shared/account/userStore'
import { useCartStore } from '@/shared/cart/cartStore'
import { loadCart } from '@/shared/cart/loadCart'
import { useAppUpdate } from '@/shared/cms/appUpdate'
import { invalidatePaymentResume, resumePendingPayment } from '@/shared/payment/paymentResume'

/** The phone may report one return to the app twice; what follows it runs once within this time. */
const FOREGROUND_WINDOW = 1000
const UPDATE_CHECK_DELAY = 300

/** Bookkeeping has no use for the cart, and its pages load enough themselves. */
const CART_SYNC_EXCLUDED_PAGES = ['/pages/assistant/index', '/pages/assistant/record']

/** What the app does by itself: when it starts, when the buyer returns or leaves, and after a login. */
export function useApp(): void {
  const user = useUserStore()
  const cart = useCartStore()
  const { checkForUpdate, shouldAutoOpen, promptUpdate } = useAppUpdate()

  analytics.trackAppLaunch()
  for (const kind of ['push', 'replace', 'relaunch', 'switchTab', 'back'] as const) installNavigationTracking(kind)

  // Not `isLoggedIn` alone: a login that follows an expired one was never seen as logged out.
  watch(
    () => (user.isLoggedIn ? loginNumber() : 0),
    (login) => {
      if (!login) return
      cart.clearCart() // another buyer may have been here
      void syncCart()
    },
  )

  async function syncCart(): Promise<void> {
    const pages = [toPagePath(getCurrentPageUrl()), recentTabSwitchTarget()]
    if (!pages[0] || pages.some((page) => CART_SYNC_EXCLUDED_PAGES.includes(page))) return
    if (!user.isLoggedIn) {
      const problem = getSessionProblem()
      if (user.token && problem) clearSession(problem)
      else cart.clearCart()
      return
    }
    try {
      await loadCart()
    } catch {
      // the cart keeps what it shows
    }
  }

  /** One at a time: the buyer may return often while something else has the screen, and is asked once. */
  const offerUpdate = oneAtATime(async () => {
    try {
      if (!(await checkForUpdate()) || !shouldAutoOpen()) return
      const leaveScreen = await takeTurn()
      // meanwhile he may have answered on the settings page
      await (shouldAutoOpen() ? promptUpdate() : Promise.resolve()).finally(leaveScreen)
    } catch (failure) {
      log('warn', '[AppUpdate] 前台版本检查失败:', failure)
    }
  })

  onAppLaunch((options) => {
    startAnalyticsConfigPolling()
    capturePromoterFromLaunch(options)
    log('log', 'App Launch - 酥禾仓销售平台')
    void ensureCdnDomains()
    checkForUpdate().catch((failure: unknown) => log('warn', '[AppUpdate] 版本检查失败:', failure))
  })

  let lastShowTime = -Infinity
  onAppShow((options?: LaunchOptions) => {
    startAnalyticsConfigPolling()
    trackAppShowStep()
    capturePromoterFromLaunch(options)
    if (timeSince(lastShowTime) < FOREGROUND_WINDOW) return
    lastShowTime = now()
    log('log', 'App Show')
    void resumePendingPayment()
    after(UPDATE_CHECK_DELAY, () => void offerUpdate())
    nextTurn(() => {
      guardPageAccess(getCurrentPageUrl())
      void syncCart()
    })
  })

  onAppHide(() => {
    analyticsConfigPoller.stop()
    trackAppHideStep()
    log('log', 'App Hide')
    invalidatePaymentResume()
  })
}
