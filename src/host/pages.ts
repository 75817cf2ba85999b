import { hostError } from './error'
import { seam } from './seam'

/* eslint-disable @typescript-eslint/no-explicit-any -- what a page posts to its opener is theirs to type */
export interface EventChannel {
  on(name: string, fn: (data: any) => void): () => void
  emit(name: string, data?: unknown): void
}
export interface PushOptions {
  url: string
  events?: Record<string, (data: any) => void>
  duration?: number
}
/* eslint-enable @typescript-eslint/no-explicit-any */

export interface NavResult {
  /** false: an interceptor cancelled it, which is no failure */
  opened: boolean
  channel?: EventChannel
}
export interface StackEntry {
  route: string
  fullPath: string
  query: Record<string, string>
  title: string
  channel?: EventChannel
}
export type NavigationKind = 'push' | 'replace' | 'relaunch' | 'switchTab' | 'back'
export interface Interceptor {
  before?(args: { url?: string; count?: number }): void | false
  success?(): void
}

const notBuilt = (name: string) => hostError(`${name}:fail not built`)

export const push = seam('pages.push', async (_o: PushOptions): Promise<NavResult> =>
  Promise.reject(notBuilt('navigateTo')),
)
export const replace = seam('pages.replace', async (_o: { url: string; duration?: number }): Promise<NavResult> =>
  Promise.reject(notBuilt('redirectTo')),
)
export const relaunch = seam('pages.relaunch', async (_o: { url: string }): Promise<NavResult> =>
  Promise.reject(notBuilt('reLaunch')),
)
export const back = seam('pages.back', async (_o?: { count?: number; duration?: number }): Promise<void> =>
  Promise.reject(notBuilt('navigateBack')),
)
export const switchTab = seam('pages.switchTab', async (_o: { url: string }): Promise<NavResult> =>
  Promise.reject(notBuilt('switchTab')),
)

export const openerChannel = seam('pages.openerChannel', (): EventChannel | undefined => undefined)
export const pages = seam('pages.pages', (): StackEntry[] => [])
export const addInterceptor = seam(
  'pages.addInterceptor',
  (_kind: NavigationKind, _i: Interceptor): (() => void) =>
    () => {},
)
export const setTitle = seam('pages.setTitle', (_text: string): void => {})
export const setTabBarVisible = seam('pages.setTabBarVisible', (_visible: boolean): void => {})

export const onPageLoad = seam('pages.onPageLoad', (_fn: (query: Record<string, string>) => void): void => {})
export const onPageShow = seam('pages.onPageShow', (_fn: () => void): void => {})
export const onPageReady = seam('pages.onPageReady', (_fn: () => void): void => {})
export const onPageHide = seam('pages.onPageHide', (_fn: () => void): void => {})
export const onPageUnload = seam('pages.onPageUnload', (_fn: () => void): void => {})
export const onPageResize = seam('pages.onPageResize', (_fn: () => void): void => {})
export const onPageScroll = seam('pages.onPageScroll', (_fn: (e: { scrollTop: number }) => void): void => {})
export const onPageEnd = seam('pages.onPageEnd', (_fn: () => void): void => {})
export const onPullDown = seam('pages.onPullDown', (_fn: () => void): void => {})
export const stopPullDown = seam('pages.stopPullDown', (): void => {})
export const onSystemBack = seam('pages.onSystemBack', (_fn: () => boolean | void): void => {})
export const onShareRequest = seam(
  'pages.onShareRequest',
  (_kind: 'chat' | 'timeline', _answer: () => object): void => {},
)

/** For text from elsewhere, such as a scanned link: what cannot be decoded stays as it is. */
export function decodeText(text: string): string {
  try {
    return decodeURIComponent(text)
  } catch {
    return text
  }
}
