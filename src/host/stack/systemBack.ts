import { callSafely } from '../callSafely'
import { pressLayerBack } from '../layers'
import { log } from '../log'
import { followStack, leaveBrowser, type BrowserMove } from './history'
import { back, navigateInTurn, openAddressInBar } from './navigation'
import { dropAwaited } from './pageFiles'
import { stack, topPage } from './stack'

/** An open layer answers the press first, then what lies in the page, a sheet say, then the page. True: it is used up. */
function pressTaken(): boolean {
  if (pressLayerBack()) return true
  const handlers = [...(topPage()?.handlers.systemBack ?? [])].reverse()
  return handlers.some((handler) => callSafely(() => handler(undefined)) === true)
}

/** The phone's back key or swipe. On the last page it leaves the app. */
export async function pressBack(leaveApp: () => unknown): Promise<void> {
  if (pressTaken()) return
  if (stack.length > 1) {
    await back().catch(() => {}) // two quick presses may find only one page to close
  } else if (!dropAwaited()) {
    await leaveApp()
  }
}

/** The browser has moved already when it tells: the stack follows, or brings the browser back. */
export async function followBrowser({ key, forward, toGround }: BrowserMove): Promise<void> {
  try {
    if (!forward && pressTaken()) return
    if (toGround && stack.length === 1) return dropAwaited() ? undefined : leaveBrowser()
    const depth = toGround ? 0 : stack.findIndex((page) => page.entryKey === key)
    if (depth >= 0) await back({ count: stack.length - 1 - depth })
    else await openAddressInBar()
  } catch (failure) {
    log('warn', '[host] the browser has moved, the page has not:', failure)
  } finally {
    await navigateInTurn(() => followStack())
  }
}
