import { Capacitor } from '@capacitor/core'
import type { FileTransferError } from '@capacitor/file-transfer'
import { after } from './clock'
import { exactText } from './exactText'
import type { PhoneRequest } from './frame/bridge'
import { seam } from './seam'

interface TextAnswer {
  status: number
  text: string
  /** names in lower case */
  headers: Record<string, string>
}

let files = 0

async function sendFile({ method, url, headers, body }: PhoneRequest): Promise<TextAnswer> {
  const [{ Directory, Encoding, Filesystem }, { FileTransfer }] = await Promise.all([
    import('@capacitor/filesystem'),
    import('@capacitor/file-transfer'),
  ])
  const file = { path: `request-${++files}.json`, directory: Directory.Cache }
  // with a content type, written just so, the file is the body, and not a part of a form
  const { 'content-type': type = 'application/json', ...others } = Object.fromEntries(new Headers(headers))
  const { uri } = await Filesystem.writeFile({ ...file, data: body || '{}', encoding: Encoding.UTF8 })
  try {
    const answer = await FileTransfer.uploadFile({
      url,
      path: uri,
      method,
      headers: { ...others, 'Content-Type': type },
      chunkedMode: true,
    })
    return { status: Number(answer.responseCode), text: answer.response ?? '', headers: answer.headers ?? {} }
  } catch (failure) {
    const { httpStatus, body: text = '', headers = {} } = failure as FileTransferError
    if (!httpStatus) throw failure
    return { status: httpStatus, text, headers }
  } finally {
    Filesystem.deleteFile(file).catch(() => {}) // the phone clears its cache by itself
  }
}

/**
 * A request that the phone makes, with the answer's text as it came: the official request plugin reads JSON by itself
 * and rounds large ids. Sending a file does not, but an Android before 11 asks the buyer for all his files first. Not yet
 * run on a phone.
 */
async function send(request: PhoneRequest): Promise<TextAnswer> {
  if (request.method !== 'GET') {
    return Capacitor.getPlatform() === 'android' ? exactText.request(request) : sendFile(request)
  }
  const answer = await fetch(request.url, { headers: request.headers, credentials: 'omit' })
  return { status: answer.status, text: await answer.text(), headers: Object.fromEntries(answer.headers) }
}

/** Rejects with the code "TIMEOUT" when no answer comes in time. */
export const requestText = seam('phoneText.requestText', async (request: PhoneRequest): Promise<TextAnswer> => {
  let stopTimer = () => {}
  const late = new Promise<never>((_, reject) => {
    if (request.timeout) stopTimer = after(request.timeout, () => reject({ code: 'TIMEOUT' }))
  })
  try {
    const { headers, ...answer } = await Promise.race([send(request), late])
    const inLowerCase = Object.entries(headers).map(([name, value]) => [name.toLowerCase(), value])
    return { ...answer, headers: Object.fromEntries(inLowerCase) }
  } finally {
    stopTimer()
  }
})
