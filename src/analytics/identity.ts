/*
 * Keeps in storage who uses the app and which visit is running, with a copy in fields for quick
 * reading. Each change of login or visit writes both. The session class only tells whether the
 * time is up: ask `shouldStartNewSession` before `touch`, because `touch` moves the mark it
 * compares with.
 */
import { timedId } from '@/base/uniqueId'
import { now } from '@/host/clock'
import type { EventProperties } from './propertySanitizer'
import { load, remove, save } from './quietStorage'

const ANONYMOUS_ID_KEY = 'analytics:anonymous_id'
export const LOGIN_ID_KEY = 'analytics:login_id'
const USER_PROPERTIES_KEY = 'analytics:user_properties'
const SESSION_ID_KEY = 'analytics:session_id'
const LAST_ACTIVE_KEY = 'analytics:session_last_active_time'

/**
 * Anything but a non-empty text counts as missing. If storage refuses the new id, it still holds
 * until the process ends.
 */
function loadOrMakeId(key: string, prefix: string): string {
  const stored = load(key)
  if (typeof stored === 'string' && stored) return stored
  const id = timedId(prefix)
  save(key, id)
  return id
}

/** Who uses the app: this installation for ever, and the buyer who is logged in. */
export class AnalyticsIdentityStore {
  readonly anonymousId = loadOrMakeId(ANONYMOUS_ID_KEY, 'anon')
  loginId = ''
  userProperties: EventProperties = {}

  constructor() {
    this.reload()
  }

  /** Another tab may have logged in or out. */
  reload(): void {
    // Without `??` a missing id would become the text "undefined" and count as a login.
    this.loginId = String(load(LOGIN_ID_KEY) ?? '')
    this.userProperties = (load(USER_PROPERTIES_KEY) || {}) as EventProperties
  }

  identify(loginId: string, properties: EventProperties): void {
    this.loginId = loginId
    // New values win; properties not named here stay until `logout`.
    this.userProperties = { ...this.userProperties, ...properties }
    save(LOGIN_ID_KEY, loginId)
    save(USER_PROPERTIES_KEY, this.userProperties)
  }

  logout(): void {
    this.loginId = ''
    this.userProperties = {}
    remove(LOGIN_ID_KEY)
    remove(USER_PROPERTIES_KEY)
  }
}

/** One visit: it ends after a time without events, not with the process. */
export class AnalyticsSessionManager {
  sessionId = loadOrMakeId(SESSION_ID_KEY, 'sess')
  /**
   * A missing time gives NaN and falls back to now, so a first start has not expired.
   */
  private lastActive = Number(load(LAST_ACTIVE_KEY)) || now()

  constructor(private readonly timeout: number) {}

  shouldStartNewSession(): boolean {
    return now() - this.lastActive > this.timeout
  }

  touch(): void {
    this.lastActive = now()
    save(LAST_ACTIVE_KEY, this.lastActive)
  }

  /**
   * Touches as well, or the new visit would look expired at once.
   */
  renewSession(): void {
    this.sessionId = timedId('sess')
    save(SESSION_ID_KEY, this.sessionId)
    this.touch()
  }
}
