import { oneAtATime } from '@/base/lateAnswers'
import { readSession } from '@/base/login/session'
import { number, record, required, type Read } from '@/base/records'
import { httpClient } from '@/base/request/request'
import { toText } from '@/base/values'
import { after } from '@/host/clock'
import { analytics, hasAnalyticsConsent } from './analytics'
import { ANALYTICS_CONSENT_KEY } from './client'
import { detectAnalyticsPlatform } from './eventBuilder'
import { save } from './quietStorage'
import { ANALYTICS_ENABLED_KEY, analyticsSettings } from './settings'

/** A network that asks for a login answers everything, with a page of its own: that is no configuration. */
export const readRuntimeConfig = required(
  record({
    /** set, whatever its form, means on */
    enabled: (value) => value,
    pollIntervalSeconds: number,
  }),
)
type AnalyticsRuntimeConfig = Read<typeof readRuntimeConfig>

const DEFAULT_SECONDS = 60
const MIN_SECONDS = 30
const MAX_SECONDS = 3600

const clampInterval = (seconds = DEFAULT_SECONDS): number =>
  Math.min(MAX_SECONDS, Math.max(MIN_SECONDS, Math.trunc(seconds)))

/** Asks at once and then again and again while the app is in use. A failed question changes nothing. */
export function createRuntimeConfigPoller(o: {
  fetchConfig(): Promise<AnalyticsRuntimeConfig>
  applyConfig(config: AnalyticsRuntimeConfig): void
}) {
  let active = false
  let seconds = DEFAULT_SECONDS
  let cancelNext = () => {}

  const run = oneAtATime(async () => {
    try {
      const config = await o.fetchConfig()
      seconds = clampInterval(config.pollIntervalSeconds)
      o.applyConfig(config)
    } catch {
      // the switch stays as it is
    }
    cancelNext()
    if (active) cancelNext = after(seconds * 1000, run)
  })

  return {
    start(): void {
      if (active) return
      active = true
      cancelNext()
      void run()
    },
    stop(): void {
      active = false
      cancelNext()
    },
  }
}

export const analyticsConfigPoller = createRuntimeConfigPoller({
  async fetchConfig() {
    const { appKey, project, env, configEndpoint } = analyticsSettings
    const query = { appKey, project, env, platform: detectAnalyticsPlatform() }
    const options = { needAuth: false, needToast: false, skipNetworkWait: true, timeout: 3000 }
    return readRuntimeConfig(await httpClient.get(configEndpoint, query, options))
  },
  applyConfig({ enabled }) {
    save(ANALYTICS_ENABLED_KEY, enabled)
    if (enabled) {
      analytics.enable()
      void analytics.flush()
    } else {
      analytics.disable()
      analytics.clearPendingEvents()
    }
  },
})

/** Without the buyer's consent there is nothing to switch, and no request. */
export function startAnalyticsConfigPolling(): void {
  if (hasAnalyticsConsent()) analyticsConfigPoller.start()
}

/** The buyer consents by logging in. */
export function grantAnalyticsConsent(): void {
  save(ANALYTICS_CONSENT_KEY, true)
  const { userInfo } = readSession()
  if (userInfo) analytics.identify(toText(userInfo.userId), { user_type: userInfo.userType }) // no client knew of his login
  analytics.setConsent(true)
  analyticsConfigPoller.start()
}
