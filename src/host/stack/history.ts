import { appConfig } from '@/config/app'
import { after } from '../clock'
import { tabStorage } from '../frame/tabStorage'
import { onPhone } from '../phone'
import { writeAddress } from './address'
import type { Page, PageEntry } from './page'
import { stack, topPage } from './stack'

// A phone has no address bar, and its back key does not ask the history.
const inBrowser = !onPhone

/** What the app keeps with each of its entries in the browser's history. */
interface EntryState {
  /** grows along the history */
  key: number
  isGround?: boolean
  /** the ground lies below: a back press from here arrives in the app */
  isOnGround?: boolean
  below?: PageEntry
  openers?: PageEntry[]
}

/** Links in a frame leave some engines' `history.state` empty or behind, so it counts at the start only. */
let here: Partial<EntryState> | null | undefined
const stateHere = (): Partial<EntryState> | null => (here === undefined ? history.state : here)

export const currentKey = (): number | undefined => stateHere()?.key

/** Above those of a document that the tab has shown before. */
let lastKey = Date.now()
const newKey = (): number => (lastKey = Math.max(lastKey, currentKey() ?? 0) + 1)

type PageState = Omit<EntryState, 'key' | 'isOnGround'>

function write(as: 'push' | 'replace', state: PageState, address?: string): void {
  const key = (as === 'replace' && currentKey()) || newKey()
  const isOnGround = stateHere()?.isOnGround || (as === 'push' && stateHere()?.isGround)
  here = { ...state, key, isOnGround }
  history[`${as}State`](here, '', address)
}

/** A phone has no address bar: this says where a new start was meant for. */
const START_KEY = 'start_address'
let phoneStart: string | undefined

function takePhoneStart(): string {
  const address = tabStorage.get(START_KEY) ?? '/'
  tabStorage.remove(START_KEY)
  return address
}

/** What the browser was asked to open. */
export const addressInBar = (): string =>
  inBrowser ? location.pathname + location.search : (phoneStart ??= takePhoneStart())

let travelling = false
let endStep = () => {}

/** False: nothing was heard of it, as of a step that only a frame has made. */
function step(way?: 'back' | 'forward'): Promise<boolean> {
  const { navigation } = window // older engines lack it
  return new Promise((resolve) => {
    endStep = () => resolve(true)
    const patience = navigation ? 1500 : 150
    // in two parts: on a busy phone the first may end before the news is read that has come meanwhile
    after(patience, () => after(patience, () => resolve(false)))
    if (!way) return
    if (!navigation) return history.go(way === 'back' ? -1 : 1)
    const { committed, finished } = navigation[way]() // passes over the entries of frames
    Promise.all([committed, finished]).catch(() => resolve(false)) // no entry there
  })
}

/** Step by step and never by count: links followed in frames put entries of their own between. */
async function travelTo(key: number | undefined): Promise<void> {
  if (!key || key === currentKey()) return
  travelling = true
  let mayBeLate = false
  // when the entry is gone, the current one takes its place
  for (let steps = history.length; steps > 0; steps--) {
    const at = currentKey() ?? Infinity
    if (at !== key) mayBeLate = !(await step(at > key ? 'back' : 'forward')) || mayBeLate
    else if (mayBeLate) mayBeLate = await step()
    else break
  }
  travelling = false
}

/** The browser's own name for the entry. */
export function nameDocument(): void {
  if (inBrowser) document.title = topPage()?.title.value || appConfig.name
}

/** From the ground on to what the browser showed before; without such a thing the last page stays, on the ground. */
export function leaveBrowser(): void {
  const page = topPage()
  if (page) page.entryKey = currentKey()
  history.back()
}

const entryOf = (page: Page): PageEntry => ({ address: writeAddress(page.route, page.query), key: page.entryKey })

/** A page whose query is secret can't be opened again from its address. Its entry knows the page that it lay over. */
export const entryBelow = (): PageEntry | undefined => stateHere()?.below

/** Who waited for an answer when a reload took all pages away, each opener's own below it. */
export const lostOpeners = (): PageEntry[] => stateHere()?.openers ?? []

/** Also for what was opened from there: the way to the page that waits leads through all of them. */
function openersOf(page: Page): PageEntry[] {
  const below = stack[stack.indexOf(page) - 1]
  if (!below || page.lostOpeners?.length) return page.lostOpeners ?? []
  const openers = openersOf(below)
  const isAwaited = page.forAnswer || openers.length > 0
  return isAwaited && !below.record.privateQuery ? [...openers, entryOf(below)] : []
}

function stateOf(page: Page): PageState {
  const below = page.record.privateQuery && stack[stack.indexOf(page) - 1]
  if (below) return { below: entryOf(below) }
  const openers = openersOf(page)
  return openers.length ? { openers } : {}
}

function writePage(as: 'push' | 'replace', page: Page): void {
  write(as, stateOf(page), writeAddress(page.route, page.record.privateQuery ? {} : page.query))
  page.entryKey = currentKey()
}

/** Makes the browser stand where the stack stands, after the stack has changed. */
export async function followStack(as: 'new entry' | 'own entry' = 'own entry'): Promise<void> {
  const page = topPage()
  if (!page || !inBrowser) return
  const isNew = as === 'new entry'
  await travelTo((isNew ? stack[stack.length - 2] : page)?.entryKey)
  writePage(isNew ? 'push' : 'replace', page)
  nameDocument()
}

/** Without it a back press leaves the document unheard. */
export const lacksGround = (): boolean => inBrowser && !stateHere()?.isOnGround

/**
 * The browser tells of no step that leaves the document. So an entry of the app lies below the first page's, and a back
 * press on the last page arrives here like any other: an open layer may want it. Only a tap can lay it: a browser's back
 * button passes over what a page has added to the history by itself, the pages that opened before the tap among it.
 */
export async function layGround(): Promise<void> {
  if (!lacksGround()) return
  await travelTo(stack[0]?.entryKey)
  write('replace', { isGround: true })
  for (const page of stack) writePage('push', page)
}

/** The document is loaded anew, with this page in the place of all that are open. */
export async function reloadAt(address: string): Promise<void> {
  if (inBrowser) {
    await travelTo(stack[0]?.entryKey)
    write('replace', {}, address)
  } else tabStorage.set(START_KEY, address)
  location.reload()
}

export interface BrowserMove {
  /** the entry that the browser shows now */
  key: number | undefined
  forward: boolean
  /** below the first page */
  toGround: boolean
}

/** Tells of moves that the buyer made with the browser's own buttons. */
export function onBrowserMove(fn: (move: BrowserMove) => void): void {
  window.addEventListener('popstate', ({ state }: { state: Partial<EntryState> | null }) => {
    here = state
    endStep()
    const key = currentKey()
    const expected = topPage()?.entryKey
    if (travelling || (key && key === expected)) return
    fn({ key, forward: (key ?? 0) > (expected ?? 0), toGround: state?.isGround === true })
  })
}
