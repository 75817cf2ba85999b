import { registerPlugin } from '@capacitor/core'
import { whileDialog } from './appLife'
import { hostError, reasonOf } from './error'
import { addBlob, addPng, base64Of, dropFile, fileName, findFile, type LocalPath } from './localFiles'
import { onPhone } from './phone'
import { seam } from './seam'

export type { LocalPath }

/** Address for <img> and <video>; any other address stays as it is. */
export const localSrc = seam('files.localSrc', (path: LocalPath): string => findFile(path)?.src ?? path)

export const fileExists = seam(
  'files.fileExists',
  async (path: LocalPath): Promise<boolean> => findFile(path) !== undefined,
)

export const removeFile = seam('files.removeFile', async (path: LocalPath): Promise<void> => dropFile(path))

const extensions: Record<string, string> = {
  'application/pdf': 'pdf',
  'image/png': 'png',
  'image/jpeg': 'jpg',
  'image/gif': 'gif',
  'image/webp': 'webp',
  'image/bmp': 'bmp',
}

/**
 * The extension that a document or picture should have, by the type that it was served with; "" for other files. Phones
 * don't keep that type, so there a PDF is known by its first letters.
 */
export const fileTypeOf = seam('files.fileTypeOf', async (path: LocalPath): Promise<string> => {
  const blob = await findFile(path)?.blob()
  if (!blob) return ''
  const served = extensions[blob.type.replace(/;.*/s, '').trim().toLowerCase()]
  return served ?? ((await blob.slice(0, 5).text()) === '%PDF-' ? 'pdf' : '')
})

/** A browser's way to keep a file. */
export function saveDownload(path: LocalPath, name = fileName(path)): void {
  Object.assign(document.createElement('a'), { href: localSrc(path), download: name }).click()
}

/** Viewers are other apps, which read a real file and judge it by its name. */
async function openOnPhone(blob: Blob, name: string): Promise<void> {
  const [{ Directory, Filesystem }, { FileViewer }] = await Promise.all([
    import('@capacitor/filesystem'),
    import('@capacitor/file-viewer'),
  ])
  const place = { path: `documents/${name}`, directory: Directory.Cache }
  const { uri } = await Filesystem.writeFile({ ...place, data: await base64Of(blob), recursive: true })
  await whileDialog(() => FileViewer.openDocumentFromLocalPath({ path: uri }))
}

/** A tab of its own for what the browser can show. Everything else is saved, and so is what it keeps from opening. */
function openInBrowser(path: LocalPath, blob: Blob, name: string): void {
  if (/\.pdf$/i.test(name) && navigator.pdfViewerEnabled) {
    // whatever type the server gave it: a web page would run there as a part of this app
    const document = addBlob(new Blob([blob], { type: 'application/pdf' }), name)
    if (window.open(localSrc(document), '_blank')) return
  }
  saveDownload(path, name)
}

/**
 * Shows a document in the phone's viewer, whose own menu shares and saves it. `fileType`, such as "pdf", is for files
 * whose name says nothing, or something else. Rejects when no viewer takes the file.
 */
export const openDocument = seam(
  'files.openDocument',
  async ({ path, fileType }: { path: LocalPath; fileType?: string }): Promise<void> => {
    try {
      const blob = await findFile(path)?.blob()
      if (!blob) throw new Error('no such file')
      const isNamed = !fileType || path.toLowerCase().endsWith(`.${fileType.toLowerCase()}`)
      const name = isNamed ? fileName(path) : `${fileName(path)}.${fileType}`
      if (onPhone) await openOnPhone(blob, name)
      else openInBrowser(path, blob, name)
    } catch (failure) {
      throw hostError(`openDocument:fail ${reasonOf(failure)}`)
    }
  },
)

/** Writes a picture of any kind, given as a data URL, as a PNG file. */
export const writePng = seam('files.writePng', async (dataUrl: string, name: string): Promise<LocalPath> => {
  try {
    const image = new Image()
    image.src = dataUrl
    await image.decode()
    const canvas = document.createElement('canvas')
    canvas.width = image.naturalWidth
    canvas.height = image.naturalHeight
    canvas.getContext('2d')?.drawImage(image, 0, 0)
    return await addPng(canvas, name)
  } catch (failure) {
    throw hostError(`writePng:fail ${reasonOf(failure)}`)
  }
})

/** A copy that the buyer finds in the phone's files, below this app's name. Rejects when one of that name is there. */
export const copyToDocuments = seam('files.copyToDocuments', async (path: LocalPath, name: string): Promise<string> => {
  if (!onPhone) {
    saveDownload(path, name)
    return name
  }
  const { Directory, Filesystem } = await import('@capacitor/filesystem')
  const to = { path: name, directory: Directory.Documents }
  const isTaken = await Filesystem.stat(to).then(
    () => true,
    () => false,
  )
  const file = findFile(path)
  if (isTaken || !file) throw hostError(`copyTo:fail ${isTaken ? 'file exists' : 'no such file'}`)
  // from file to file: a large one would not fit into the web view's memory
  if (file.uri) return (await Filesystem.copy({ from: file.uri, to: name, toDirectory: Directory.Documents })).uri
  return (await Filesystem.writeFile({ ...to, data: await base64Of(await file.blob()) })).uri
})

const exporter = registerPlugin<{
  chooseAndroidDirectory(): Promise<{ directoryUri: string }>
  exportAttachmentToAndroidDirectory(o: {
    sourceFilePath: string
    directoryUriString: string
    fileName: string
    mimeType: string
  }): Promise<{ savedUri: string }>
}>('contentFileExporter')

/** Android hands out folders one by one. In a browser the folder is the one for downloads. */
export const contentFileExporter = {
  /** The folder's address; a cancelled choice rejects with "取消选择". */
  chooseAndroidDirectory: seam('files.contentFileExporter.chooseAndroidDirectory', async (): Promise<string> => {
    if (!onPhone) return 'downloads'
    return (await whileDialog(() => exporter.chooseAndroidDirectory())).directoryUri
  }),
  exportAttachmentToAndroidDirectory: seam(
    'files.contentFileExporter.exportAttachmentToAndroidDirectory',
    async (path: LocalPath, directoryUriString: string, fileName: string, mimeType: string): Promise<string> => {
      if (!onPhone) {
        saveDownload(path, fileName)
        return fileName
      }
      const sourceFilePath = (findFile(path)?.uri ?? '').replace(/^file:\/\//, '')
      const file = { sourceFilePath, directoryUriString, fileName, mimeType }
      return (await exporter.exportAttachmentToAndroidDirectory(file)).savedUri
    },
  ),
}
