import { after } from '../clock'
import { offerRetry, showLoading } from '../dialogs/notices'
import { hostError, reasonOf } from '../error'
import { fetchQuietly, TRIES } from '../fetchQuietly'
import { firstScreen } from '../firstPicture'
import { whenIdle } from '../idle'
import { savesData } from '../network'
import { writeAddress } from './address'
import { loadContent, type PageContent } from './content'
import type { Page, RouteRecord } from './page'

/**
 * A page's file comes with the page's first opening. Until it is there the app goes on as if nobody had asked: other
 * navigations don't wait for it, and the next one drops it.
 */

/** ms until a file counts as lost; a second try comes sooner to the point, once the server has answered. */
const LIMIT = 15_000
const SECOND_LIMIT = 5000
/** ms; most files come sooner, and nothing flashes */
const QUIET = 150

const contents = new Map<RouteRecord, PageContent>()

export const contentAtHand = (record: RouteRecord): PageContent | undefined => contents.get(record)

export async function fetchContent(record: RouteRecord): Promise<PageContent> {
  const content = await fetchQuietly(() => loadContent(record), TRIES, 0)
  contents.set(record, content)
  return content
}

/** One by one, and those that got lost a second time. What is there can neither hang nor go with its release. */
export async function fetchAhead(records: RouteRecord[]): Promise<void> {
  for (const record of [...records, ...records]) {
    if (contentAtHand(record)) continue
    await new Promise<void>(whenIdle)
    await fetchContent(record).catch(() => {}) // asked for again when the buyer wants it
  }
}

/** The first page has the network for itself at first; the way to the paid order comes right after it. */
export async function fetchNextPages(records: RouteRecord[]): Promise<void> {
  await firstScreen()
  await fetchAhead(records.filter(({ early }) => early === 'always'))
  await fetchQuietly(() => import('../dialogs/PlaceChooser.vue'), TRIES).catch(() => {}) // a new address begins on the map
  await new Promise<void>((resolve) => after(3000, resolve))
  if (!savesData()) await fetchAhead(records.filter(({ early }) => early === 'usually'))
}

const within = <T>(ms: number, work: Promise<T>): Promise<T> => {
  let cancel = () => {}
  const limit = new Promise<never>((_, reject) => (cancel = after(ms, () => reject(new Error('timeout')))))
  return Promise.race([work, limit]).finally(cancel)
}

/** The app starts anew at the page's address; at its own, when the page could do nothing there alone. */
function startAnew(page: Page): Promise<never> {
  if (page.record.privateQuery || page.forAnswer) location.reload()
  else location.assign(writeAddress(page.route, page.query))
  return new Promise(() => {})
}

/**
 * The second try. A new release may have taken the file away: then a server answers with nothing, or with the app's
 * document, and only a new start helps.
 */
async function fetchAgain<T>(fetchFile: () => Promise<T>, failure: unknown): Promise<T | 'gone'> {
  const [file = import.meta.url] = /https?:\/\/\S+/.exec(reasonOf(failure)) ?? []
  const answer = await within(LIMIT, fetch(file, { cache: 'no-cache' })).catch(() => undefined)
  if (answer?.status === 404 || answer?.headers.get('content-type')?.includes('html')) return 'gone'
  try {
    return await within(answer?.ok ? SECOND_LIMIT : LIMIT, fetchFile())
  } catch (again) {
    if (answer?.ok) return 'gone' // some engines never ask twice for a file
    throw again
  }
}

/** `failure` is that of the try before, where there was one. */
export const fetchFile = <T>(load: () => Promise<T>, failure?: unknown): Promise<T | 'gone'> =>
  failure ? fetchAgain(load, failure) : within(LIMIT, load())

let awaited: { url: string; drop(): void } | undefined
let closeOffer = () => {}

export const isAwaited = (url: string): boolean => awaited?.url === url

/** For whatever the buyer does next. True: a page was on its way. */
export function dropAwaited(): boolean {
  closeOffer()
  const dropped = awaited
  awaited = undefined
  dropped?.drop()
  return dropped !== undefined
}

interface Opening {
  page: Page
  url: string
  api: string
  /** why the try before this one has failed */
  failure?: unknown
  retry(failure: unknown): Promise<unknown>
}

/** Says that the page is coming, and offers another try when it isn't. Undefined: the buyer has gone another way. */
export async function awaitContent({ page, url, api, failure, retry }: Opening): Promise<PageContent | undefined> {
  let drop = () => {}
  const dropped = new Promise<undefined>((resolve) => (drop = () => resolve(undefined)))
  const own = (awaited = { url, drop })
  let endLoading = () => {}
  const cancelLoading = after(QUIET, () => (endLoading = showLoading('加载中...')))
  try {
    const content = await Promise.race([fetchFile(() => fetchContent(page.record), failure), dropped])
    return content === 'gone' ? await startAnew(page) : content
  } catch (reason) {
    const text = page.record.openFailure ?? '页面打开失败，请重试'
    closeOffer = offerRetry(text, (isTaken) => isTaken && void retry(reason).catch(() => {})) // it has offered the next try
    throw hostError(`${api}:fail ${reasonOf(reason)}`)
  } finally {
    cancelLoading()
    endLoading()
    if (awaited === own) awaited = undefined
  }
}
