import { after } from './clock'

/** for what somebody waits for, or has an answer without */
export const TRIES = 5

const lostFiles = new Set<string>()

/**
 * Safari takes a script or style that got lost once for lost at every import, until something else has fetched it.
 * `early` were asked for before anybody could listen, and may be among them.
 */
export function followLostFiles(early: Iterable<HTMLLinkElement> = []): void {
  for (const { href } of early) lostFiles.add(href)
  const note = ({ target }: Event) => {
    if (target instanceof HTMLLinkElement) lostFiles.add(target.href)
  }
  document.addEventListener('error', note, true)
}

const fetchLost = () =>
  Promise.all(
    [...lostFiles].map(async (url) => {
      const answer = await fetch(url, { cache: 'reload' }).catch(() => undefined)
      if (answer?.ok) lostFiles.delete(url)
    }),
  )

/**
 * For a file that comes after the start. A bad line loses some: it is asked for again before anybody hears, and each try
 * gets on with what the one before has brought. Without a limit of `tries` it comes in the end. `pause` in ms grows.
 */
export async function fetchQuietly<T>(load: () => Promise<T>, tries = Infinity, pause = 500): Promise<T> {
  for (let tried = 1; ; tried++, pause *= 2) {
    try {
      return await load()
    } catch (failure) {
      if (tried >= tries) throw failure
      await new Promise<void>((resolve) => after(pause, resolve))
      await fetchLost()
    }
  }
}
