/*
 * Gathers the build's analytics values in one object and decides whether analytics is on: the
 * collector's stored answer goes first, then the build's value, then off.
 */
import { appConfig } from '@/config/app'
import { buildEnv } from '@/config/buildEnv'
import { appVersion } from '@/host/system'
import { load } from './quietStorage'

const endpoint = buildEnv.analyticsEndpoint ?? ''

/**
 * An endpoint ending in `/events` or `/events/` gives `/config` beside it; any other is used
 * unchanged.
 */
export const analyticsSettings = {
  appKey: buildEnv.analyticsAppKey ?? '',
  project: buildEnv.analyticsProject ?? '',
  endpoint,
  configEndpoint: endpoint.replace(/\/events\/?$/, '/config'),
  env: 'production',
  appName: appConfig.name,
  appVersion: appVersion().name,
}

/** The collector's own switch for this app, as it last answered. */
export const ANALYTICS_ENABLED_KEY = 'analytics_enabled'

/**
 * Undefined means undecided and lets `??` ask the next source, while a stored false ends the
 * search.
 */
function readSwitch(value: unknown): boolean | undefined {
  if (value === true || value === 'true' || value === '1') return true
  if (value === false || value === 'false' || value === '0') return false
  return undefined
}

export function isAnalyticsEnabled(): boolean {
  return readSwitch(load(ANALYTICS_ENABLED_KEY)) ?? readSwitch(buildEnv.analyticsEnabled) ?? false
}
