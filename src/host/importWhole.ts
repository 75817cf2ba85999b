import { after } from './clock'
import { onPhone } from './phone'

/** What is here, by address: the script that this module is part of, and what came later. */
const fetched = new Map([[import.meta.url, Promise.resolve()]])
const styles = new Map<string, Promise<void>>()

const isStyle = (url: string) => url.endsWith('.css')
const lost = (url: string) => new Error(`Not loaded: ${url}`)

/** The document has brought some by itself, with a link that says so. */
const isInDocument = (url: string) => document.head.querySelector(`link[href="${new URL(url).pathname}"]`) !== null

interface Ahead {
  /** undefined: it got lost */
  answer: Promise<Response | undefined>
  stop: AbortController
}

/** What the list of a linked page has asked for before there was an app (`scripts/filesAhead.ts`). An answer is read once. */
function takeAhead(url: string): Ahead | undefined {
  const { filesAhead } = globalThis as { filesAhead?: Map<string, Ahead> }
  const { pathname } = new URL(url)
  const ahead = filesAhead?.get(pathname)
  filesAhead?.delete(pathname)
  return ahead
}

/** ms without a word from the server: the connection may have died on the way, and a new one brings the file at once. */
const SILENCE = 6000
let patience = SILENCE
const asked = new Set<string>()

/** Into the browser's cache. A slow line gets longer the next time. */
async function readWhole(url: string): Promise<boolean> {
  const ahead = takeAhead(url)
  const stop = ahead?.stop ?? new AbortController()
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
    const answer = await (ahead?.answer ?? fetch(url, { signal: stop.signal, cache }))
    // without the file some servers answer with the app's document
    if (!answer?.ok || answer.headers.get('content-type')?.includes('html')) return false
    const reader = answer.body?.getReader()
    while (reader && !(await reader.read()).done) {
      cancel()
      cancel = awaitWord()
    }
    // what has just replaced a lost answer may be in the cache a moment later: the script must not be first to look
    if (cache === 'reload') await (await fetch(url, { signal: stop.signal })).arrayBuffer()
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
  if (isInDocument(url)) return Promise.resolve()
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
  if (isInDocument(href)) return Promise.resolve()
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
