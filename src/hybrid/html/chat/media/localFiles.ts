import { after } from '@/host/clock'

/** ms: a file that a phone can't read at all would keep every later message waiting. */
const READING_TIMEOUT = 15_000

/** However often it is tried. */
export class UnreadableError extends Error {}

/** `begin` gets the file's address in the page, which is gone once `read` has an answer. */
async function readLocally<T>(
  file: File,
  failure: string,
  begin: (address: string, done: (result: T | undefined) => void) => () => void,
): Promise<T> {
  const address = URL.createObjectURL(file)
  let cancel = () => {}
  let release = () => {}
  const result = await new Promise<T | undefined>((resolve) => {
    cancel = after(READING_TIMEOUT, () => resolve(undefined))
    release = begin(address, resolve)
  })
  cancel()
  release()
  URL.revokeObjectURL(address)
  if (!result) throw new UnreadableError(failure)
  return result
}

export function readImageSize(file: File): Promise<{ width: number; height: number }> {
  return readLocally(file, '无法读取图片', (address, done) => {
    const image = new Image()
    image.onload = () => done({ width: image.naturalWidth, height: image.naturalHeight })
    image.onerror = () => done(undefined)
    image.src = address
    return () => image.removeAttribute('src')
  })
}

export function readVideoMetadata(file: File): Promise<{ width: number; height: number; durationMillis: number }> {
  return readLocally(file, '无法读取视频信息', (address, done) => {
    const video = document.createElement('video')
    video.preload = 'metadata'
    video.onloadedmetadata = () => {
      const { videoWidth: width, videoHeight: height, duration } = video
      const isReadable = width > 0 && height > 0 && Number.isFinite(duration) && duration > 0
      done(isReadable ? { width, height, durationMillis: Math.round(duration * 1000) } : undefined)
    }
    video.onerror = () => done(undefined)
    video.src = address
    return () => {
      video.removeAttribute('src')
      video.load()
    }
  })
}

/** Bytes that are compared at a time: a whole video twice is more than a cheap phone holds. */
const CHUNK = 1 << 20

const bytesOf = async (file: File, start: number) =>
  new Uint8Array(await file.slice(start, start + CHUNK).arrayBuffer())

/** Whatever their names: a phone gives a photo that is chosen anew another one. */
export async function isSameFile(one: File, other: File): Promise<boolean> {
  if (one.size !== other.size) return false
  try {
    for (let start = 0; start < one.size; start += CHUNK) {
      const [bytes, others] = await Promise.all([bytesOf(one, start), bytesOf(other, start)])
      if (!bytes.every((byte, i) => byte === others[i])) return false
    }
    return true
  } catch {
    return false // one of them is gone from the phone
  }
}
