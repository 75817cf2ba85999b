import { after } from '../clock'
import type { PhoneRequest } from './bridge'

let files = 0

/**
 * A request that the phone makes, with the answer's text as it came: the official request plugin reads JSON by itself
 * and rounds large ids. Two other official ways don't look at what they carry. Not yet run on a phone.
 */
async function send({ method, url, headers, body = '' }: PhoneRequest): Promise<{ status: number; text: string }> {
  if (method === 'GET') {
    const answer = await fetch(url, { headers, credentials: 'omit' })
    return { status: answer.status, text: await answer.text() }
  }
  const [{ Directory, Encoding, Filesystem }, { FileTransfer }] = await Promise.all([
    import('@capacitor/filesystem'),
    import('@capacitor/file-transfer'),
  ])
  const file = { path: `request-${++files}.json`, directory: Directory.Cache }
  const { uri } = await Filesystem.writeFile({ ...file, data: body || '{}', encoding: Encoding.UTF8 })
  try {
    // with a content type of its own the file is the body, and not a part of a form
    const answer = await FileTransfer.uploadFile({ url, path: uri, method, headers, chunkedMode: true })
    return { status: Number(answer.responseCode), text: answer.response ?? '' }
  } catch (failure) {
    const { httpStatus, body: text = '' } = (failure as { data?: { httpStatus?: number; body?: string } }).data ?? {}
    if (!httpStatus) throw failure
    return { status: httpStatus, text }
  } finally {
    Filesystem.deleteFile(file).catch(() => {}) // the phone clears its cache by itself
  }
}

/** Rejects with the code "TIMEOUT" when no answer comes in time. */
export async function requestText(request: PhoneRequest): Promise<{ status: number; text: string }> {
  let stopTimer = () => {}
  const late = new Promise<never>((_, reject) => {
    if (request.timeout) stopTimer = after(request.timeout, () => reject({ code: 'TIMEOUT' }))
  })
  try {
    return await Promise.race([send(request), late])
  } finally {
    stopTimer()
  }
}
