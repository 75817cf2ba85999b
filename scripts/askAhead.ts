import { fileURLToPath } from 'node:url'
import { loadEnv, type Plugin } from 'vite'
import { CURRENT_ADDRESS_KEY, LAST_TAB_BAR_PATH_KEY, TOKEN_KEY } from '../src/base/storageKeys.ts'
import { CLIENT_PLATFORM_HEADER, HOSTS_QUESTION, productQuestions } from '../src/config/firstQuestions.ts'
import { addInlineScript } from './contentPolicy.ts'

interface Asking {
  /** addresses: where pictures are, which every page asks and nobody's login goes with, and what a page shows */
  hosts: string
  product: string
  goods: string
  header: Record<string, string>
  /** what a phone keeps of a buyer, and what leads the home page to other goods or the app to another page */
  ofBuyer: string[]
  ofHome: string[]
}

/** Runs in the browser. Whatever differs from the app's own question is never taken: `host/askedAhead.ts`. */
function ask({ hosts, product, goods, header, ofBuyer, ofHome }: Asking) {
  if (!navigator.onLine) return // the app waits for the network
  const { pathname, search } = location
  const isKept = (key: string) => localStorage.getItem(key) !== null
  const askedAhead = new Map<string, object>()
  Object.assign(globalThis, { askedAhead })
  const send = (method: string, url: string, body?: string) => {
    const headers = new Headers(header)
    const answer = fetch(url, { method, headers, body, credentials: 'omit', cache: 'no-store' }).catch(() => {})
    askedAhead.set(JSON.stringify([method, url, [...headers], body]), { answer, at: performance.now() })
  }
  const askForPage = () => {
    if (ofBuyer.some(isKept)) return
    const id = /[?&]id=([\w-]+)/.exec(search)
    if (id && pathname === '/pages/product/detail') send('GET', `${product}?id=${id[1]}`)
    if (/^\/(pages\/home\/index)?$/.test(pathname) && !ofHome.some(isKept)) send('POST', goods, '{}')
  }
  try {
    askForPage()
  } catch {
    // a browser that keeps nothing: the app asks
  }
  send('GET', hosts)
}

const root = fileURLToPath(new URL('..', import.meta.url))

/**
 * The platform is another host: its connection, the browser's question for leave and the answer take longer than the
 * app's first script. So the first questions leave with the document.
 */
export function askAhead(): Plugin {
  let mode = ''
  return {
    name: 'ask-ahead',
    apply: 'build',
    configResolved(config) {
      mode = config.mode
    },
    transformIndexHtml: {
      order: 'post',
      handler(html, { path }) {
        if (path !== '/index.html') return html
        const settings = loadEnv(mode, root)
        const platform = settings.VITE_API_BASE_URL?.replace(/\/+$/, '')
        const products = `${platform}/${settings.VITE_PRODUCT_API}`
        const asking: Asking = {
          hosts: `${platform}/${settings.VITE_CDN_DOMAINS_API}/${HOSTS_QUESTION}`,
          product: `${products}/${productQuestions.detail}`,
          goods: `${products}/${productQuestions.recommended}`,
          // to the platform every browser is the app on Android
          header: {
            'Content-Type': 'application/json',
            [CLIENT_PLATFORM_HEADER]: settings.VITE_CLIENT_PLATFORM_ANDROID?.trim() ?? '',
          },
          ofBuyer: [TOKEN_KEY],
          ofHome: [CURRENT_ADDRESS_KEY, LAST_TAB_BAR_PATH_KEY],
        }
        return addInlineScript(html, '<title>', `(${ask.toString()})(${JSON.stringify(asking)})`, 'ask-ahead')
      },
    },
  }
}

/** A phone's app asks the platform itself: a connection of its browser's would only take room on the line. */
export const noWayAhead: Plugin = {
  name: 'no-way-ahead',
  apply: 'build',
  transformIndexHtml: (html) => html.replace(/<link rel="preconnect"[^>]*>\s*/, ''),
}
