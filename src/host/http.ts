import { appConfig } from '@/config/app'
import { takeAskedAhead } from './askedAhead'
import { after } from './clock'
import { hostError, reasonOf } from './error'
import { fetchQuietly } from './fetchQuietly'
import { onPhone } from './phone'
import { seam } from './seam'

export interface HttpRequest {
  url: string
  method?: 'GET' | 'POST' | 'PUT' | 'DELETE'
  data?: unknown
  header?: Record<string, string>
  /** ms; the app's own when absent */
  timeout?: number
}
export interface HttpAnswer {
  statusCode: number
  data: unknown
  /** names in lower case */
  header: Record<string, string>
}

/** A list is its member repeated, one for each element. */
function withQuery(url: string, data: unknown): string {
  if (typeof data !== 'object' || data === null) return url
  const query = new URLSearchParams()
  for (const [name, value] of Object.entries(data)) {
    for (const item of Array.isArray(value) ? value : [value]) {
      if (item !== null && item !== undefined) query.append(name, String(item))
    }
  }
  const text = query.toString().replaceAll('+', '%20') // not every server reads "+" as a space
  return text ? url + (url.includes('?') ? '&' : '?') + text : url
}

const { timeouts } = appConfig

/** Strings and fractions are stepped over, so that digits within them stay as they are. */
const STRING_FRACTION_OR_ID = /"[^"\\]*(?:\\.[^"\\]*)*"|-?\d+[.eE][\d.eE+-]*|(-?\d{16,})/g

/** Ids may come as numbers too long for one: rounded, they would name another order, so they become texts first. */
const parsed = (text: string): unknown => {
  try {
    return JSON.parse(text.replace(STRING_FRACTION_OR_ID, (part, id?: string) => (id ? `"${id}"` : part)))
  } catch {
    return text
  }
}

/** The timer rejects by itself: what a phone has begun to send cannot be aborted. */
export async function within<T>(ms: number, run: (signal: AbortSignal) => Promise<T>): Promise<T> {
  const abort = new AbortController()
  let stopTimer = () => {}
  const late = new Promise<never>((_, reject) => {
    stopTimer = after(ms, () => {
      reject(new Error('timeout'))
      abort.abort()
    })
  })
  try {
    return await Promise.race([run(abort.signal), late])
  } finally {
    stopTimer()
  }
}

/** Any answer resolves, whatever its status; only a missing one rejects. */
export const request = seam('http.request', async (o: HttpRequest): Promise<HttpAnswer> => {
  const { method = 'GET', data, timeout = timeouts.request } = o
  const isReading = method === 'GET'
  const sendsBody = !isReading && data != null
  const isRecord = sendsBody && typeof data !== 'string'
  try {
    const headers = new Headers(o.header)
    if (isRecord && !headers.has('content-type')) headers.set('content-type', 'application/json')
    const url = isReading ? withQuery(o.url, data) : o.url
    const body = sendsBody ? (isRecord ? JSON.stringify(data) : String(data)) : undefined
    return await within(timeout, async (signal) => {
      if (onPhone && !isReading) {
        // a phone's `fetch` reads the answer by itself, and rounds its ids
        const { requestText } = await fetchQuietly(() => import('./phoneText'))
        const answer = await requestText({ url, method, headers: Object.fromEntries(headers), body, timeout })
        return { statusCode: answer.status, data: parsed(answer.text), header: answer.headers }
      }
      const question = { method, headers, body }
      const response =
        (await takeAskedAhead(url, question)) ??
        (await fetch(url, {
          ...question,
          credentials: 'omit',
          cache: 'no-store', // else an engine holds an equal request back until the older one has its answer
          signal,
        }))
      return {
        statusCode: response.status,
        data: parsed(await response.text()),
        header: Object.fromEntries(response.headers),
      }
    })
  } catch (failure) {
    throw hostError(`request:fail ${reasonOf(failure)}`)
  }
})
