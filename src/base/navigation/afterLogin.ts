import { needsNewStart } from '@/base/login/session'
import { HOME_PAGE, isLoginPage, isReturnTarget, pageUrlOf, toPagePath } from '@/base/pagePath'
import { writeStorage } from '@/base/storage'
import { LAST_TAB_BAR_PATH_KEY } from '@/base/storageKeys'
import { log } from '@/host/log'
import { back, isSetAside, pages, replace } from '@/host/pages'
import { relaunchPage } from './router'
import { isTabPage } from './tabPages'

let returning = false

/** Back to the page that asked for the login, with nothing left of the login pages. */
export async function navigateAfterLogin(target: string): Promise<void> {
  const url = target.trim()
  if (!isReturnTarget(url)) return relaunchPage(HOME_PAGE)
  if (isTabPage(url)) {
    writeStorage(LAST_TAB_BAR_PATH_KEY, toPagePath(url))
    const below = pages()[belowLoginPages()]
    const isThere = isSetAside(url) || (below && pageUrlOf(below) === url)
    if (!isThere) return relaunchPage(url)
  }
  if (needsNewStart()) return relaunchPage(url) // in one step, which the login guard makes a new start
  if (returning) return
  returning = true
  let step = '清理登录页面栈'
  try {
    const isThere = await leaveLoginPages(url)
    step = '登录后回跳'
    if (!isThere) await replace({ url })
  } catch (failure) {
    log('error', `[router] ${step}失败，返回首页:`, failure)
    await relaunchPage(HOME_PAGE)
  } finally {
    returning = false
  }
}

/** Where the page stands in the stack that the login pages lie on, -1 for none. */
function belowLoginPages(): number {
  const stack = pages()
  let top = stack.length - 1
  while (top >= 0 && isLoginPage(stack[top]?.route ?? '')) top--
  return top
}

/**
 * Back to the page that asked for the login, when it still lies below: what the buyer has chosen there stays. Answers
 * whether it does. Else back to the first login page, whose place the target takes.
 */
async function leaveLoginPages(url: string): Promise<boolean> {
  const stack = pages()
  const top = belowLoginPages()
  const below = stack[top]
  const isThere = below !== undefined && pageUrlOf(below) === url
  const count = stack.length - 1 - (isThere ? top : top + 1)
  if (count > 0) await back({ count, duration: 0 })
  return isThere
}
