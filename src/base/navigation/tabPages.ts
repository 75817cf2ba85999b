import { guardPageAccess } from '@/base/login/loginGuard'
import { isSessionValid } from '@/base/login/session'
import { CART_PAGE, getCurrentPageUrl, HOME_PAGE, isPublicPage, toPagePath, USER_PAGE } from '@/base/pagePath'
import { readStorage, writeStorage } from '@/base/storage'
import { LAST_TAB_BAR_PATH_KEY, TAB_BAR_ENTRY_KEY } from '@/base/storageKeys'
import { toText } from '@/base/values'
import { now, timeSince } from '@/host/clock'
import { push, replace } from '@/host/pages'
import { isPageStackFull, isWebviewLimitError, logFailure, replaceAfterFailure } from './router'

/** In the order of the tab bar. */
export const TAB_PAGES: readonly string[] = [
  HOME_PAGE,
  '/pages/category/index',
  '/pages/assistant/index',
  CART_PAGE,
  USER_PAGE,
]
export const isTabPage = (url: string): boolean => TAB_PAGES.includes(toPagePath(url))

/** How a tab page was reached; its back control reads it once. */
export interface TabBarEntry {
  path: string
  source: 'tabbar' | 'programmatic'
  backUrl?: string
  backType?: 'navigateBack' | 'redirectTo' | 'navigateTo'
  /** ms */
  timestamp: number
}
type TabSwitch = Omit<TabBarEntry, 'path' | 'timestamp'>

const RECENT_SWITCH = 1000
let lastSwitch = { path: '', at: 0 }

/** The tab page that a switch of the last second leads to, "" without one. */
export const recentTabSwitchTarget = (): string => (timeSince(lastSwitch.at) <= RECENT_SWITCH ? lastSwitch.path : '')

/** False when the page needs a login first. The tab bar says that it was the tab bar. */
export function switchTabPage(path: string, entry?: TabSwitch): boolean {
  if (guardPageAccess(path)) return false
  lastSwitch = { path: toPagePath(path), at: now() }

  const current = getCurrentPageUrl()
  const fromInnerPage = current !== '' && !isTabPage(current)
  const inPlace = isTabPage(current) || isPageStackFull()
  const reached: TabSwitch | undefined =
    entry ?? (fromInnerPage ? { source: 'programmatic', backUrl: current, backType: 'navigateBack' } : undefined)

  const remember = (currentIsGone: boolean) => {
    if (!reached) return
    // a page that was replaced can't be gone back to, only opened again
    const back = currentIsGone && reached.source === 'programmatic' && reopening(reached, current)
    writeStorage(TAB_BAR_ENTRY_KEY, { ...reached, ...back, path, timestamp: now() })
  }
  remember(inPlace && fromInnerPage)
  writeStorage(LAST_TAB_BAR_PATH_KEY, toPagePath(path))

  const target = { url: path, duration: 0 }
  if (inPlace) {
    replace(target).catch(logFailure('switchTab(redirectTo)'))
  } else {
    push(target).catch((failure: unknown) => {
      if (!isWebviewLimitError(failure)) return logFailure('switchTab(navigateTo)')(failure)
      remember(true)
      return replaceAfterFailure(path, 'switchTab')
    })
  }
  return true
}

const reopening = ({ backUrl }: TabSwitch, current: string) =>
  ({ backType: 'redirectTo', backUrl: backUrl || current }) as const

let initialTabPath: string | undefined

/** The tab the app starts on: the last one, if the buyer may see it. */
export function getInitialTabPath(): string {
  if (initialTabPath === undefined) {
    const path = toPagePath(toText(readStorage(LAST_TAB_BAR_PATH_KEY)))
    initialTabPath = isTabPage(path) && (isPublicPage(path) || isSessionValid()) ? path : HOME_PAGE
  }
  return initialTabPath
}
