import { getCurrentPageUrl, HOME_PAGE } from '@/base/pagePath'
import { TOKEN_KEY } from '@/base/storageKeys'
import { toText } from '@/base/values'
import { onAppShow } from '@/host/appLife'
import { after } from '@/host/clock'
import { log } from '@/host/log'
import { relaunch, replace } from '@/host/pages'
import { onStorageChange } from '@/host/storage'
import { forgetLoginMemory } from './buyerMemory'
import { isStoredLoginOurs, readStoredSession, useSessionStore } from './session'

/** Another tab writes a login in several steps, each an event of its own. */
const SETTLING = 50

/**
 * Tabs of one browser share the login. When another one has logged in or out, this one goes along: for the same buyer
 * it takes the new token and nothing else changes. Else it starts anew, at home if its pages showed a buyer's things.
 * The answer says whether there was anything to follow.
 */
export function followOtherTabs(): boolean {
  if (isStoredLoginOurs()) return false
  const session = useSessionStore()
  const stored = readStoredSession()
  const buyer = toText(session.userInfo?.userId)
  const isSameBuyer = buyer !== '' && buyer === toText(stored.userInfo?.userId)
  if (!isSameBuyer) forgetLoginMemory('elsewhere')
  session.follow(stored, isSameBuyer)
  if (!isSameBuyer) {
    const start = buyer ? relaunch({ url: HOME_PAGE }) : replace({ url: getCurrentPageUrl() || HOME_PAGE })
    start.catch((failure: unknown) => log('error', '[auth] 登录变更后刷新页面失败:', failure))
  }
  return true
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
