import { defineStore, getActivePinia } from 'pinia'
import { ref, shallowRef, toRef } from 'vue'
import { guardStorage, readStorage, removeStorage, writeStorage } from '@/base/storage'
import {
  BUYER_KEYS,
  LAST_BUYER_KEY,
  TOKEN_EXPIRES_AT_KEY,
  TOKEN_KEY,
  USER_INFO_KEY,
  VISITOR_KEYS,
} from '@/base/storageKeys'
import { toText } from '@/base/values'
import { isTokenExpired, resolveTokenExpiry } from './tokenExpiry'

/** 1 enterprise buyer, 2 personal buyer */
export type UserType = 1 | 2

/** The signed-in buyer; what follows `phone` comes with a refreshed profile. */
export interface AuthUserInfo {
  userId: string
  userType: UserType
  username: string
  displayName?: string
  mobile?: string
  clientType?: string
  nickname?: string
  phone?: string
  avatar?: string
  gender?: number
  birthday?: string
  /** 0 unverified, 1 pending, 2 approved, 3 rejected */
  certStatus?: number
  isNewUser?: boolean
  status?: number
  wxOpenidMini?: string
  wxOpenidApp?: string
  wxUnionid?: string
  wxNickname?: string
  wxAvatar?: string
}

export interface Session {
  /** empty when nobody is logged in */
  token: string
  /** ms; null: lasts until the server refuses it */
  expiresAt: number | null
  userInfo: AuthUserInfo | null
}

/**
 * Why a login does not hold. "logout" is only ever a reason to clear it, and "elsewhere" to forget it: another tab has
 * logged in or out.
 */
export type SessionProblem = 'missing' | 'local-expired' | 'server-expired' | 'logout' | 'elsewhere'

const readStoredToken = () => toText(readStorage(TOKEN_KEY))

export function readStoredSession(): Session {
  const token = readStoredToken()
  return {
    token,
    expiresAt: resolveTokenExpiry(token, readStorage(TOKEN_EXPIRES_AT_KEY)),
    userInfo: readStorage<AuthUserInfo>(USER_INFO_KEY),
  }
}

/** The login as this phone holds it. Pages read it through the user store. */
export const useSessionStore = defineStore('session', () => {
  const stored = readStoredSession()
  const token = ref(stored.token)
  const expiresAt = ref(stored.expiresAt)
  const userInfo = shallowRef(stored.userInfo)
  const loginCount = ref(0)
  const lastBuyerId = ref(toText(stored.userInfo?.userId) || toText(readStorage(LAST_BUYER_KEY)))
  /** Another buyer's, or from before a logout: what the app holds in memory is not for who is logged in now. */
  const isMemoryOfAnother = ref(false)
  /** as this tab last saw or left it; not always the one it holds, since storage may be full */
  let storedToken = stored.token

  function keepToken(newToken: string, explicitExpiry: number | null = null) {
    if (newToken !== token.value) loginCount.value++
    token.value = newToken
    expiresAt.value = resolveTokenExpiry(newToken, explicitExpiry)
    if (newToken) writeStorage(TOKEN_KEY, newToken)
    else removeStorage(TOKEN_KEY)
    if (expiresAt.value === null) removeStorage(TOKEN_EXPIRES_AT_KEY)
    else writeStorage(TOKEN_EXPIRES_AT_KEY, expiresAt.value)
    storedToken = readStoredToken()
  }

  function keepUser(user: AuthUserInfo | null) {
    userInfo.value = user
    if (user) {
      writeStorage(USER_INFO_KEY, user)
      lastBuyerId.value = toText(user.userId)
      writeStorage(LAST_BUYER_KEY, lastBuyerId.value)
    } else removeStorage(USER_INFO_KEY)
  }

  /** Before a login is taken, here or from another tab. */
  function greet(userId: string) {
    const isAwaited = toText(readStorage(LAST_BUYER_KEY)) === lastBuyerId.value && lastBuyerId.value === userId
    if (lastBuyerId.value && userId && !isAwaited) isMemoryOfAnother.value = true
  }

  return {
    token,
    expiresAt,
    userInfo,
    loginCount,
    greet,
    isMemoryOfAnother,
    /** Outlives the login: the pages that are open, and a way back to one of them, are this buyer's. */
    lastBuyerId,
    // Judged at every read: a computed value would go on saying yes after the login has run out.
    isLoggedIn: toRef(() => userInfo.value !== null && !isTokenExpired(token.value, expiresAt.value)),
    keepToken,
    keepUser,
    /** Takes over what another tab has stored. */
    follow(other: Session, isSameBuyer: boolean) {
      if (!isSameBuyer) loginCount.value++
      greet(toText(other.userInfo?.userId))
      token.value = other.token
      expiresAt.value = other.expiresAt
      userInfo.value = other.userInfo
      lastBuyerId.value = toText(other.userInfo?.userId) || lastBuyerId.value
      storedToken = other.token
    },
    isStoredLoginOurs: () => readStoredToken() === storedToken,
    drop() {
      keepToken('')
      keepUser(null)
    },
  }
})

/** The login as the app holds it; before the stores exist, as the phone keeps it. */
export function readSession(): Session {
  if (!getActivePinia()) return readStoredSession()
  const { token, expiresAt, userInfo } = useSessionStore()
  return { token, expiresAt, userInfo }
}

/** Whose pages are open: the buyer who is logged in, or was last. */
export const buyerOfPages = (): string =>
  getActivePinia() ? useSessionStore().lastBuyerId : toText(readStoredSession().userInfo?.userId)

/** False once he has logged out, or another buyer has logged in, here or in another tab. */
export const isBuyerAwaited = (): boolean =>
  buyerOfPages() !== '' && toText(readStorage(LAST_BUYER_KEY)) === buyerOfPages()

/** Another buyer has logged in: before a page opens for him, all that the app holds in memory has to go. */
export const needsNewStart = (): boolean => getActivePinia() !== undefined && useSessionStore().isMemoryOfAnother

/** Whether the app finds the login again after a new start: a full storage has not taken it. */
export function isLoginStored(): boolean {
  const { token, lastBuyerId } = useSessionStore()
  const stored = readStoredSession()
  return stored.token === token && toText(stored.userInfo?.userId) === lastBuyerId
}

/** Tells one login from the next. A token that another tab has renewed for the same buyer makes no new one. */
export const loginNumber = (): number => (getActivePinia() ? useSessionStore().loginCount : 0)

/** False once another tab has logged in or out: what is stored then belongs to that login. */
export const isStoredLoginOurs = (): boolean => !getActivePinia() || useSessionStore().isStoredLoginOurs()

const isSomebodyHere = (): boolean => !getActivePinia() || useSessionStore().userInfo !== null

/**
 * After a logout, and until the new start for another buyer, the pages of the last one go on: what they still hear is not
 * kept for who is here now.
 */
guardStorage((key, change) => {
  if (!BUYER_KEYS.includes(key)) return true
  if (change === 'write' && !VISITOR_KEYS.includes(key) && !isSomebodyHere()) return false
  return isStoredLoginOurs() && (key === USER_INFO_KEY || !needsNewStart())
})

export function getSessionProblem(): SessionProblem | undefined {
  const { token, expiresAt, userInfo } = readSession()
  if (!token || !userInfo) return 'missing'
  return isTokenExpired(token, expiresAt) ? 'local-expired' : undefined
}

export const isSessionValid = (): boolean => getSessionProblem() === undefined
