import { onPhone } from './phone'

/** What is here, by address: the script that this module is part of, and what came later. */
const scripts = new Set([import.meta.url])
const styles = new Map<string, Promise<void>>()

const isStyle = (url: string) => url.endsWith('.css')
const lost = (url: string) => new Error(`Not loaded: ${url}`)

/** The document has brought some by itself, with a link that says so. */
const hasStyle = (url: string) =>
  styles.has(url) || document.head.querySelector(`link[href="${new URL(url).pathname}"]`) !== null

/** What the list of a page from a link has asked for before there was an app (`scripts/filesAhead.ts`); an answer can be read once. */
function takeAhead(url: string): Promise<Response | undefined> | undefined {
  const { filesAhead } = globalThis as { filesAhead?: Map<string, Promise<Response | undefined>> }
  const { pathname } = new URL(url)
  const answer = filesAhead?.get(pathname)
  filesAhead?.delete(pathname)
  return answer
}

/** Into the browser's cache. */
async function fetchWhole(url: string): Promise<void> {
  if (scripts.has(url) || hasStyle(url)) return
  const answer = await (takeAhead(url) ?? fetch(url)).catch(() => undefined)
  // without the file some servers answer with the app's document
  const isThere = answer?.ok && !answer.headers.get('content-type')?.includes('html')
  const content = isThere && (await answer.arrayBuffer().catch(() => undefined))
  if (!content) throw lost(url)
  if (!isStyle(url)) scripts.add(url)
}

async function addStyle(href: string): Promise<void> {
  if (hasStyle(href)) return styles.get(href)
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
