/*
 * Plays the collector for analytics events: it hands out the configuration, keeps what the app
 * sends in `db.analytics` and lets controls read or switch it. Incoming events are searched for
 * login tokens before they are stored.
 */
import { db, defineFamily, raw, type Call } from '../kit'

interface AnalyticsState {
  enabled: boolean
  events: object[]
}
declare module '../kit' {
  interface Db {
    analytics: AnalyticsState
  }
}

/** A login must never leave the app this way. */
function reportTokens(text: string) {
  // Searches the serialized events, so a token is found at any depth. It only logs; the events are
  // stored all the same.
  for (const token of db.login.tokens.keys()) {
    if (text.includes(token)) console.error('[sandbox] an analytics event carries a login token')
  }
}

const keep = (c: Call<unknown>) => {
  const events = c.records('events').map(({ values }) => values)
  // Checks just this batch, not what was stored before.
  reportTokens(JSON.stringify(events))
  db.analytics.events.push(...events)
  return raw(null, { status: 204 })
}

export default defineFamily({
  name: 'analytics',
  routes: {
    '○ GET https://collector.sandbox.test/apis/collector/v1/analytics/config': (_, db) => ({
      enabled: db.analytics.enabled,
      pollIntervalSeconds: 60,
    }),
    '○ POST https://collector.sandbox.test/apis/collector/v1/analytics/events': keep,
  },
  controls: {
    'analytics.set { enabled }': (args, db) => void (db.analytics.enabled = args.flag('enabled')),
    'analytics.list': (_, db) => db.analytics.events,
  },
  seed(db) {
    db.analytics = { enabled: true, events: [] }
  },
})
