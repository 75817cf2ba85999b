import { HOME_PAGE, isLoginPage, isValidPagePath, pageUrlOf, toPagePath } from '@/base/pagePath'
import { writeStorage } from '@/base/storage'
import { LAST_TAB_BAR_PATH_KEY } from '@/base/storageKeys'
import { log } from '@/host/log'
import { back, pages, replace } from '@/host/pages'
import { relaunchPage } from './router'
import { isTabPage } from './tabPages'

let returning = false

/** Back to the page that asked for the login, with nothing left of the login pages. */
export async function navigateAfterLogin(target: string): Promise<void> {
  const url = target.trim()
  if (!isValidPagePath(url) || isLoginPage(url)) return relaunchPage(HOME_PAGE)
  if (isTabPage(url)) {
    writeStorage(LAST_TAB_BAR_PATH_KEY, toPagePath(url))
    return relaunchPage(url)
  }
  if (returning) return
  returning = true
  let step = '清理登录页面栈'
  try {
    await leaveLoginPages(url)
    step = '登录后回跳'
    await replace({ url })
  } catch (failure) {
    log('error', `[router] ${step}失败，返回首页:`, failure)
    await relaunchPage(HOME_PAGE)
  } finally {
    returning = false
  }
}

/**
 * Back to the page that the target replaces: the first login page, or the page that asked for the login when it still
 * lies below. Otherwise "back" would show the buyer the same page twice.
 */
async function leaveLoginPages(url: string): Promise<void> {
  const stack = pages()
  let top = stack.length - 1
  while (top >= 0 && isLoginPage(stack[top]?.route ?? '')) top--
  const below = stack[top]
  const kept = below && pageUrlOf(below) === url ? top : top + 1
  const count = stack.length - 1 - kept
  if (count > 0) await back({ count, duration: 0 })
}
