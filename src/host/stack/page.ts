import {
  hasInjectionContext,
  inject,
  onScopeDispose,
  shallowRef,
  type Component,
  type InjectionKey,
  type ShallowRef,
} from 'vue'
import { callSafely } from '../callSafely'
import type { PageAddress } from './address'
import type { ChannelEvents, EventChannel } from './channel'

export interface RouteRecord {
  /** without leading "/" */
  path: string
  title: string
  component: () => Promise<Component>
  /** the host draws a navigation bar with the title */
  systemBar?: boolean
  pullDown?: boolean
  /** px before the page's bottom at which its end counts as reached, 50 when absent */
  reachBottom?: number
  backGesture?: boolean
  pageScroll?: boolean
  keyboardResize?: boolean
  background?: string
  /** the query holds a secret and appears in no address */
  privateQuery?: boolean
  /** what the buyer reads when the page's file doesn't arrive */
  openFailure?: string
  /** fetched before anybody asks: "always", or unless the buyer saves data */
  early?: 'always' | 'usually'
}

/** What a page is told, and what comes with it. */
export interface PageEvents {
  load: Record<string, string>
  show: void
  ready: void
  hide: void
  unload: void
  resize: void
  scroll: { scrollTop: number }
  end: void
  pullDown: void
  systemBack: void
}
type Handlers = { [E in keyof PageEvents]: Set<(detail: PageEvents[E]) => unknown> }

/** A page as the browser's history knows it. */
export interface PageEntry {
  address: string
  key?: number
}

export interface Page extends PageAddress {
  record: RouteRecord
  title: ShallowRef<string>
  channel?: EventChannel
  /** its opener waits for something that is chosen or made here */
  forAnswer?: boolean
  /** bottom to top: a reload has taken them away, and the way back opens them again */
  lostOpeners?: PageEntry[]
  /** what was last opened from here for an answer, and its entry: the browser's way forward leads there again */
  asked?: { url: string; events: ChannelEvents; key?: number }
  handlers: Handlers
  loaded: boolean
  /** between a show and the next hide */
  shown: boolean
  /** has something that a page opened anew would lack, the buyer's place in a long list say */
  holdsPlace?: boolean
  /** waits behind the page that has taken its place */
  isAside?: boolean
  /** the page that waits behind this one */
  aside?: Page
  /** the page's own entry in the browser's history */
  entryKey?: number
  /** the page's layer, while it is mounted */
  element?: HTMLElement
  /** ends the page at once; its picture slides away within `duration` ms */
  unmount?(duration: number): void
  /** the window has changed since the page was last in sight */
  resized: boolean
  stopPullDown?(): void
}

export function createPage(record: RouteRecord, address: PageAddress, channel?: EventChannel): Page {
  return {
    ...address,
    record,
    title: shallowRef(record.title),
    channel,
    loaded: false,
    shown: false,
    resized: false,
    handlers: {
      load: new Set(),
      show: new Set(),
      ready: new Set(),
      hide: new Set(),
      unload: new Set(),
      resize: new Set(),
      scroll: new Set(),
      end: new Set(),
      pullDown: new Set(),
      systemBack: new Set(),
    },
  }
}

export function tell<E extends keyof PageEvents>(page: Page, event: E, detail: PageEvents[E]): void {
  for (const handler of [...page.handlers[event]]) callSafely(() => handler(detail))
}

export const pageKey: InjectionKey<Page> = Symbol('page')

/** The page whose setup, or whose component's setup, is running. */
export const ownPage = (): Page | undefined => (hasInjectionContext() ? inject(pageKey, undefined) : undefined)

/** Until the component that calls it is gone. Outside a page there is nothing to hear. */
export function listen<E extends keyof PageEvents>(event: E, fn: (detail: PageEvents[E]) => unknown): void {
  const handlers = ownPage()?.handlers[event]
  if (!handlers) return
  const handler = (detail: PageEvents[E]) => fn(detail) // the same function may be registered twice
  handlers.add(handler)
  onScopeDispose(() => handlers.delete(handler))
}
