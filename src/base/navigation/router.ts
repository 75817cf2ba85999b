import { guardPageAccess } from '@/base/login/loginGuard'
import { buildPageUrl, getCurrentPageUrl, HOME_PAGE, isPublicPage, toPagePath, type PageQuery } from '@/base/pagePath'
import { after } from '@/host/clock'
import { log } from '@/host/log'
import { back, pages, push, relaunch, replace, type PushOptions } from '@/host/pages'

/** Ways between pages. They never fail; what went wrong is logged. */

const STACK_LIMIT = 10
/** What is opened for an answer, and from there, lies on top of as many pages as there are: one of them is waiting. */
export const isPageStackFull = (): boolean => pages().length >= STACK_LIMIT && !pages().some((page) => page.forAnswer)

const textOf = (failure: unknown) => (failure instanceof Error ? failure.message : String(failure))
const isLockedError = (failure: unknown) => /navigateTo:fail.*locked/i.test(textOf(failure))
export const isWebviewLimitError = (failure: unknown): boolean =>
  textOf(failure).includes('webview count limit exceeded')

export const logFailure =
  (name: string) =>
  (failure: unknown): void =>
    log('error', `[router] ${name} 失败:`, failure)

const LOCKED_RETRY_DELAY = 360

export const replaceAfterFailure = async (url: string, method: string): Promise<void> => {
  await replace({ url }).catch(logFailure(`${method}(redirectTo)`))
}

async function pushPage(o: PushOptions, retry = true): Promise<void> {
  try {
    await push(o)
  } catch (failure) {
    if (isWebviewLimitError(failure)) return replaceAfterFailure(o.url, 'navigateTo')
    if (!retry || !isLockedError(failure)) return logFailure('navigateTo')(failure)
    await new Promise<void>((resolve) => after(LOCKED_RETRY_DELAY, resolve))
    // a double tap: the first one may have opened the page meanwhile
    if (toPagePath(getCurrentPageUrl()) !== toPagePath(o.url)) await pushPage(o, false)
  }
}

/** `events` hears what the opened page posts to its opener. */
export async function openPage(path: string, query?: PageQuery, events?: PushOptions['events']): Promise<void> {
  const url = buildPageUrl(path, query)
  const opener = getCurrentPageUrl()
  // the login takes a buyer's own page away, and nobody would wait for the answer
  if (guardPageAccess(url, events && !isPublicPage(opener) ? opener : url)) return
  await (isPageStackFull() && !events ? replaceAfterFailure(url, 'navigateTo') : pushPage({ url, events }))
}

export async function replacePage(path: string, query?: PageQuery): Promise<void> {
  const url = buildPageUrl(path, query)
  if (!guardPageAccess(url)) await replace({ url }).catch(logFailure('redirectTo'))
}

export async function relaunchPage(path: string, query?: PageQuery): Promise<void> {
  const url = buildPageUrl(path, query)
  if (!guardPageAccess(url)) await relaunch({ url }).catch(logFailure('reLaunch'))
}

/** Where nothing lies below, back is home. `isWanted` is asked once the navigations before it are through. */
export async function goBack(count = 1, isWanted?: () => boolean): Promise<void> {
  await back({ count, isWanted }).catch((failure: unknown) =>
    textOf(failure).includes('first page') ? relaunchPage(HOME_PAGE) : logFailure('navigateBack')(failure),
  )
}
