import { appConfig } from '@/config/app'
import { onPhone } from '../phone'
import { writeAddress } from './address'
import type { Page, PageEntry } from './page'
import { stack, topPage } from './stack'

// A phone has no address bar, and its back key does not ask the history.
const inBrowser = !onPhone

/** Missing in older engines: there the address is right, but the entries of closed pages stay behind. */
const navigation = (): Navigation | undefined => window.navigation

export const currentKey = (): string | undefined => navigation()?.currentEntry?.key

/** What the browser was asked to open. */
export const addressInBar = (): string => (inBrowser ? location.pathname + location.search : '/')

let travelling = false

/** Found by key and never by count: links followed in frames put entries of their own between. */
async function travelTo(key: string | undefined): Promise<void> {
  if (!key || key === currentKey()) return
  travelling = true
  try {
    await navigation()?.traverseTo(key).finished
  } catch {
    // the entry is gone: the current one takes its place
  } finally {
    travelling = false
  }
}

/** The browser's own name for the entry. */
export function nameDocument(): void {
  if (inBrowser) document.title = topPage()?.title.value || appConfig.name
}

/**
 * The browser tells of no step that leaves the document. So an entry of the app lies below the first page's, and a back
 * press on the last page arrives here like any other: an open layer may want it.
 */
const GROUND = 'ground'

/** Once at the start, when the first page has its address. After a reload the entry is there. */
export function layGround(): void {
  const page = topPage()
  if (!page || !inBrowser || history.state) return
  history.replaceState(GROUND, '')
  history.pushState('page', '')
  page.entryKey = currentKey()
}

/** From the ground on to what the browser showed before; without such a thing the last page stays, on the ground. */
export function leaveBrowser(): void {
  const page = topPage()
  if (page) page.entryKey = currentKey()
  history.back()
}

const entryOf = (page: Page): PageEntry => ({ address: writeAddress(page.route, page.query), key: page.entryKey })

/** A page whose query is secret can't be opened again from its address. Its entry knows the page that it lay over. */
export const entryBelow = (): PageEntry | undefined => history.state?.below

/** Who waited for an answer when a reload took all pages away, each opener's own below it. */
export const lostOpeners = (): PageEntry[] => history.state?.openers ?? []

/** Also for what was opened from there: the way to the page that waits leads through all of them. */
function openersOf(page: Page): PageEntry[] {
  const below = stack[stack.indexOf(page) - 1]
  if (!below || page.lostOpeners?.length) return page.lostOpeners ?? []
  const openers = openersOf(below)
  const isAwaited = page.forAnswer || openers.length > 0
  return isAwaited && !below.record.privateQuery ? [...openers, entryOf(below)] : []
}

function stateOf(page: Page): unknown {
  const below = page.record.privateQuery && stack[stack.length - 2]
  if (below) return { below: entryOf(below) }
  const openers = openersOf(page)
  return openers.length ? { openers } : 'page'
}

/** Makes the browser stand where the stack stands, after the stack has changed. */
export async function followStack(as: 'new entry' | 'own entry' = 'own entry'): Promise<void> {
  const page = topPage()
  if (!page || !inBrowser) return
  const isNew = as === 'new entry'
  await travelTo((isNew ? stack[stack.length - 2] : page)?.entryKey)
  const address = writeAddress(page.route, page.record.privateQuery ? {} : page.query)
  if (isNew) history.pushState(stateOf(page), '', address)
  else history.replaceState(history.state && stateOf(page), '', address)
  page.entryKey = currentKey()
  nameDocument()
}

const position = (key: string | undefined): number =>
  navigation()
    ?.entries()
    .find((entry) => entry.key === key)?.index ?? -1

export interface BrowserMove {
  /** the entry that the browser shows now */
  key: string | undefined
  forward: boolean
  /** below the first page */
  toGround: boolean
}

/** Tells of moves that the buyer made with the browser's own buttons. */
export function onBrowserMove(fn: (move: BrowserMove) => void): void {
  window.addEventListener('popstate', ({ state }) => {
    const key = currentKey()
    const expected = topPage()?.entryKey
    if (travelling || (key && key === expected)) return
    fn({ key, forward: position(key) > position(expected), toGround: state === GROUND })
  })
}
