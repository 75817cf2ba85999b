import { onPhone } from './phone'

/** What is here, by address: the script that this module is part of, and the document's styles. */
const scripts = new Set([import.meta.url])
const styles = new Map<string, Promise<void>>()
for (const { href } of document.querySelectorAll<HTMLLinkElement>('link[rel=stylesheet]')) {
  styles.set(href, Promise.resolve())
}

const isStyle = (url: string) => url.endsWith('.css')
const lost = (url: string) => new Error(`Not loaded: ${url}`)

/** Into the browser's cache. */
async function fetchWhole(url: string): Promise<void> {
  if (scripts.has(url) || styles.has(url)) return
  const answer = await fetch(url).catch(() => undefined)
  // without the file some servers answer with the app's document
  const isThere = answer?.ok && !answer.headers.get('content-type')?.includes('html')
  const content = isThere && (await answer.arrayBuffer().catch(() => undefined))
  if (!content) throw lost(url)
  if (!isStyle(url)) scripts.add(url)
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
