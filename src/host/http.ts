import { Capacitor } from '@capacitor/core'
import { appConfig } from '@/config/app'
import { after } from './clock'
import { decodeText } from './decodeText'
import { hostError, reasonOf } from './error'
import { addBlob, fileName, findFile, type LocalPath } from './localFiles'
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

const parsed = (text: string): unknown => {
  try {
    return JSON.parse(text)
  } catch {
    return text
  }
}

/** The timer rejects by itself: what a phone has begun to send cannot be aborted. */
async function within<T>(ms: number, run: (signal: AbortSignal) => Promise<T>): Promise<T> {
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
  const { method = 'GET', data } = o
  const sendsBody = method !== 'GET' && data != null
  const isRecord = sendsBody && typeof data !== 'string'
  try {
    const headers = new Headers(o.header)
    if (isRecord && !headers.has('content-type')) headers.set('content-type', 'application/json')
    return await within(o.timeout ?? timeouts.request, async (signal) => {
      const response = await fetch(method === 'GET' ? withQuery(o.url, data) : o.url, {
        method,
        headers,
        body: sendsBody ? (isRecord ? JSON.stringify(data) : String(data)) : undefined,
        credentials: 'omit',
        cache: 'no-store', // else an engine holds an equal request back until the older one has its answer
        signal,
      })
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

export interface UploadRequest {
  url: string
  path: LocalPath
  field: string
  form?: Record<string, string>
  onProgress?(percent: number): void
}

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

/** Only this kind of request tells its progress. */
const send = (o: UploadRequest, form: FormData, signal: AbortSignal) =>
  new Promise<{ statusCode: number; data: string; header: Record<string, string> }>((resolve, reject) => {
    const call = new XMLHttpRequest()
    signal.onabort = () => call.abort()
    call.upload.onprogress = (e) => e.lengthComputable && o.onProgress?.(Math.round((e.loaded / e.total) * 100))
    call.onload = () =>
      resolve({ statusCode: call.status, data: call.responseText, header: readHeaders(call.getAllResponseHeaders()) })
    call.onerror = reject
    call.open('POST', o.url)
    call.send(form)
  })

/** Buyers read the text of a failed transfer. An empty one leaves it to the caller, who knows what was sent. */
const transferFailed = () => {
  throw hostError('')
}

/** The file goes last: object storage ignores what follows it. */
export const upload = seam(
  'http.upload',
  (o: UploadRequest): Promise<{ statusCode: number; data: string; header: Record<string, string> }> =>
    within(timeouts.upload, async (signal) => {
      const blob = await findFile(o.path)?.blob()
      if (!blob) throw new Error('no such file')
      const form = new FormData()
      for (const [name, value] of Object.entries(o.form ?? {})) form.append(name, value)
      form.append(o.field, blob, fileName(o.path))
      return send(o, form, signal)
    }).catch(transferFailed),
)

/** Gives up after a time without progress, however long the whole takes. */
async function whileMoving<T>(run: (signal: AbortSignal, moved: () => void) => Promise<T>): Promise<T> {
  const abort = new AbortController()
  let stopTimer = () => {}
  let moved = () => {}
  const stuck = new Promise<never>((_, reject) => {
    moved = () => {
      stopTimer()
      stopTimer = after(timeouts.download, () => {
        reject(new Error('timeout'))
        abort.abort()
      })
    }
  })
  moved()
  try {
    return await Promise.race([run(abort.signal, moved), stuck])
  } finally {
    stopTimer()
  }
}

async function readBody(response: Response, moved: () => void): Promise<Blob> {
  const reader = response.body?.getReader()
  if (!reader) return response.blob()
  const parts: Uint8Array<ArrayBuffer>[] = []
  for (let part = await reader.read(); !part.done; part = await reader.read()) {
    parts.push(part.value)
    moved()
  }
  return new Blob(parts, { type: response.headers.get('content-type') ?? '' })
}

/** Into a temporary file named after the address's last segment. */
export const download = seam(
  'http.download',
  ({ url }: { url: string }): Promise<{ statusCode: number; path: LocalPath }> =>
    whileMoving(async (signal, moved) => {
      const name = decodeText(new URL(url, document.baseURI).pathname.split('/').pop() ?? '')
      if (Capacitor.isNativePlatform()) {
        const { downloadOnPhone } = await import('./downloadOnPhone')
        return downloadOnPhone(url, name, moved)
      }
      const response = await fetch(url, { credentials: 'omit', signal })
      return { statusCode: response.status, path: addBlob(await readBody(response, moved), name) }
    }).catch(transferFailed),
)
