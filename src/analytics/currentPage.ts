import { decodeText, pages } from '@/host/pages'
import { isSensitive } from './propertySanitizer'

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

/** With the first anybody can join a team's ledger, the second is what the buyer has typed. */
const PRIVATE_QUERY_KEYS = ['inviteCode', 'keyword']

function withoutPrivateQuery(fullPath: string): string {
  const [path = '', query = ''] = fullPath.split('?')
  const open = query.split('&').filter((pair) => {
    const key = decodeText(pair.split('=')[0] ?? '')
    return key !== '' && !PRIVATE_QUERY_KEYS.includes(key) && !isSensitive(key)
  })
  return open.length ? `/${path}?${open.join('&')}` : `/${path}`
}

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
  const address = PRIVATE_QUERY_PAGES.includes(top.route) ? path : withoutPrivateQuery(top.fullPath)
  return { path, address, key: top.fullPath, title: top.title }
}
