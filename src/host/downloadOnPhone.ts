import { Capacitor } from '@capacitor/core'
import { FileTransfer, type FileTransferError } from '@capacitor/file-transfer'
import { Directory, Filesystem } from '@capacitor/filesystem'
import { now } from './clock'
import { addPhoneFile, type LocalPath } from './localFiles'

/** Straight into the phone's storage: a web view would hold a large file in memory. */
export async function downloadOnPhone(
  url: string,
  name: string,
  moved: () => void,
): Promise<{ statusCode: number; path: LocalPath }> {
  const folder = { path: `downloads/${now()}`, directory: Directory.Cache }
  await Filesystem.mkdir({ ...folder, recursive: true })
  const { uri } = await Filesystem.getUri({
    ...folder,
    path: `${folder.path}/${name.replace(/[\\/:]/g, '_') || 'file'}`,
  })
  const progress = await FileTransfer.addListener('progress', (step) => step.url === url && moved())
  try {
    await FileTransfer.downloadFile({ url, path: uri, progress: true })
    return { statusCode: 200, path: addPhoneFile(Capacitor.convertFileSrc(uri), name, uri) }
  } catch (failure) {
    const { httpStatus } = (failure as { data?: FileTransferError }).data ?? {}
    if (httpStatus) return { statusCode: httpStatus, path: '' }
    throw failure
  } finally {
    await progress.remove()
  }
}
