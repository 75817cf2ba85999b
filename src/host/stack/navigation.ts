import { nextTick } from 'vue'
import { after, inPause, nextPicture, nextTurn } from '../clock'
import { hostError } from '../error'
import { reportFirstPicture } from '../firstPicture'
import { log } from '../log'
import { readAddress, writeAddress, type PageAddress } from './address'
import { createChannel, type ChannelEvents, type EventChannel } from './channel'
import type { PageContent } from './content'
import {
  addressInBar,
  currentKey,
  entryBelow,
  followStack,
  lacksGround,
  layGround,
  lostOpeners,
  nameDocument,
  reloadAt,
} from './history'
import { intercept } from './interceptors'
import { createPage, tell, type Page, type PageEntry, type RouteRecord } from './page'
import { awaitContent, contentAtHand, dropAwaited, fetchAhead, fetchContent, isAwaited } from './pageFiles'
import { storageWritten } from '../storage'
import { hideTopPage, showTopPage, stack, topPage } from './stack'
import { endLaunchScreen, StartFailure } from './startFailure'
import { mountPage } from './view'

export interface PushOptions {
  url: string
  /** what the opener wants to hear: the page is opened for an answer */
  events?: ChannelEvents
  /** ms, 0 for none */
  duration?: number
}
export interface NavResult {
  /** false: an interceptor cancelled it, which is no failure */
  opened: boolean
  channel?: EventChannel
}

const SLIDE = 250
const DOUBLE_TAP = 300

const routes = new Map<string, RouteRecord>()

let entryPage = ''

export function setRoutes(records: RouteRecord[], entry: string): void {
  routes.clear()
  for (const record of records) routes.set(record.path, record)
  entryPage = entry
}

/** The buyer may open it next: its file comes once nobody waits for anything else. */
export async function expectPage(route: string): Promise<void> {
  const record = routes.get(route.replace(/^\//, ''))
  if (record) await fetchAhead([record])
}

let turn: Promise<unknown> = Promise.resolve()

/**
 * One navigation after the other, each once the handler that asked for it has ended and its watchers have run: what
 * they store or send belongs to the time before.
 */
export function navigateInTurn<T>(work: () => Promise<T>): Promise<T> {
  const result = turn.then(() => nextTick()).then(work)
  turn = result.catch(() => {})
  return result
}

function newPage(url: string, api: string, channel?: EventChannel): Page {
  const address = readAddress(url)
  const record = routes.get(address.route)
  if (!record) throw hostError(`${api}:fail page not found`)
  return createPage(record, address, channel)
}

async function open(page: Page, content: PageContent, duration: number): Promise<void> {
  if (!stack.includes(page)) stack.push(page)
  mountPage(page, content, duration)
  await nextTick()
  tell(page, 'ready', undefined)
}

function closePage(page: Page, duration = 0): void {
  page.shown = false
  tell(page, 'unload', undefined)
  page.unmount?.(duration)
  closeAside(page)
}

function closeTopPage(duration = 0): void {
  const page = stack.pop()
  if (page) closePage(page, duration)
}

function closeAside(page: Page): void {
  const { aside } = page
  page.aside = undefined
  if (aside) closePage(aside)
}

/** The top page gives its place to the one that has waited behind it. False when that is gone by then. */
function bringBack(aside: Page): Promise<boolean> {
  return navigateInTurn(async () => {
    const page = topPage()
    if (page?.aside !== aside) return false
    page.aside = undefined
    aside.isAside = false
    aside.resized = true // nobody has told it
    aside.entryKey = page.entryKey
    stack.splice(-1, 1, aside)
    closePage(page)
    showTopPage()
    await followStack()
    return true
  })
}

/** The page that the browser's address names, or for one whose query was kept secret the page below it; else the entry page. */
function urlInBar(): string {
  const asked = readAddress(entryBelow()?.address ?? addressInBar())
  const record = routes.get(asked.route)
  if (record && !record.privateQuery) return asked.fullPath
  return entryPage + (asked.route ? '' : asked.fullPath)
}

/** On the stack at once; drawn after everything that the launch put off to the next turn. */
export function openFirstPage(): Page {
  const page = newPage(urlInBar(), 'launch')
  const start = currentKey()
  page.entryKey = entryBelow()?.key ?? start
  page.lostOpeners = lostOpeners()
  stack.push(page)
  // first in line: what the tap opens comes to lie upon it
  window.addEventListener('click', () => lacksGround() && void navigateInTurn(layGround), true)
  const failed = (failure: unknown): PageContent => {
    log('error', '[host] the first page did not load:', failure)
    return { page: StartFailure }
  }
  void navigateInTurn(async () => {
    const content = fetchContent(page.record).catch(failed)
    await new Promise<void>(nextTurn)
    await open(page, await content, 0)
    endLaunchScreen()
    await nextPicture()
    await new Promise<void>((resolve) => inPause(200, resolve)) // the pictures that came with the page
    reportFirstPicture() // the browser's history could wait for it too
    if (currentKey() === start) await followStack() // else the buyer has gone back already, and gets that page next
  })
  return page
}

/** The browser stands at an entry that belongs to no page: the top page makes way and the entry gets its page. */
export async function openAddressInBar(): Promise<void> {
  await navigateInTurn(async () => {}) // a navigation under way sets the address right itself
  const page = topPage()
  const key = entryBelow()?.key ?? currentKey() // the page below has an entry of its own, and stands there once
  if (!page || (page.entryKey && key === page.entryKey)) return
  if (key && page.asked?.key === key) return void (await push({ ...page.asked, duration: 0 }))
  page.entryKey = key
  page.lostOpeners = lostOpeners()
  await replace({ url: urlInBar() })
}

let pushing = false

export const push = (o: PushOptions): Promise<NavResult> => openOnTop(o)

async function openOnTop(o: PushOptions, failure?: unknown): Promise<NavResult> {
  const { url, events, duration = SLIDE } = o
  const succeed = intercept('push', { url })
  if (!succeed) return { opened: false }
  if (pushing || isAwaited(url)) throw hostError('navigateTo:fail page locked')
  dropAwaited()
  const api = 'navigateTo'
  const channel = createChannel(events)
  const page = newPage(url, api, channel)
  page.forAnswer = events !== undefined
  const retry = (reason: unknown) => openOnTop(o, reason)
  const content = contentAtHand(page.record) ?? (await awaitContent({ page, url, api, failure, retry }))
  if (!content) return { opened: false }
  pushing = true
  let unlockAfter = 0
  try {
    return await navigateInTurn(async () => {
      if (document.activeElement instanceof HTMLElement) document.activeElement.blur() // closes the keyboard
      const opener = topPage()
      hideTopPage()
      await open(page, content, duration)
      await followStack('new entry')
      if (opener && events) opener.asked = { url, events, key: page.entryKey }
      if (duration > 0) unlockAfter = DOUBLE_TAP
      succeed()
      return { opened: true, channel }
    })
  } finally {
    if (unlockAfter > 0) after(unlockAfter, () => (pushing = false))
    else pushing = false
  }
}

interface InPlace {
  kind: 'replace' | 'relaunch'
  url: string
  api: string
  setsAside?: boolean
  /** opens this one of the openers that a reload has taken away */
  opener?: PageEntry
}

async function openInPlace(o: InPlace, failure?: unknown): Promise<NavResult> {
  const { kind, url, api } = o
  const succeed = intercept(kind, { url })
  if (!succeed) return { opened: false }
  dropAwaited()
  const page = newPage(url, api)
  const retry = (reason: unknown) => openInPlace(o, reason)
  const content = contentAtHand(page.record) ?? (await awaitContent({ page, url, api, failure, retry }))
  if (!content) return { opened: false }
  return navigateInTurn(async () => {
    const left = kind === 'replace' ? stack.length - 1 : 0
    const leaving = stack[left]
    if (o.opener && !leaving?.lostOpeners?.includes(o.opener)) return { opened: false } // a second press
    page.entryKey = o.opener ? o.opener.key : leaving?.entryKey
    if (kind === 'replace') {
      page.lostOpeners = leaving?.lostOpeners?.filter((one) => one !== o.opener)
      // whoever waits for an answer gets it from the page that is there now
      page.channel = leaving?.channel
      page.forAnswer = leaving?.forAnswer
    }
    if (o.setsAside && leaving?.holdsPlace) {
      hideTopPage()
      stack.pop()
      leaving.isAside = true
      page.aside = leaving
    }
    while (stack.length > left) closeTopPage()
    await open(page, content, 0)
    await followStack()
    succeed()
    return { opened: true }
  })
}

export interface ReplaceOptions {
  url: string
  duration?: number
  /** The page that leaves comes back as it was, should this one be replaced by its address: if it `holdsPlace`. */
  setsAside?: boolean
}

const isAt = (page: Page, { route, query }: PageAddress): boolean =>
  writeAddress(route, query) === writeAddress(page.route, page.query)

/** Whether a page with this address waits behind another one. */
export const isSetAside = (url: string): boolean => stack.some(({ aside }) => aside && isAt(aside, readAddress(url)))

export async function replace({ url, setsAside }: ReplaceOptions): Promise<NavResult> {
  const aside = topPage()?.aside
  if (aside && isAt(aside, readAddress(url))) {
    const succeed = intercept('replace', { url })
    if (!succeed) return { opened: false }
    dropAwaited()
    if (await bringBack(aside)) {
      succeed()
      return { opened: true }
    }
  }
  return openInPlace({ kind: 'replace', url, api: 'redirectTo', setsAside })
}

export const relaunch = ({ url }: { url: string }): Promise<NavResult> =>
  openInPlace({ kind: 'relaunch', url, api: 'reLaunch' })

/** ms that the phone gets to write what it was given; it answers within a few */
const WRITING = 1000

/** The app starts anew on this page: nothing that it holds in memory outlives that, and no answer on its way. */
export async function restart({ url }: { url: string }): Promise<void> {
  dropAwaited()
  await navigateInTurn(async () => {
    await Promise.race([storageWritten(), new Promise<void>((resolve) => after(WRITING, resolve))])
    const { route, query } = readAddress(url)
    await reloadAt(writeAddress(route, query))
    await new Promise(() => {}) // nothing else opens meanwhile
  })
}

/** After a reload the last page may still have been opened for another one's sake. */
const lostOpener = (): PageEntry | undefined => (stack.length === 1 ? topPage()?.lostOpeners?.slice(-1)[0] : undefined)

export const routeBelow = (): string => stack[stack.length - 2]?.route ?? readAddress(lostOpener()?.address ?? '').route

export interface BackOptions {
  count?: number
  duration?: number
  /** Asked when the turn has come: by then a page that was being opened lies on top. */
  isWanted?: () => boolean
}

export async function back({ count = 1, duration = SLIDE, isWanted }: BackOptions = {}): Promise<void> {
  const succeed = intercept('back', { count })
  if (!succeed) return
  if (!isWanted) dropAwaited() // else a page closes by itself, and the buyer still gets the one that he has tapped
  const opener = await navigateInTurn(async () => {
    if (isWanted && !isWanted()) return
    const lost = lostOpener()
    if (lost) return lost
    if (stack.length < 2) throw hostError('navigateBack:fail first page')
    const left = Math.max(1, stack.length - Math.max(1, count))
    // only the page in sight slides away
    closeTopPage(duration)
    while (stack.length > left) closeTopPage()
    showTopPage()
    await followStack()
    succeed()
  })
  if (opener) await openInPlace({ kind: 'replace', url: opener.address, api: 'navigateBack', opener })
}

export async function switchTab({ url }: { url: string }): Promise<NavResult> {
  if (!intercept('switchTab', { url })) return { opened: false }
  throw hostError('switchTab:fail no tab bar')
}

/** For a page that now shows something else than it was opened with: whoever comes back to its address finds that. */
export function setQuery(query: Record<string, string>): void {
  const page = topPage()
  if (!page) return
  Object.assign(page, readAddress(writeAddress(page.route, query)))
  void navigateInTurn(() => followStack())
}

export function setTitle(text: string): void {
  const page = topPage()
  if (page) page.title.value = text
  nameDocument()
}
