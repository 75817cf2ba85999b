import { storeToRefs } from 'pinia'
import { ref } from 'vue'
import { analytics } from '@/analytics'
import { newestWins, waitBriefly } from '@/base/lateAnswers'
import { isHandledAuthError } from '@/base/login/authError'
import { clearSession } from '@/base/login/clearSession'
import type { AuthUserInfo } from '@/base/login/session'
import { expiresInToTimestamp } from '@/base/login/tokenExpiry'
import { toHttps } from '@/base/media/toHttps'
import { invalidatePageRefresh } from '@/base/navigation/refreshGate'
import { relaunchPage } from '@/base/navigation/router'
import { getCurrentPageUrl, LOGIN_PAGE, USER_PAGE } from '@/base/pagePath'
import { resolveClientPlatform } from '@/base/request/clientPlatform'
import { quiet, type RequestOptions } from '@/base/request/request'
import { isMobilePhone, isSmsCode } from '@/base/validation'
import { after } from '@/host/clock'
import { log } from '@/host/log'
import { toast, type ToastOptions } from '@/host/ui'
import { useUserStore } from '@/shared/account/userStore'
import { loginBySmsCode, requestSmsCode, type LoginInfo, type SmsCodeResult } from './auth'
import { getBuyerProfileContext, type BuyerProfileContext } from './profile'
import { forgetPromoter, readPromoterUserId } from './promoter'

const LOGOUT_PAUSE = 1500

/** One login at a time in the whole app, its profile included. */
const authLoading = ref(false)

/** The profile that a login no longer waits for may come after a newer one. */
const contextLoads = newestWins()

function profilePatch(context: BuyerProfileContext): Partial<AuthUserInfo> {
  const { nickname, phone, userType, gender, birthday, certStatus, isNewUser, status } = context
  const { wxOpenidMini, wxOpenidApp, wxUnionid, wxNickname } = context
  return {
    userId: context.buyerId || undefined,
    displayName: nickname,
    nickname,
    mobile: phone,
    phone,
    userType,
    avatar: toHttps(context.avatar),
    gender,
    birthday,
    certStatus,
    isNewUser,
    status,
    wxOpenidMini,
    wxOpenidApp,
    wxUnionid,
    wxNickname,
    wxAvatar: toHttps(context.wxAvatar),
  }
}

const firstFilled = (...texts: (string | undefined)[]): string => texts.find(Boolean) ?? ''

/** Each name of the buyer fills the other, and what the patch leaves out stays as it was. */
export function mergeAuthUserInfo(stored: AuthUserInfo | null, patch: Partial<AuthUserInfo>): AuthUserInfo {
  const given = Object.fromEntries(Object.entries(patch).filter(([, value]) => value !== undefined))
  return {
    ...stored,
    ...given,
    userId: patch.userId ?? stored?.userId ?? '',
    username: firstFilled(patch.username, stored?.username) || (patch.userId ? `buyer_${patch.userId}` : ''),
    displayName: firstFilled(patch.displayName, patch.nickname, stored?.displayName, stored?.nickname),
    nickname: firstFilled(patch.nickname, patch.displayName, stored?.nickname, stored?.displayName),
    mobile: firstFilled(patch.mobile, patch.phone, stored?.mobile, stored?.phone),
    phone: firstFilled(patch.phone, patch.mobile, stored?.phone, stored?.mobile),
    userType: patch.userType ?? stored?.userType ?? 2,
    clientType: firstFilled(patch.clientType, stored?.clientType) || resolveClientPlatform(),
  }
}

/** The buyer as a login's answer tells; the profile adds the rest. */
export const toAuthUserInfo = ({
  userId,
  username,
  displayName,
  mobile,
  userType,
  clientType,
}: LoginInfo): AuthUserInfo => mergeAuthUserInfo(null, { userId, username, displayName, mobile, userType, clientType })

/** The one place where a buyer becomes logged in, and is logged out by choice. */
export function useAuth() {
  const store = useUserStore()
  const { userInfo: user, isLoggedIn } = storeToRefs(store)

  /** Null when no code was sent; the buyer has been told why. */
  async function sendBuyerSmsCode(phone: string): Promise<SmsCodeResult | null> {
    if (!isMobilePhone(phone)) {
      toast({ title: '请输入正确的手机号' })
      return null
    }
    try {
      const sent = await requestSmsCode(phone)
      log('log', '[useAuth] 验证码已发送，有效期:', `${sent.expireSeconds}秒`)
      toast({ title: '验证码已发送', icon: 'success' })
      return sent
    } catch (failure) {
      log('error', '[useAuth] 发送验证码失败:', failure)
      return null
    }
  }

  /** Takes the buyer's own profile into the login. An answer for an earlier login changes nothing. */
  async function refreshBuyerContext(options?: RequestOptions): Promise<AuthUserInfo | null> {
    const isNewest = contextLoads.start()
    const context = await getBuyerProfileContext(options)
    if (isNewest()) store.setUser(mergeAuthUserInfo(store.userInfo, profilePatch(context)))
    return store.userInfo
  }

  function completeLogin(info: LoginInfo): void {
    if (store.token) clearSession('local-expired') // the pages still hold what they showed the one before
    store.setSession({
      token: info.token,
      expiresAt: expiresInToTimestamp(info.expiresIn),
      userInfo: toAuthUserInfo(info),
    })
    forgetPromoter()
    invalidatePageRefresh(USER_PAGE)
    analytics.identify(info.userId, { user_type: info.userType })
  }

  async function logIn(phone: string, verifyCode: string): Promise<boolean> {
    const clientType = resolveClientPlatform()
    const promoterUserId = readPromoterUserId() ?? undefined
    completeLogin(await loginBySmsCode({ phone, verifyCode, clientType, promoterUserId }))
    try {
      await waitBriefly(refreshBuyerContext(quiet))
    } catch (failure) {
      log('error', '[useAuth] 登录后刷新买家上下文失败:', failure)
      if (isHandledAuthError(failure)) throw failure // the login has ended again
    }
    return true
  }

  /** False when nobody was logged in; the buyer has been told why. */
  async function buyerPhoneLogin(phone: string, verifyCode: string): Promise<boolean> {
    if (authLoading.value) return false
    const problem = !isMobilePhone(phone) ? '请输入正确的手机号' : !isSmsCode(verifyCode) ? '请输入6位验证码' : ''
    if (problem) {
      toast({ title: problem })
      return false
    }
    authLoading.value = true
    try {
      return await logIn(phone, verifyCode)
    } catch (failure) {
      log('error', '[useAuth] 买家手机号登录失败:', failure)
      return false
    } finally {
      authLoading.value = false
    }
  }

  /** The phone's part of it; the server has been told. */
  function logout({ duration = LOGOUT_PAUSE, ...farewell }: ToastOptions = { title: '已退出登录' }): void {
    clearSession('logout')
    toast({ ...farewell, duration })
    const page = getCurrentPageUrl()
    after(duration, () => {
      if (getCurrentPageUrl() === page) void relaunchPage(LOGIN_PAGE) // else the buyer has gone on as a visitor
    })
  }

  return {
    user,
    isLoggedIn,
    isLoading: authLoading,
    sendBuyerSmsCode,
    buyerPhoneLogin,
    refreshBuyerContext,
    logout,
  }
}
