import { watch } from 'vue'
import {
  analytics,
  analyticsConfigPoller,
  installNavigationTracking,
  interceptProductNavigation,
  startAnalyticsConfigPolling,
  trackAppHideStep,
  trackAppShowStep,
} from '@/analytics'
import { oneAtATime } from '@/base/lateAnswers'
import { loginNumber } from '@/base/login/session'
import { after } from '@/host/clock'
import { log } from '@/host/log'
import { takeScreenTurn } from '@/host/screen'
import { useAppUpdate } from '@/shared/cms/appUpdate'
import { invalidatePaymentResume, resumePendingPayment } from '@/shared/payment/paymentResume'

/** What goes along with each visit of a buyer. None of it is on the first screen, so its script comes after that. */

const UPDATE_CHECK_DELAY = 300

const { checkForUpdate, shouldAutoOpen, promptUpdate } = useAppUpdate()

/** One at a time: the buyer may return often while something else has the screen, and is asked once. */
const offerUpdate = oneAtATime(async () => {
  try {
    if (!(await checkForUpdate()) || !shouldAutoOpen()) return
    const leaveScreen = await takeScreenTurn()
    // meanwhile he may have answered on the settings page
    await (shouldAutoOpen() ? promptUpdate() : Promise.resolve()).finally(leaveScreen)
  } catch (failure) {
    log('warn', '[AppUpdate] 前台版本检查失败:', failure)
  }
})

/** `ways` are those that the buyer has gone by then. */
export function beginApp(ways: { url?: string; from: string }[]): void {
  analytics.trackAppLaunch()
  ways.forEach(interceptProductNavigation)
  for (const kind of ['push', 'replace', 'relaunch', 'switchTab', 'back'] as const) installNavigationTracking(kind)
  startAnalyticsConfigPolling()
  checkForUpdate().catch((failure: unknown) => log('warn', '[AppUpdate] 版本检查失败:', failure))
  // who comes back from paying to an ended login has no answer yet
  watch(loginNumber, () => void resumePendingPayment())
}

/** The phone may report a return twice. */
export function beginVisit(isRepeated: boolean): void {
  startAnalyticsConfigPolling()
  trackAppShowStep()
  if (isRepeated) return
  void resumePendingPayment()
  after(UPDATE_CHECK_DELAY, () => void offerUpdate())
}

export function endVisit(): void {
  analyticsConfigPoller.stop()
  trackAppHideStep()
  invalidatePaymentResume()
}
