import { pages } from '@/host/pages'

/**
 * Pages whose query is nobody else's business: the login token in the chat's address, whatever a link carries in the web
 * viewer's, signed links and private object keys in the media preview's, coordinates, and the page (with its own query)
 * that asked for the login.
 */
const PRIVATE_QUERY_PAGES = [
  'pages/chat-web-view/index',
  'pages/web-view/index',
  'pages/media/preview',
  'pages/location/picker',
  'pages/login/index',
  'pages/login/phone',
]

interface CurrentPage {
  /** without query */
  path: string
  /** the page as events may name it */
  address: string
  /** tells two openings of a page with different queries apart; never leaves the phone's memory */
  key: string
  title: string
}

export function readCurrentPage(): CurrentPage | undefined {
  const [top] = pages().slice(-1)
  if (!top?.route) return undefined
  const path = `/${top.route}`
  const address = PRIVATE_QUERY_PAGES.includes(top.route) ? path : `/${top.fullPath}`
  return { path, address, key: top.fullPath, title: top.title }
}
