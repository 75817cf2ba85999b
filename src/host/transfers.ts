/*
 * Sends files up and fetches them down, both inside `whileMoving`, which races the work against a
 * timer that each sign of progress starts anew. Uploads use XMLHttpRequest; downloads use `fetch`
 * in a browser and a module of their own on a phone. An HTTP error status is still a result,
 * handed over as `statusCode`. Whatever throws or times out ends in `transferFailed`, so callers
 * meet one kind of error.
 */
import { appConfig } from '@/config/app'
import { after } from './clock'
import { decodeText } from './decodeText'
import { hostError } from './error'
import { fetchQuietly } from './fetchQuietly'
import { addBlob, fileName, findFile, type LocalPath } from './localFiles'
import { onPhone } from './phone'
import { seam } from './seam'

/** Files on their way: what the app's first screen has no use for. */
const { timeouts } = appConfig

export interface UploadRequest {
  url: string
  path: LocalPath
  field: string
  form?: Record<string, string>
  /**
   * Whole percents from 0 to 100. It is not called while the total size is unknown.
   */
  onProgress?(percent: number): void
}

/**
 * Names become lower case, so look them up that way. Of a repeated name only the last line stays.
 */
const readHeaders = (text: string): Record<string, string> =>
  Object.fromEntries(
    text
      .trim()
      .split(/[\r\n]+/)
      .map((line) => {
        // Only the first colon divides: `Date: Mon 10:20` gives `date` and `Mon 10:20`.
        const colon = line.indexOf(':')
        return [line.slice(0, colon).toLowerCase(), line.slice(colon + 1).trim()]
      }),
  )

/** Only this kind of request tells its progress. */
const send = (o: UploadRequest, form: FormData, signal: AbortSignal, moved: () => void) =>
  new Promise<{ statusCode: number; data: string; header: Record<string, string> }>((resolve, reject) => {
    const call = new XMLHttpRequest()
    // Ends the request when `whileMoving` gives up. An aborted call fires neither `onload` nor
    // `onerror`, so this promise stays open, but the race is decided by then.
    signal.onabort = () => call.abort()
    // Bytes count as movement even when the total is unknown. Nothing is reported while the server
    // works on its answer, so that wait has to fit into one span of patience.
    call.upload.onprogress = ({ lengthComputable, loaded, total }) => {
      moved()
      if (lengthComputable) o.onProgress?.(Math.round((loaded / total) * 100))
    }
    call.onload = () =>
      resolve({ statusCode: call.status, data: call.responseText, header: readHeaders(call.getAllResponseHeaders()) })
    call.onerror = reject
    call.open('POST', o.url)
    call.send(form)
  })

/** Buyers read the text of a failed transfer. An empty one leaves it to the caller, who knows what was sent. */
const transferFailed = () => {
  // As this never returns, `.catch(transferFailed)` leaves the type of the promise as it was.
  throw hostError('')
}

/** The file goes last: object storage ignores what follows it. */
export const upload = seam(
  'http.upload',
  (o: UploadRequest): Promise<{ statusCode: number; data: string; header: Record<string, string> }> =>
    whileMoving(timeouts.upload, async (signal, moved) => {
      const blob = await findFile(o.path)?.blob()
      // This text does not reach the caller: `transferFailed` puts its own error in place of it.
      if (!blob) throw new Error('no such file')
      const form = new FormData()
      for (const [name, value] of Object.entries(o.form ?? {})) form.append(name, value)
      form.append(o.field, blob, fileName(o.path))
      return send(o, form, signal, moved)
    }).catch(transferFailed),
)

/** Gives up after a time without progress, however long the whole takes. */
async function whileMoving<T>(
  patience: number,
  run: (signal: AbortSignal, moved: () => void) => Promise<T>,
): Promise<T> {
  const abort = new AbortController()
  let stopTimer = () => {}
  let moved = () => {}
  const stuck = new Promise<never>((_, reject) => {
    // The promise runs its function at once, so the real `moved` is in place before the first call
    // below.
    moved = () => {
      stopTimer()
      stopTimer = after(patience, () => {
        // Rejecting before aborting lets the timeout decide the race, not the error that the abort
        // causes in `run`.
        reject(new Error('timeout'))
        abort.abort()
      })
    }
  })
  // The clock runs from the start, so a request that never gets going is given up too.
  moved()
  try {
    return await Promise.race([run(abort.signal, moved), stuck])
  } finally {
    // Without this the timer would still fire after the end and abort a finished request.
    stopTimer()
  }
}

/**
 * Reads piece by piece because `response.blob()` alone shows no movement until the whole body is
 * there, and a long download would time out.
 */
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
    whileMoving(timeouts.download, async (signal, moved) => {
      // The query is not part of the name: `/a/cake.png?v=2` gives `cake.png`.
      const name = decodeText(new URL(url, document.baseURI).pathname.split('/').pop() ?? '')
      if (onPhone) {
        const { downloadOnPhone } = await fetchQuietly(() => import('./downloadOnPhone'))
        return downloadOnPhone(url, name, moved)
      }
      const response = await fetch(url, { credentials: 'omit', signal })
      // The body is kept whatever the status, so a 404 also yields a file. Callers have to look at
      // `statusCode`.
      return { statusCode: response.status, path: addBlob(await readBody(response, moved), name) }
    }).catch(transferFailed),
)
