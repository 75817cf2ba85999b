import { getCurrentScope, onScopeDispose } from 'vue'
import { callSafely } from './callSafely'
import { after, nextTurn } from './clock'
import { setBackground } from './stack/stack'

export interface LaunchOptions {
  path: string
  query: Record<string, string>
  scene?: string | number
}

type Handler = (options?: LaunchOptions) => void
const handlers = { show: new Set<Handler>(), hide: new Set<Handler>() }
const launchHandlers = new Set<(options: LaunchOptions) => void>()

function listen<T>(list: Set<T>, handler: T): void {
  list.add(handler)
  if (getCurrentScope()) onScopeDispose(() => list.delete(handler))
}

export const onAppLaunch = (fn: (options: LaunchOptions) => void): void => listen(launchHandlers, fn)
export const onAppShow = (fn: Handler): void => listen(handlers.show, fn)
export const onAppHide = (fn: () => void): void => listen(handlers.hide, fn)

const callAll = (list: Set<Handler>, options?: LaunchOptions) =>
  [...list].forEach((handler) => callSafely(() => handler(options)))

export function launchApp(options: LaunchOptions): void {
  for (const handler of [...launchHandlers]) callSafely(() => handler(options))
  callAll(handlers.show, options)
}

let hidden = false

export function hideApp(): void {
  hidden = true
  setBackground(true)
  callAll(handlers.hide)
}

/** The top page comes after what the handlers put off to the next turn: the login guard may send it away. */
export function showApp(options?: LaunchOptions): void {
  hidden = false
  callAll(handlers.show, options)
  nextTurn(() => {
    if (!hidden) setBackground(false)
  })
}

let dialogs = 0

/** What the phone reports. The host's own dialogs may cover the whole screen, but the buyer has not left the app. */
export function reportVisible(visible: boolean): void {
  if (visible !== hidden || dialogs > 0) return
  if (visible) showApp()
  else hideApp()
}

/** ms that the phone may take to bring the app back from a dialog */
const RETURN = 1000

/** Around a dialog of the system: chooser, camera, scanner, viewer, permission question. */
export async function whileDialog<T>(dialog: () => Promise<T>): Promise<T> {
  dialogs++
  try {
    return await dialog()
  } finally {
    dialogs--
    after(RETURN, () => document.hidden && reportVisible(false)) // the buyer has left the app from there
  }
}
