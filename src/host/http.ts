import { hostError, reasonOf } from './error'
import { addBlob, fileName, findFile, type LocalPath } from './localFiles'
import { seam } from './seam'

export interface HttpRequest {
  url: string
  method?: 'GET' | 'POST' | 'PUT' | 'DELETE'
  data?: unknown
  header?: Record<string, string>
  /** ms, 60000 when absent */
  timeout?: number
}
export interface HttpAnswer {
  statusCode: number
  data: unknown
  /** names in lower case */
  header: Record<string, string>
}

const TIMEOUT = 60_000

function withQuery(url: string, data: unknown): string {
  if (typeof data !== 'object' || data === null) return url
  const query = new URLSearchParams()
  for (const [name, value] of Object.entries(data)) {
    for (const item of Array.isArray(value) ? value : [value]) {
      if (item !== null && item !== undefined) query.append(name, String(item))
    }
  }
  const text = query.toString()
  return text ? url + (url.includes('?') ? '&' : '?') + text : url
}

const parsed = (text: string): unknown => {
  try {
    return JSON.parse(text)
  } catch {
    return text
  }
}

/** Fetches and reads within the time-out. */
async function fetchWithin<T>(
  url: string,
  init: RequestInit,
  timeout: number,
  read: (r: Response) => Promise<T>,
): Promise<T> {
  const abort = new AbortController()
  let late = false
  const timer = setTimeout(() => {
    late = true
    abort.abort()
  }, timeout)
  try {
    return await read(await fetch(url, { credentials: 'omit', ...init, signal: abort.signal }))
  } catch (failure) {
    throw late ? hostError('request:fail timeout') : hostError(`request:fail ${reasonOf(failure)}`)
  } finally {
    clearTimeout(timer)
  }
}

/** Any answer resolves, whatever its status; only a missing one rejects. */
export const request = seam('http.request', async (o: HttpRequest): Promise<HttpAnswer> => {
  const method = o.method ?? 'GET'
  const url = method === 'GET' ? withQuery(o.url, o.data) : o.url
  const body =
    method === 'GET' || o.data === undefined ? undefined : typeof o.data === 'string' ? o.data : JSON.stringify(o.data)
  return fetchWithin(url, { method, headers: o.header, body }, o.timeout ?? TIMEOUT, async (response) => ({
    statusCode: response.status,
    data: parsed(await response.text()),
    header: Object.fromEntries(response.headers),
  }))
})

export interface UploadRequest {
  url: string
  path: LocalPath
  field: string
  form?: Record<string, string>
  onProgress?(percent: number): void
}

/** The file goes last: object storage ignores what follows it. A failed network gives no text, callers have their own. */
export const upload = seam(
  'http.upload',
  async (o: UploadRequest): Promise<{ statusCode: number; data: string; header: Record<string, string> }> => {
    const file = findFile(o.path)
    if (!file) throw hostError('')
    const blob = await file.blob().catch(() => Promise.reject(hostError('')))
    const form = new FormData()
    for (const [name, value] of Object.entries(o.form ?? {})) form.append(name, value)
    form.append(o.field, blob, fileName(o.path))
    return new Promise((resolve, reject) => {
      const call = new XMLHttpRequest()
      call.open('POST', o.url)
      call.timeout = TIMEOUT
      call.upload.onprogress = (e) => e.lengthComputable && o.onProgress?.(Math.round((e.loaded / e.total) * 100))
      call.onload = () =>
        resolve({ statusCode: call.status, data: call.responseText, header: readHeaders(call.getAllResponseHeaders()) })
      call.onerror = call.onabort = () => reject(hostError(''))
      call.ontimeout = () => reject(hostError('timeout'))
      call.send(form)
    })
  },
)

const readHeaders = (text: string): Record<string, string> =>
  Object.fromEntries(
    text
      .trim()
      .split(/[\r\n]+/)
      .map((line) => {
        const colon = line.indexOf(':')
        return [line.slice(0, colon).toLowerCase(), line.slice(colon + 1).trim()]
      }),
  )

/** Into a temporary file named after the address's last segment. */
export const download = seam(
  'http.download',
  async (o: { url: string }): Promise<{ statusCode: number; path: LocalPath }> => {
    const name = new URL(o.url, document.baseURI).pathname.split('/').pop() || 'download'
    try {
      return await fetchWithin(o.url, {}, TIMEOUT, async (response) => ({
        statusCode: response.status,
        path: addBlob(await response.blob(), safeDecode(name)),
      }))
    } catch (failure) {
      throw hostError(reasonOf(failure).includes('timeout') ? 'timeout' : '')
    }
  },
)

const safeDecode = (text: string): string => {
  try {
    return decodeURIComponent(text)
  } catch {
    return text
  }
}
