/*
 * Joins what a caller reports with what the phone knows into one flat event for the queue. Four
 * sources flow together: the caller's options, the page on top of the stack, the identity store,
 * and the context that all events share. Page, clock and login are read during the call, so an
 * event has to be built when it happens and not when it is sent.
 */
import { timedId } from '@/base/uniqueId'
import { now } from '@/host/clock'
import { systemInfo } from '@/host/system'
import { readCurrentPage } from './currentPage'
import type { AnalyticsIdentityStore } from './identity'
import type { EventProperties } from './propertySanitizer'

/** What the collector takes; names and meaning are its contract. */
export interface AnalyticsEvent {
  event_id: string
  event_name: string
  event_version: string
  event_time: number
  anonymous_id: string
  login_id?: string
  session_id: string
  platform: string
  app_name: string
  app_version: string
  env: string
  page_path?: string
  page_title?: string
  referrer_page?: string
  /**
   * True exactly when `login_id` is present, since both come from the same `loginId`.
   */
  is_login: boolean
  user_type?: string
  network_type?: string
  properties?: EventProperties
}

/** What a caller knows better than the phone. */
export interface TrackOptions {
  eventVersion?: string
  pagePath?: string
  pageTitle?: string
  referrerPage?: string
  userType?: string
  networkType?: string
  /** sends at once instead of with the next batch */
  flush?: boolean
}

interface EventContext {
  app: { appName: string; appVersion: string; env: string }
  identity: AnalyticsIdentityStore
  sessionId: string
  /**
   * May be absent while the type is unknown; `completeNetworkType` of the queue fills it in later,
   * and only where an event has none.
   */
  networkType?: string
  /** set once for all events; a text here stands in where an event has none of its own */
  common: EventProperties
}

export const detectAnalyticsPlatform = (): 'android' | 'ios' => systemInfo().osName

export function buildEvent(
  name: string,
  properties: EventProperties,
  options: TrackOptions,
  { app, identity, sessionId, networkType, common }: EventContext,
): AnalyticsEvent {
  const page = readCurrentPage()
  // The first non-empty text wins and `common` comes last. An empty `pagePath` therefore gives way
  // to the open page's address, and with no text at all the field is undefined, which JSON leaves
  // out.
  const orCommon = (key: string, ...texts: (string | undefined)[]) =>
    [...texts, common[key]].find((text): text is string => typeof text === 'string' && text !== '')
  return {
    event_id: timedId('evt'),
    event_name: name,
    event_version: options.eventVersion || '1.0.0',
    event_time: now(),
    anonymous_id: identity.anonymousId,
    login_id: identity.loginId || undefined,
    session_id: sessionId,
    platform: detectAnalyticsPlatform(),
    app_name: app.appName,
    app_version: app.appVersion,
    env: app.env,
    page_path: orCommon('page_path', options.pagePath, page?.address),
    page_title: orCommon('page_title', options.pageTitle, page?.title),
    referrer_page: orCommon('referrer_page', options.referrerPage),
    is_login: identity.loginId !== '',
    user_type: orCommon('user_type', options.userType),
    network_type: orCommon('network_type', options.networkType, networkType),
    properties: Object.keys(properties).length ? properties : undefined,
  }
}
