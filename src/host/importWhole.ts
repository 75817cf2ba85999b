import { after } from './clock'
import { onPhone } from './phone'

/** What is here, by address: the script that this module is part of, and the document's styles. */
const fetched = new Map([[import.meta.url, Promise.resolve()]])
const styles = new Map<string, Promise<void>>()
for (const { href } of document.querySelectorAll<HTMLLinkElement>('link[rel=stylesheet]')) {
  styles.set(href, Promise.resolve())
}

const isStyle = (url: string) => url.endsWith('.css')
const lost = (url: string) => new Error(`Not loaded: ${url}`)

/** ms without a word from the server: the connection may have died on the way, and a new one brings the file at once. */
const SILENCE = 6000
let patience = SILENCE
const asked = new Set<string>()

/** Into the browser's cache. A slow line gets longer the next time. */
async function readWhole(url: string): Promise<boolean> {
  const stop = new AbortController()
  const limit = patience
  const awaitWord = () =>
    after(limit, () => {
      patience = 2 * limit
      stop.abort()
    })
  let cancel = awaitWord()
  // the cache would wait for the lost answer on, where a preload asked for it
  const cache = asked.has(url) ? 'reload' : 'default'
  asked.add(url)
  try {
    const { ok, headers, body } = await fetch(url, { signal: stop.signal, cache })
    // without the file some servers answer with the app's document
    if (!ok || headers.get('content-type')?.includes('html')) return false
    const reader = body?.getReader()
    while (reader && !(await reader.read()).done) {
      cancel()
      cancel = awaitWord()
    }
    patience = SILENCE
    return true
  } catch {
    return false
  } finally {
    cancel()
  }
}

/** Once for all who wait: a request that has died keeps the others of its address alive in the browser's cache. */
function fetchWhole(url: string): Promise<void> {
  const before = styles.get(url) ?? fetched.get(url)
  if (before) return before
  const fetching = readWhole(url).then((isHere) => {
    if (isHere) return
    fetched.delete(url)
    throw lost(url)
  })
  fetched.set(url, fetching)
  return fetching
}

function addStyle(href: string): Promise<void> {
  const before = styles.get(href)
  if (before) return before
  const link = Object.assign(document.createElement('link'), { rel: 'stylesheet', crossOrigin: '', href })
  const added = new Promise<void>((resolve, reject) => {
    link.onload = () => resolve()
    link.onerror = () => {
      link.remove()
      styles.delete(href)
      fetched.delete(href)
      reject(lost(href))
    }
  })
  styles.set(href, added)
  document.head.append(link)
  return added
}

/**
 * Most engines ask only once for a script that they import, and a bad line may lose it for good. So it is fetched
 * first, with all that it needs, as often as the caller tries; a phone's app has its files at hand. The build puts this
 * around every `import()` and names the `files`.
 */
export async function importWhole<T>(load: () => Promise<T>, files: string[] = []): Promise<T> {
  const urls = files.map((file) => new URL(`/${file}`, document.baseURI).href)
  if (!onPhone) await Promise.all(urls.map(fetchWhole))
  const [content] = await Promise.all([load(), ...urls.filter(isStyle).map(addStyle)])
  return content
}
