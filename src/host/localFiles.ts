/**
 * Files that live until the app ends: chosen images, downloads, drawn pictures. A `LocalPath` is opaque to callers;
 * only its last segment means something, the file's name.
 */
export type LocalPath = string

interface LocalFile {
  /** address for <img> and <video> */
  src: string
  blob(): Promise<Blob>
  /** where the phone keeps it, for other apps and plugins */
  uri?: string
}

const files = new Map<LocalPath, LocalFile>()
let count = 0

const register = (name: string, file: LocalFile): LocalPath => {
  const path = `_temp/${++count}/${name.replace(/[\\/]/g, '_') || 'file'}`
  files.set(path, file)
  return path
}

export function addBlob(blob: Blob, name: string): LocalPath {
  return register(name, { src: URL.createObjectURL(blob), blob: () => Promise.resolve(blob) })
}

export async function addPng(canvas: HTMLCanvasElement, name: string): Promise<LocalPath> {
  const blob = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, 'image/png'))
  if (!blob) throw new Error('no picture')
  return addBlob(blob, name)
}

/** A file that the phone keeps, reached through the address that its web view can read. */
export function addPhoneFile(src: string, name: string, uri?: string): LocalPath {
  return register(name, { src, uri, blob: async () => (await fetch(src)).blob() })
}

export const findFile = (path: LocalPath): LocalFile | undefined => files.get(path)

export const fileName = (path: LocalPath): string => path.split('/').pop() ?? ''

export function dropFile(path: LocalPath): void {
  const file = files.get(path)
  if (file?.src.startsWith('blob:')) URL.revokeObjectURL(file.src)
  files.delete(path)
}

/** As native plugins take a file's content. */
export async function base64Of(blob: Blob): Promise<string> {
  const reader = new FileReader()
  await new Promise((resolve, reject) => {
    reader.onload = resolve
    reader.onerror = reject
    reader.readAsDataURL(blob)
  })
  return String(reader.result).replace(/^.*,/, '')
}
