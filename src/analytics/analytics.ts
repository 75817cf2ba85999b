import { forgetWithLogin } from '@/base/login/buyerMemory'
import { readSession } from '@/base/login/session'
import { log } from '@/host/log'
import { ANALYTICS_CONSENT_KEY, AnalyticsClient } from './client'
import { LOGIN_ID_KEY } from './identity'
import { load } from './quietStorage'
import { analyticsSettings, isAnalyticsEnabled } from './settings'

let client: AnalyticsClient | undefined

export function hasAnalyticsConsent(): boolean {
  return load(ANALYTICS_CONSENT_KEY) === true
}

/** The app's one client. There is none, and so nothing is stored or sent, until the buyer has consented. */
export function getAnalytics(): AnalyticsClient | undefined {
  if (client || !hasAnalyticsConsent()) return client
  try {
    client = new AnalyticsClient({
      ...analyticsSettings,
      enabled: isAnalyticsEnabled(),
      clearQueueOnConsentRevoked: true,
    })
    if (load(LOGIN_ID_KEY) && !readSession().userInfo) client.logout() // the login ran out before anybody was here
  } catch (failure) {
    log('error', '[Analytics SDK]', failure) // a release built with a wrong address still has to sell
  }
  return client
}

type Arguments<M extends keyof AnalyticsClient> = Parameters<AnalyticsClient[M]>

/** What pages record with. No call fails or waits, and before the buyer's consent none does anything. */
export const analytics = {
  track: (...args: Arguments<'track'>) => getAnalytics()?.track(...args),
  pageView: (...args: Arguments<'pageView'>) => getAnalytics()?.pageView(...args),
  pageLeave: (...args: Arguments<'pageLeave'>) => getAnalytics()?.pageLeave(...args),
  trackAppLaunch: () => getAnalytics()?.trackAppLaunch(),
  trackAppShow: () => getAnalytics()?.trackAppShow(),
  trackAppHide: () => getAnalytics()?.trackAppHide(),
  identify: (...args: Arguments<'identify'>) => getAnalytics()?.identify(...args),
  logout: () => getAnalytics()?.logout(),
  setCommonProperties: (...args: Arguments<'setCommonProperties'>) => getAnalytics()?.setCommonProperties(...args),
  flush: async () => getAnalytics()?.flush(),
  setConsent: (...args: Arguments<'setConsent'>) => getAnalytics()?.setConsent(...args),
  enable: () => getAnalytics()?.enable(),
  disable: () => getAnalytics()?.disable(),
  clearPendingEvents: () => getAnalytics()?.clearPendingEvents(),
}

forgetWithLogin((reason) => {
  if (reason === 'elsewhere') getAnalytics()?.followLogin()
  // a visitor's request that was refused ends no login
  else if (reason === 'logout' || readSession().userInfo !== null) analytics.logout()
})
