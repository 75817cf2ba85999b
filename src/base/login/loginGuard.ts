import { isPublicPage } from '@/base/pagePath'
import { addInterceptor, type Interceptor } from '@/host/pages'
import { promptLogin } from './authCoordinator'
import { clearSession } from './clearSession'
import { getSessionProblem, isSessionValid } from './session'

/** Asks for the login that a page needs; afterwards the buyer gets to that page. */
export function promptLoginForPage(url: string): void {
  const reason = getSessionProblem() ?? 'missing'
  if (reason === 'local-expired') clearSession(reason)
  void promptLogin({ reason, redirectUrl: url })
}

/** True: the page needs a login that nobody holds, and the buyer is being asked for it. */
export function guardPageAccess(url: string): boolean {
  if (!url || isPublicPage(url) || isSessionValid()) return false
  promptLoginForPage(url)
  return true
}

const loginRouteInterceptor: Interceptor = {
  before: ({ url = '' }) => (guardPageAccess(url) ? false : undefined),
}

/** Guards every way forward, whoever takes it. */
export function installLoginGuard(): void {
  for (const kind of ['push', 'replace', 'relaunch', 'switchTab'] as const) addInterceptor(kind, loginRouteInterceptor)
}
