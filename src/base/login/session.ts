import { getActivePinia } from 'pinia'
import { isTokenExpired } from './tokenExpiry'
import { readStoredSession, useUserStore, type Session } from './userStore'

export type { Session }

/** Why a login does not hold; "logout" is only ever a reason to clear it. */
export type SessionProblem = 'missing' | 'local-expired' | 'server-expired' | 'logout'

/** The login as the app holds it; before the stores exist, as the phone keeps it. */
export function readSession(): Session {
  if (!getActivePinia()) return readStoredSession()
  const { token, expiresAt, userInfo } = useUserStore()
  return { token, expiresAt, userInfo }
}

export function getSessionProblem(): SessionProblem | undefined {
  const { token, expiresAt, userInfo } = readSession()
  if (!token || !userInfo) return 'missing'
  return isTokenExpired(token, expiresAt) ? 'local-expired' : undefined
}

export const isSessionValid = (): boolean => getSessionProblem() === undefined
