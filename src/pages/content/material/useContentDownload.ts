/*
 * Downloads a material's attachments one by one and hands each to what the system offers: a
 * directory the buyer picks on Android, the documents folder on iOS, and elsewhere a viewer for
 * the document types it lists. File names are cleaned and given an ending first. A second call
 * during a run is turned away, and a failure ends the run with a message and false instead of an
 * exception.
 */
import { ref } from 'vue'
import { fileExtensionOf } from '@/base/media/fileNames'
import { showFailure } from '@/base/request/showError'
import { toText } from '@/base/values'
import { now } from '@/host/clock'
import { contentFileExporter, copyToDocuments, openDocument, type LocalPath } from '@/host/files'
import { download } from '@/host/transfers'
import { log } from '@/host/log'
import { phoneSystem } from '@/host/phone'
import { systemInfo } from '@/host/system'
import { toast } from '@/host/ui'
import { contentLibraryApi, type ContentDownloadItem } from '../contentLibrary'

const office = 'application/vnd.openxmlformats-officedocument'
/**
 * Keys are lower case and without the dot, the form in which `save` looks them up.
 */
export const ATTACHMENT_MIME_TYPES: Readonly<Record<string, string>> = {
  csv: 'text/csv',
  doc: 'application/msword',
  docx: `${office}.wordprocessingml.document`,
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
  pdf: 'application/pdf',
  png: 'image/png',
  ppt: 'application/vnd.ms-powerpoint',
  pptx: `${office}.presentationml.presentation`,
  xls: 'application/vnd.ms-excel',
  xlsx: `${office}.spreadsheetml.sheet`,
  zip: 'application/zip',
}
const OPENABLE_DOCUMENT_TYPES = ['doc', 'docx', 'pdf', 'ppt', 'pptx', 'xls', 'xlsx']

/** Fit for every file system; never a path. */
export function toSafeFileName(text: string): string {
  // Keeps what follows the last slash of either kind. A text that ends in a slash, such as
  // '..\..\', leaves nothing, and the default name steps in.
  const name = text.split(/[\\/]/).pop() || '附件'
  return name.replace(/[\\/:*?"<>|]/g, '_').trim() || '附件'
}

export function attachmentFileName({ name, url, extension }: ContentDownloadItem): string {
  const ending = extension.replace(/^\./, '').toLowerCase() || fileExtensionOf(name) || fileExtensionOf(url)
  const safe = toSafeFileName(name)
  // The ending is added only where it is missing: '价目表' with 'xlsx' becomes '价目表.xlsx', while
  // 'a.PDF' with 'pdf' stays as it is.
  return ending && !safe.toLowerCase().endsWith(`.${ending}`) ? `${safe}.${ending}` : safe
}

function osName(): string {
  try {
    return systemInfo().osName.toLowerCase()
  } catch {
    // An empty name matches neither system, so `save` takes its last branch.
    return ''
  }
}

/** What a buyer reads when a file could not be saved. */
export function downloadFailureText(failure: unknown): string {
  const { code, errMsg, message } = (failure ?? {}) as { code?: unknown; errMsg?: unknown; message?: unknown }
  const text = toText(message ?? errMsg ?? (typeof failure === 'string' ? failure : ''))
  // The text is lowered before the search, so the parts have to be given in lower case.
  const says = (...parts: string[]) => parts.some((part) => text.toLowerCase().includes(part))
  if (code === 13900002) return '系统文件目录暂不可写，请重新选择“下载”目录后重试'
  if (code === 13900012 || says('permission', 'authorize', 'auth deny'))
    return '没有文件保存权限，请在系统设置中开启权限'
  // Also catches the error thrown by `fetchFile`, which carries the status in its text, as in
  // '下载失败(403)'.
  if (says('404', '403')) return '附件下载地址已失效，请刷新页面后重试'
  if (says('取消保存', '取消选择', 'cancel')) return '已取消选择下载位置'
  return text || '附件下载失败，请稍后重试'
}

/**
 * Keeps the query and fragment out of the logged address: 'a.pdf?sign=1' is logged as 'a.pdf'.
 */
const withoutQuery = (url: string) => url.split(/[?#]/)[0]

async function fetchFile({ url }: ContentDownloadItem): Promise<LocalPath> {
  if (!url) throw new Error('附件下载地址暂不可用')
  const { statusCode, path } = await download({ url }).catch((failure: unknown) => {
    log('error', '[ContentDownload] 附件临时下载失败:', { url: withoutQuery(url), error: failure })
    throw failure
  })
  // A download can resolve with an error status, and its file must not be saved as the attachment.
  if (statusCode >= 200 && statusCode < 300) return path
  log('warn', '[ContentDownload] 附件下载响应异常:', { url: withoutQuery(url), statusCode })
  throw new Error(`下载失败(${statusCode})`)
}

/** A file of that name may be there from an earlier download: this one gets the time into its name. */
async function copyToIosDocuments(path: LocalPath, name: string): Promise<string> {
  try {
    // The `await` matters: without it a rejected copy would leave the function past this `catch`,
    // and the second name would not be tried.
    return await copyToDocuments(path, name)
  } catch {
    // The time goes before the ending, so the type stays readable: 'a.pdf' becomes 'a_1700.pdf' if
    // the clock says 1700. A dot in first place does not count as the start of an ending.
    const dot = name.lastIndexOf('.')
    const end = dot > 0 ? dot : name.length
    return copyToDocuments(path, `${name.slice(0, end)}_${now()}${name.slice(end)}`).catch(() => {
      throw new Error('附件写入 iPhone 文件目录失败')
    })
  }
}

/** Saves attachments where the buyer's phone keeps such files, one after the other. */
export function useContentDownload() {
  const downloading = ref(false)
  /** percent */
  const progress = ref(0)

  async function save(item: ContentDownloadItem, os: string, directory: string): Promise<void> {
    const path = await fetchFile(item)
    const name = attachmentFileName(item)
    // Taken from the final name, so the type matches the ending the file is saved with.
    const extension = fileExtensionOf(name)
    if (os === 'android') {
      const type = ATTACHMENT_MIME_TYPES[extension] ?? 'application/octet-stream'
      const saved = await contentFileExporter.exportAttachmentToAndroidDirectory(path, directory, name, type)
      log('info', '[ContentDownload] Android 附件已保存到:', saved)
    } else if (os === 'ios') {
      const saved = await copyToIosDocuments(path, name)
      log('info', '[ContentDownload] iOS 附件已保存到“我的 iPhone/酥禾仓”:', saved)
    } else if (OPENABLE_DOCUMENT_TYPES.includes(extension)) await openDocument({ path, fileType: extension })
  }

  /** True when all that was asked for is saved. Without an id that is every attachment. */
  async function downloadContent(contentId: string, attachmentId?: string): Promise<boolean> {
    // The flag is set with no wait in between, so two quick taps cannot both start a run.
    if (downloading.value) return false
    downloading.value = true
    progress.value = 0
    try {
      const { items } = await contentLibraryApi.getDownloadManifest(contentId)
      const wanted = attachmentId ? items.filter(({ id }) => id === attachmentId) : items
      if (!wanted.length) throw new Error('当前素材没有可下载附件')
      const os = osName()
      // Asked once, before the first download, and used for all files. An empty answer ends the
      // run below.
      const directory = os === 'android' ? await contentFileExporter.chooseAndroidDirectory() : ''
      if (os === 'android' && !directory) throw new Error('未选择下载目录')
      for (const [i, item] of wanted.entries()) {
        // Waits for each file. The first failure skips the rest, but files already saved stay
        // where they are.
        await save(item, os, directory)
        // Counts whole files, not bytes: three files give 33, 67 and 100.
        progress.value = Math.round(((i + 1) / wanted.length) * 100)
      }
      const done = { android: '已保存到所选目录', ios: '已保存到我的 iPhone' }[phoneSystem] ?? '附件下载完成'
      toast({ title: done, icon: 'success' })
      return true
    } catch (failure) {
      log('error', '[ContentDownload] 附件下载失败:', failure)
      showFailure(failure, downloadFailureText(failure))
      return false
    } finally {
      downloading.value = false
    }
  }

  return { downloading, progress, downloadContent }
}
