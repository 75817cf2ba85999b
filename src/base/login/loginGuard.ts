import { isPublicPage } from '@/base/pagePath'
import { addInterceptor, pages, routeBelow, type Interceptor } from '@/host/pages'
import { isAskedForLogin, leaveProtectedPage, promptLogin } from './authCoordinator'
import { clearSession } from './clearSession'
import { getSessionProblem, isSessionValid } from './session'

/** Asks for the login that a page needs; afterwards the buyer gets to that page. */
export function promptLoginForPage(url: string): void {
  const reason = getSessionProblem() ?? 'missing'
  if (reason === 'local-expired') clearSession(reason)
  void promptLogin({ reason, redirectUrl: url })
}

/**
 * True: the page needs a login that nobody holds, and the buyer is being asked for it. `redirectUrl` says where that
 * leads when it is another page.
 */
export function guardPageAccess(url: string, redirectUrl = url): boolean {
  if (!url || isPublicPage(url) || isSessionValid()) return false
  promptLoginForPage(redirectUrl)
  return true
}

const loginRouteInterceptor: Interceptor = {
  before: ({ url = '' }) => (guardPageAccess(url) ? false : undefined),
}

/** The buyer was asked for the login and does without: the pages that he has left open are not for whoever holds the phone. */
const backInterceptor: Interceptor = {
  before({ count = 1 }) {
    const isLast = pages().length === 1 // a reload may have taken away the one below
    const target = isLast ? routeBelow() : pages().slice(0, -count).slice(-1)[0]?.route
    if (!target || isPublicPage(target) || getSessionProblem() !== 'missing') return
    if (!isAskedForLogin()) void leaveProtectedPage(count) // else his answer decides
    return false
  },
}

/** Guards every way, whoever takes it. */
export function installLoginGuard(): void {
  addInterceptor('back', backInterceptor)
  for (const kind of ['push', 'replace', 'relaunch', 'switchTab'] as const) addInterceptor(kind, loginRouteInterceptor)
}
