import { oneAtATime } from '@/base/lateAnswers'
import {
  buildPageUrl,
  getCurrentPageUrl,
  HOME_PAGE,
  isLoginPage,
  isPublicPage,
  LOGIN_PAGE,
  resolveLoginTarget,
} from '@/base/pagePath'
import { after } from '@/host/clock'
import { log } from '@/host/log'
import { back, pages, push, relaunch, replace } from '@/host/pages'
import { modal } from '@/host/ui'
import { clearSession } from './clearSession'
import { followOtherTabs } from './otherTabs'
import { isSessionValid, readSession, type SessionProblem } from './session'

export interface LoginPrompt {
  reason: SessionProblem
  /** the page to return to after the login, the one on top when the buyer answers if absent */
  redirectUrl?: string
}

let promptsAnswered = 0
let isPromptOpen = false
export const isAskedForLogin = (): boolean => isPromptOpen

/** Take it when a request leaves: it tells whether the buyer has answered a login prompt since. */
export function watchLoginPrompt(): () => boolean {
  const before = promptsAnswered
  return () => promptsAnswered > before
}

/** Asks the buyer to log in. While the question is open every caller shares it. */
export const promptLogin = oneAtATime(async ({ reason, redirectUrl }: LoginPrompt): Promise<'confirm' | 'cancel'> => {
  if (openingLogin || isLoginPage(getCurrentPageUrl())) return 'cancel'
  const expired = reason === 'server-expired' || reason === 'local-expired'
  isPromptOpen = true
  try {
    const answer = await modal({
      title: expired ? '登录已失效' : '登录提示',
      content: expired ? '当前登录状态已失效，请重新登录' : '该功能需要登录，登录后可继续操作',
      confirmText: expired ? '重新登录' : '去登录',
      cancelText: '暂不',
    }).finally(() => (isPromptOpen = false))
    promptsAnswered++
    if (answer.confirm) {
      redirectToLogin(redirectUrl)
      return 'confirm'
    }
  } catch (failure) {
    log('error', '[auth] 登录提示弹窗异常:', failure)
  }
  await leaveProtectedPage()
  return 'cancel'
})

/** Without a login a protected page has nothing to show: back to the nearest page that has, past `atLeast` pages. */
export async function leaveProtectedPage(atLeast = 0): Promise<void> {
  const stack = pages()
  const count = [...stack].reverse().findIndex((page, depth) => depth >= atLeast && isPublicPage(page.route))
  if (count === 0 || stack.length === 0) return
  try {
    await (count > 0 ? back({ count }) : relaunch({ url: HOME_PAGE }))
  } catch (failure) {
    log('error', '[auth] 离开受限页面失败:', failure)
  }
}

/** A login page that doesn't arrive within this time no longer blocks the next try. */
const LOGIN_NAVIGATION_LIMIT = 3000
let loginNavigationPending = false
/** Until it has arrived or failed, however long its file takes: a question would come to lie over it. */
let openingLogin: Promise<void> | undefined

/** Opens the login page, unless it is there already, or the buyer is just being asked whether he wants it. */
export function redirectToLogin(redirect?: string): boolean {
  const current = getCurrentPageUrl()
  if (isPromptOpen || loginNavigationPending || isLoginPage(current)) return false
  const url = buildPageUrl(LOGIN_PAGE, { redirect: resolveLoginTarget(redirect) })
  loginNavigationPending = true
  const cancelLimit = after(LOGIN_NAVIGATION_LIMIT, () => {
    loginNavigationPending = false
  })
  const opening = openLoginPage(url, current !== '' && !isPublicPage(current)).finally(() => {
    cancelLimit()
    loginNavigationPending = false
    if (openingLogin === opening) openingLogin = undefined
  })
  openingLogin = opening
  return true
}

async function openLoginPage(url: string, inPlace: boolean): Promise<void> {
  try {
    await (inPlace ? replace({ url, setsAside: true }) : push({ url }))
  } catch (failure) {
    log('error', '[auth] 登录页跳转异常:', failure)
    await relaunch({ url }).catch((last: unknown) => log('error', '[auth] 登录页兜底跳转异常:', last))
  }
}

const endSession = oneAtATime(async (reason: SessionProblem): Promise<void> => {
  await null // the failed request rejects first, while its page still is as it was
  clearSession(reason)
  await promptLogin({ reason })
})

/**
 * A request came back saying that its login is gone. However many do, the login is cleared once and the buyer is
 * asked once. It is no news when that login has been cleared or replaced, or when the buyer has logged in since.
 */
export async function handleSessionExpired(hadToken: boolean, requestToken = ''): Promise<void> {
  followOtherTabs()
  const isKnown = hadToken ? readSession().token !== requestToken : isSessionValid()
  if (!isKnown) await endSession(hadToken ? 'server-expired' : 'missing')
}
