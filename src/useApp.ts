import { watch } from 'vue'
import { clearSession } from '@/base/login/clearSession'
import { guardPageAccess } from '@/base/login/loginGuard'
import { getSessionProblem, loginNumber } from '@/base/login/session'
import { ensureCdnDomains } from '@/base/media/qiniuDomains'
import { recentTabSwitchTarget } from '@/base/navigation/tabPages'
import { getCurrentPageUrl, toPagePath } from '@/base/pagePath'
import { readStorage } from '@/base/storage'
import { PENDING_PAYMENT_KEY } from '@/base/storageKeys'
import { nextTurn, now, timeSince } from '@/host/clock'
import { fetchQuietly } from '@/host/fetchQuietly'
import { firstPicture, firstScreen } from '@/host/firstPicture'
import { log } from '@/host/log'
import { addInterceptor } from '@/host/pages'
import { onAppHide, onAppLaunch, onAppShow } from '@/host/start'
import { capturePromoterFromLaunch } from '@/shared/account/promoter'
import { useUserStore } from '@/shared/account/userStore'
import { useCartStore } from '@/shared/cart/cartStore'
import { loadCart } from '@/shared/cart/loadCart'

/** The phone may report one return to the app twice; what follows it runs once within this time. */
const FOREGROUND_WINDOW = 1000

/** Bookkeeping has no use for the cart, and its pages load enough themselves. */
const CART_SYNC_EXCLUDED_PAGES = ['/pages/assistant/index', '/pages/assistant/record']

/** What the app does by itself: when it starts, when the buyer returns or leaves, and after a login. */
export function useApp(): void {
  /**
   * What follows runs in the order of its calls, whenever the script comes. Who has paid in another app waits for the
   * result.
   */
  const isDue = readStorage(PENDING_PAYMENT_KEY) ? firstPicture : firstScreen
  const visits = isDue().then(() => fetchQuietly(() => import('./visits')))

  const user = useUserStore()
  const cart = useCartStore()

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

  /** Where the buyer goes before that script is there. */
  const ways: { url?: string; from: string }[] = []
  const endNotes = addInterceptor('push', {
    before: ({ url }) => void ways.push({ url, from: toPagePath(getCurrentPageUrl()) }),
  })

  onAppLaunch((options) => {
    log('log', 'App Launch - 酥禾仓销售平台')
    void ensureCdnDomains()
    capturePromoterFromLaunch(options)
    void visits.then(({ beginApp }) => {
      endNotes()
      beginApp(ways)
    })
  })

  let lastShowTime = -Infinity
  onAppShow((options) => {
    const isRepeated = timeSince(lastShowTime) < FOREGROUND_WINDOW
    capturePromoterFromLaunch(options)
    void visits.then(({ beginVisit }) => beginVisit(isRepeated))
    if (isRepeated) return
    lastShowTime = now()
    log('log', 'App Show')
    nextTurn(() => {
      guardPageAccess(getCurrentPageUrl())
      void syncCart()
    })
  })

  onAppHide(() => {
    log('log', 'App Hide')
    void visits.then(({ endVisit }) => endVisit())
  })
}
