/*
 * Turns calls such as `track` into queued events and posts them to a collector in batches. An
 * event must pass the permission, name and sampling checks, then it is sanitized, completed with
 * identity, session and network, and queued. A flush, started for instance by a full batch or by
 * the timer, takes ready events out of the queue; they return to it only after a failure that is
 * worth another try. `flushing` keeps flushes from overlapping.
 */
import { timedId } from '@/base/uniqueId'
import { every, now, random } from '@/host/clock'
import { request } from '@/host/http'
import { log } from '@/host/log'
import { networkType, onNetworkChange } from '@/host/network'
import { buildEvent, type TrackOptions } from './eventBuilder'
import { findPropertyFault, isValidEventName } from './eventValidator'
import { AnalyticsIdentityStore, AnalyticsSessionManager } from './identity'
import { isEventSizeValid, sanitizeProperties, type EventProperties } from './propertySanitizer'
import { EventQueue, type QueuedEvent } from './queue'
import { load, save } from './quietStorage'

export const ANALYTICS_CONSENT_KEY = 'analytics:consent_granted'

/** Times in ms. */
export const ANALYTICS_DEFAULTS = {
  env: 'production',
  enabled: true,
  debug: false,
  privacyRequired: true,
  clearQueueOnConsentRevoked: false,
  /** events in one request, and the length of the queue that starts one */
  batchSize: 10,
  flushInterval: 10_000,
  maxQueueSize: 200,
  maxRetryCount: 3,
  /** share of the events that are kept, 0 to 1 */
  sampleRate: 1,
  /** UTF-8 bytes */
  maxEventSize: 8192,
  maxEventAge: 7 * 24 * 3600_000,
  sessionTimeout: 30 * 60_000,
  requestTimeout: 5000,
}

export type AnalyticsConfig = typeof ANALYTICS_DEFAULTS &
  Record<'appKey' | 'project' | 'endpoint' | 'appName' | 'appVersion', string>

/**
 * Rests after the first, second and third failure. With `maxRetryCount` at 3 the third failure
 * already drops the event, so the last entry takes effect only under a higher limit.
 */
const RETRY_DELAYS = [5000, 30_000, 120_000]

/**
 * Records events and sends them in batches. Nothing here throws or waits: an event is stored when the call returns,
 * and the sending is nobody's concern but the client's own.
 */
export class AnalyticsClient {
  private readonly config: AnalyticsConfig
  private readonly identity = new AnalyticsIdentityStore()
  private readonly session: AnalyticsSessionManager
  private readonly queue: EventQueue
  private enabled: boolean
  private consentGranted = load(ANALYTICS_CONSENT_KEY) === true
  private commonProperties: EventProperties = {}
  private networkType?: string
  private flushing = false
  /** raised when the queue is emptied, so that a batch under way does not come back */
  private generation = 0

  /**
   * What has a default may be left out; the keys, the endpoint and the app's name and version must
   * be given. Throws on a production endpoint without HTTPS, so whoever creates a client has to
   * catch that.
   */
  constructor(config: Partial<AnalyticsConfig> & Omit<AnalyticsConfig, keyof typeof ANALYTICS_DEFAULTS>) {
    this.config = { ...ANALYTICS_DEFAULTS, ...config }
    if (this.config.env === 'production' && !this.config.endpoint.startsWith('https://')) {
      throw new Error('Analytics SDK production endpoint must use HTTPS')
    }
    this.enabled = this.config.enabled
    this.session = new AnalyticsSessionManager(this.config.sessionTimeout)
    this.queue = new EventQueue(this.config)
    void this.readNetworkType()
    onNetworkChange((state) => (this.networkType = state.networkType))
    every(this.config.flushInterval, () => this.flush())
  }

  track(name: string, properties: EventProperties = {}, options: TrackOptions = {}): void {
    // Decided once for the call: an event that is sampled out neither prolongs the session nor
    // brings its session events along.
    if (!this.canCollect(name)) return
    // The order matters: `session_end` is recorded before the renewal and so carries the old id,
    // while `session_start` and the event itself carry the new one.
    if (this.session.shouldStartNewSession()) {
      this.record('session_end')
      this.session.renewSession()
      this.record('session_start')
    } else {
      this.session.touch()
    }
    this.record(name, properties, options)
  }

  pageView(pageName: string, properties?: EventProperties): void {
    // The spread comes last, so a `page_name` among the caller's properties would win.
    this.track('page_view', { page_name: pageName, ...properties })
  }

  pageLeave(pageName: string, properties?: EventProperties): void {
    this.track('page_leave', { page_name: pageName, ...properties })
  }

  trackAppLaunch(properties?: EventProperties): void {
    this.trackSystemEvents(['app_launch', properties], ['session_start'])
  }

  trackAppShow(properties?: EventProperties): void {
    this.trackSystemEvents(['app_show', properties])
    void this.flush()
  }

  trackAppHide(properties?: EventProperties): void {
    this.trackSystemEvents(['app_hide', properties], ['session_end'])
    // `trackSystemEvents` leaves the session alone, so hiding the app has to touch it here.
    this.session.touch()
    void this.flush()
  }

  identify(userId: string, properties: EventProperties = {}): void {
    this.identity.identify(userId, sanitizeProperties(properties))
  }

  logout(): void {
    // Recorded before the identity is cleared, so that the event still names the buyer who leaves.
    this.track('logout')
    this.identity.logout()
  }

  /** Another tab has logged in or out, and has told so. */
  followLogin(): void {
    this.identity.reload()
  }

  /**
   * Adds to the earlier ones: a key given again is replaced, the others stay.
   */
  setCommonProperties(properties: EventProperties): void {
    Object.assign(this.commonProperties, sanitizeProperties(properties))
  }

  /**
   * The answer is stored as well, since the next client reads it from there. If the queue is not
   * cleared on a withdrawal, its events stay and, while `privacyRequired` is set, wait for a new
   * consent.
   */
  setConsent(granted: boolean): void {
    this.consentGranted = granted
    save(ANALYTICS_CONSENT_KEY, granted)
    if (granted) {
      void this.flush()
    } else if (this.config.clearQueueOnConsentRevoked) {
      this.clearPendingEvents()
      this.log('隐私授权已撤回，停止采集')
    }
  }

  enable(): void {
    this.enabled = true
  }

  /**
   * Stops recording and sending through `isAllowed()`, but keeps the queue for a later `enable()`.
   */
  disable(): void {
    this.enabled = false
  }

  clearPendingEvents(): void {
    this.generation++
    this.queue.clear()
  }

  /** Sends the next batch, one at a time. Never rejects. */
  async flush(): Promise<void> {
    if (this.flushing || this.queue.size === 0) return
    // Set before the first `await`; otherwise a second call could take another batch while this
    // one still asks for the network.
    this.flushing = true
    try {
      // Asked before `isAllowed()`, because consent or the switch may change during the wait. An
      // unknown network does not count as none, so sending is still tried.
      if ((await this.readNetworkType()) === 'none') {
        this.log('当前无网络，保留本地队列')
      } else if (this.isAllowed()) {
        // Events that rest after a failure are passed over, so the batch may be empty although the
        // queue is not.
        const batch = this.queue.takeReady(this.config.batchSize)
        if (batch.length) await this.send(batch)
      }
    } finally {
      this.flushing = false
    }
  }

  private isAllowed(): boolean {
    return this.enabled && (this.consentGranted || !this.config.privacyRequired)
  }

  private canCollect(name: string): boolean {
    // A rate of 1 keeps everything and 0 nothing; 0.25 keeps about one event in four.
    return this.isAllowed() && isValidEventName(name) && random() < this.config.sampleRate
  }

  /** Events of the app's own life; they neither start nor prolong a session. */
  private trackSystemEvents(...events: [name: string, properties?: EventProperties][]): void {
    for (const [name, properties] of events) if (this.canCollect(name)) this.record(name, properties)
  }

  private record(name: string, properties: EventProperties = {}, options: TrackOptions = {}): void {
    // The event's own properties win over the buyer's of the same name, and the merged set is
    // cleaned as a whole.
    const sent = sanitizeProperties({ ...this.identity.userProperties, ...properties })
    const fault = findPropertyFault(sent)
    if (fault) return this.log('事件字段结构不合法，已丢弃', fault)
    const event = buildEvent(name, sent, options, {
      app: this.config,
      identity: this.identity,
      sessionId: this.session.sessionId,
      networkType: this.networkType,
      common: this.commonProperties,
    })
    // Measured on the finished event, so ids and common properties take up room as well.
    if (!isEventSizeValid(event, this.config.maxEventSize)) return this.log('事件超过大小限制，已丢弃')
    this.queue.enqueue(event)
    if (options.flush || this.queue.size >= this.config.batchSize) void this.flush()
  }

  /** The phone answers later than the first events are recorded, and those are not to wait: they get it afterwards. */
  private async readNetworkType(): Promise<string | undefined> {
    const answer = await networkType().catch(() => undefined)
    this.networkType = answer?.networkType || undefined
    this.queue.completeNetworkType(this.networkType)
    return this.networkType
  }

  private async send(batch: QueuedEvent[]): Promise<void> {
    const { appKey, project, endpoint, requestTimeout } = this.config
    // Noted before the request, to be compared once the answer is in: if the queue was emptied
    // meanwhile, a failed batch is not put back.
    const generation = this.generation
    // A request that fails becomes `undefined` instead of a rejection, so it takes the same path
    // as a bad status.
    const status = await request({
      url: endpoint,
      method: 'POST',
      data: {
        app_key: appKey,
        project,
        sdk: { name: 'buyer-analytics', version: '1.0.0' },
        events: batch.map(({ event }) => event),
      },
      header: {
        'content-type': 'application/json',
        'X-App-Key': appKey,
        'X-Timestamp': String(now()),
        'X-Nonce': timedId('nonce'),
      },
      timeout: requestTimeout,
    }).then(
      (answer) => answer.statusCode,
      () => undefined,
    )
    // No answer, 429 and 5xx go on to the retry below. 2xx is done, and what remains, such as 302
    // or 404, drops the batch, as sending it again would hardly change the answer.
    if (status === undefined) this.log('事件上报失败，保留队列等待重试')
    else if (status >= 200 && status < 300) return
    else if (status !== 429 && status < 500) return this.log('Collector 返回 4xx，非法事件已丢弃')
    if (generation === this.generation) this.queue.prepend(this.retriable(batch))
  }

  /**
   * Counts the failure and drops events that have reached the limit: with 3, an event returns with
   * count 1 and 2 and is gone at the third failure.
   */
  private retriable(batch: QueuedEvent[]): QueuedEvent[] {
    return batch
      .map(({ event, meta }) => {
        // The count before this failure picks the rest: 0 gives 5 s, 1 gives 30 s, and counts
        // beyond the table use its last entry.
        const delay = RETRY_DELAYS[Math.min(meta.retry_count, RETRY_DELAYS.length - 1)] ?? 0
        return { event, meta: { ...meta, retry_count: meta.retry_count + 1, next_retry_time: now() + delay } }
      })
      .filter(({ meta }) => meta.retry_count < this.config.maxRetryCount)
  }

  private log(text: string, detail?: string): void {
    if (this.config.debug) log('warn', `[Analytics SDK] ${text}`, detail)
  }
}
