import { resetPaginationPrefix } from '@/base/lists/paginationState'
import { resetPageStatePrefix } from '@/base/navigation/pageState'
import { HOME_PAGE, isLoginPage, isPublicPage, pageUrlOf } from '@/base/pagePath'
import { removeStorage } from '@/base/storage'
import { LAST_TAB_BAR_PATH_KEY } from '@/base/storageKeys'
import { log } from '@/host/log'
import { addInterceptor, pages, relaunch, restart, routeBelow, type Interceptor } from '@/host/pages'
import { isAskedForLogin, leaveProtectedPage, promptLogin } from './authCoordinator'
import { clearSession } from './clearSession'
import { getSessionProblem, isLoginStored, isSessionValid, needsNewStart, useSessionStore } from './session'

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

/** A page that needs a login shows things of the buyer whose login it was. */
const isPrivate = (url: string) => !isPublicPage(url) && !isLoginPage(url)

/** Where storage is full a new start would lose the login: then all pages close, and what they have kept goes. */
function startWithoutStorage(start: { url: string }): Promise<unknown> {
  useSessionStore().isMemoryOfAnother = false
  resetPageStatePrefix('')
  resetPaginationPrefix('')
  return relaunch(start)
}

/**
 * After another buyer's login the first way to any page is a new start there: no memory and no answer on its way
 * outlives that. Nobody gets to another buyer's pages, nor to one whose address names his order, payment or address.
 */
const newStartInterceptor: Interceptor = {
  before({ url, count = 1 }) {
    if (!needsNewStart()) return
    const stack = pages()
    const [below] = stack.slice(0, -count).slice(-1)
    const target = url ?? (below ? pageUrlOf(below) : HOME_PAGE)
    const isOthers = (isPrivate(target) && target.includes('?')) || stack.some(({ route }) => isPrivate(route))
    if (isOthers) removeStorage(LAST_TAB_BAR_PATH_KEY) // else the app opens on the last buyer's tab
    const start = isLoginStored() ? restart : startWithoutStorage
    start({ url: isOthers ? HOME_PAGE : target }).catch((failure: unknown) =>
      log('error', '[auth] 登录变更后重新启动失败:', failure),
    )
    return false
  },
}

/** Guards every way, whoever takes it. */
export function installLoginGuard(): void {
  for (const kind of ['push', 'replace', 'relaunch', 'back'] as const) addInterceptor(kind, newStartInterceptor)
  addInterceptor('back', backInterceptor)
  for (const kind of ['push', 'replace', 'relaunch', 'switchTab'] as const) addInterceptor(kind, loginRouteInterceptor)
}
