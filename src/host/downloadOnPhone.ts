import { Capacitor } from '@capacitor/core'
import { FileTransfer, type FileTransferError } from '@capacitor/file-transfer'
import { Directory, Filesystem } from '@capacitor/filesystem'
import { appConfig } from '@/config/app'
import { now } from './clock'
import { exactText } from './exactText'
import { addPhoneFile, type LocalPath } from './localFiles'

/** The answer's status. The official plugin asks an Android before 11 for all the buyer's files, wherever this one goes. */
async function transfer(url: string, path: string): Promise<number> {
  if (Capacitor.getPlatform() === 'android') {
    return (await exactText.download({ url, path, timeout: appConfig.timeouts.download })).status
  }
  try {
    await FileTransfer.downloadFile({ url, path, progress: true })
    return 200
  } catch (failure) {
    const { httpStatus } = failure as FileTransferError
    if (httpStatus) return httpStatus
    throw failure
  }
}

/** Straight into the phone's storage: a web view would hold a large file in memory. */
export async function downloadOnPhone(
  url: string,
  name: string,
  moved: () => void,
): Promise<{ statusCode: number; path: LocalPath }> {
  const folder = { path: `downloads/${now()}`, directory: Directory.Cache }
  await Filesystem.mkdir({ ...folder, recursive: true })
  // plain letters: native code takes the address for a path, and the other way round
  const file = name.replace(/[^\w.-]+/g, '_') || 'file'
  const { uri } = await Filesystem.getUri({ ...folder, path: `${folder.path}/${file}` })
  const plugin = Capacitor.getPlatform() === 'android' ? exactText : FileTransfer
  const progress = await plugin.addListener('progress', (step) => step.url === url && moved())
  try {
    const statusCode = await transfer(url, uri)
    return { statusCode, path: statusCode < 300 ? addPhoneFile(Capacitor.convertFileSrc(uri), name, uri) : '' }
  } finally {
    await progress.remove()
  }
}
