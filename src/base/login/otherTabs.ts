import {
  buildPageUrl,
  getCurrentPageUrl,
  HOME_PAGE,
  isLoginPage,
  isPublicPage,
  LOGIN_PAGE,
  resolveLoginTarget,
} from '@/base/pagePath'
import { TOKEN_KEY } from '@/base/storageKeys'
import { toText } from '@/base/values'
import { onAppShow } from '@/host/appLife'
import { after } from '@/host/clock'
import { log } from '@/host/log'
import { relaunch, replace } from '@/host/pages'
import { onStorageChange } from '@/host/storage'
import { forgetLoginMemory } from './buyerMemory'
import { isBuyerAwaited, isStoredLoginOurs, readStoredSession, useSessionStore } from './session'

/** Another tab writes a login in several steps, each an event of its own. */
const SETTLING = 50

/**
 * Tabs of one browser share the login. When another one has logged in or out, this one goes along: for the same buyer
 * it takes the new token and nothing else changes. After a login that has ended by itself it waits for its buyer on the
 * login page: the other tab has told him. Else it starts anew, at home if its pages showed a buyer's things. The answer
 * says whether there was anything to follow.
 */
export function followOtherTabs(): boolean {
  if (isStoredLoginOurs()) return false
  const session = useSessionStore()
  const stored = readStoredSession()
  const buyer = toText(session.userInfo?.userId)
  const isSameBuyer = buyer !== '' && buyer === toText(stored.userInfo?.userId)
  const hasEnded = buyer !== '' && !stored.token && isBuyerAwaited()
  if (!isSameBuyer) forgetLoginMemory(hasEnded ? 'server-expired' : 'elsewhere')
  session.follow(stored, isSameBuyer)
  if (!isSameBuyer) {
    const start = hasEnded ? awaitBuyer() : startAnew(buyer !== '')
    start.catch((failure: unknown) => log('error', '[auth] 登录变更后刷新页面失败:', failure))
  }
  return true
}

async function awaitBuyer(): Promise<void> {
  const page = getCurrentPageUrl()
  if (isPublicPage(page)) return
  await replace({ url: buildPageUrl(LOGIN_PAGE, { redirect: resolveLoginTarget(page) }), setsAside: true })
}

async function startAnew(showedBuyer: boolean): Promise<void> {
  const page = getCurrentPageUrl()
  if (showedBuyer) await relaunch({ url: HOME_PAGE })
  else if (!isLoginPage(page)) await replace({ url: page || HOME_PAGE }) // the login pages lead on by themselves
}

export function installSharedLogin(): void {
  let cancel = () => {}
  onStorageChange((key) => {
    if (key !== null && key !== TOKEN_KEY) return
    cancel()
    cancel = after(SETTLING, followOtherTabs)
  })
  onAppShow(() => void followOtherTabs()) // a tab that the browser had put to sleep hears of nothing
}
