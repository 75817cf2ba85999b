import { pages, type StackEntry } from '@/host/pages'

export const HOME_PAGE = '/pages/home/index'
export const LOGIN_PAGE = '/pages/login/index'
export const PHONE_LOGIN_PAGE = '/pages/login/phone'
export const USER_PAGE = '/pages/user/index'
export const CART_PAGE = '/pages/cart/index'
export const CHAT_PAGE = '/pages/chat-web-view/index'
const WEB_VIEW_PAGE = '/pages/web-view/index'

/** These open without a login; every other page needs a valid one. */
export const PUBLIC_PAGES: readonly string[] = [
  HOME_PAGE,
  '/pages/circle/index',
  '/pages/market/index',
  '/pages/market/detail',
  '/pages/recruitment/index',
  '/pages/recruitment/detail',
  '/pages/enablement/index',
  '/pages/enablement/search',
  '/pages/category/index',
  USER_PAGE,
  LOGIN_PAGE,
  PHONE_LOGIN_PAGE,
  '/pages/agreement/detail',
  '/pages/search/index',
  '/pages/search/result',
  '/pages/product/detail',
  '/pages/product/list',
  WEB_VIEW_PAGE,
  '/pages/ranking/index',
  '/pages/review/list',
  '/pages/supplier/home',
  '/pages/supplier/products',
  '/pages/supplier/category',
  '/pages/supplier/category-products',
  ...(import.meta.env.DEV ? ['/dev/gallery'] : []),
]

/** "/pages/area/name" of an address with or without query and leading "/". */
export function toPagePath(url: string): string {
  const [path = ''] = url.split('?')
  return !path || path.startsWith('/') ? path : `/${path}`
}

export const isValidPagePath = (text: string): boolean => /^\/pages\/[A-Za-z0-9/_-]+(\?[^#]*)?$/.test(text.trim())

export const isLoginPage = (url: string): boolean => [LOGIN_PAGE, PHONE_LOGIN_PAGE].includes(toPagePath(url))

export const isPublicPage = (url: string): boolean => PUBLIC_PAGES.includes(toPagePath(url))

export type PageQuery = Record<string, string | number | boolean | null | undefined>

/** Absent and empty values are left out. */
export function buildPageUrl(path: string, query: PageQuery = {}): string {
  const pairs = Object.entries(query)
    .filter(([, value]) => value !== null && value !== undefined && value !== '')
    .map(([key, value]) => `${encodeURIComponent(key)}=${encodeURIComponent(String(value))}`)
  return pairs.length ? path + (path.includes('?') ? '&' : '?') + pairs.join('&') : path
}

/** The address of an open page, without the query where that holds the login. */
export function pageUrlOf({ route, query }: Pick<StackEntry, 'route' | 'query'>): string {
  const path = toPagePath(route)
  return path === CHAT_PAGE ? path : buildPageUrl(path, query)
}

/** "" when no page is open. */
export function getCurrentPageUrl(): string {
  const [top] = pages().slice(-1)
  return top ? pageUrlOf(top) : ''
}

/**
 * Whether a login may lead there. Not to the web viewer: with a link to the login page anybody could have a page of his
 * own ask for passwords next.
 */
export const isReturnTarget = (text: string): boolean =>
  isValidPagePath(text) && !isLoginPage(text) && toPagePath(text.trim()) !== WEB_VIEW_PAGE

/** Where a login leads back to: the given page, else the one on top. */
export function resolveLoginTarget(url = ''): string {
  const target = url.trim() || getCurrentPageUrl()
  if (toPagePath(target) === CHAT_PAGE) return USER_PAGE // its address holds the login that has just ended
  return isReturnTarget(target) ? target : HOME_PAGE
}

/** The `redirect` that a login page was opened with, "" unless it names a page of the app. */
export function sanitizeRedirect(value: unknown): string {
  const text = typeof value === 'string' ? value.trim() : ''
  if (isReturnTarget(text)) return text
  try {
    const decoded = decodeURIComponent(text)
    return isReturnTarget(decoded) ? decoded : ''
  } catch {
    return ''
  }
}
