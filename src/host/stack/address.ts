import { decodeText } from '../decodeText'

export interface PageAddress {
  /** without leading "/" */
  route: string
  /** route and query as given, without leading "/" */
  fullPath: string
  query: Record<string, string>
}

/** Splits "/route?query" and decodes each value once. "+" stays "+": these queries are no form data. */
export function readAddress(url: string): PageAddress {
  const fullPath = url.replace(/^\/+/, '')
  const [route = ''] = fullPath.split('?', 1)
  const pairs = fullPath
    .slice(route.length + 1)
    .split('&')
    .filter((pair) => pair !== '')
    .map((pair) => {
      const [name = ''] = pair.split('=', 1)
      return [decodeText(name), decodeText(pair.slice(name.length + 1))] as const
    })
  return { route, fullPath, query: Object.fromEntries(pairs) }
}

/** For the browser's address bar. Encoded anew, so that a reload reads the same values even from "100%". */
export function writeAddress(route: string, query: Record<string, string>): string {
  const pairs = Object.entries(query).map(([name, value]) => `${encodeURIComponent(name)}=${encodeURIComponent(value)}`)
  return `/${route}${pairs.length > 0 ? `?${pairs.join('&')}` : ''}`
}
