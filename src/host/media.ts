import { whileDialog } from './appLife'
import { showDialog } from './dialogs/answer'
import { codeOf, hostError, reasonOf } from './error'
import { fetchForTap } from './fetchedLater'
import { openFileDialog } from './fileDialog'
import { localSrc, saveDownload } from './files'
import { addBlob, addPhoneFile, base64Of, fileName, findFile, type LocalPath } from './localFiles'
import { onPhone, phoneSystem } from './phone'
import { refreshPermissions } from './permissionStates'
import { seam } from './seam'
import { shrinkPhoto } from './shrinkPhoto'
import { download } from './transfers'
import { actionSheet } from './ui'

export interface ChosenFile {
  path: LocalPath
  name?: string
  size: number
}
interface Choice {
  files: ChosenFile[]
  /** how many more the buyer has picked than were asked for */
  leftOut?: number
}
type Source = 'album' | 'camera'

const longestSide = 1920
const cancelled = () => hostError('chooseImage:fail cancel')

async function chooseInBrowser(count: number, sources: Source[]): Promise<Choice> {
  const photos = await openFileDialog(count > 1, !sources.includes('album'))
  if (photos.length === 0) throw cancelled()
  const files = photos.slice(0, count).map((photo) => {
    const { name, size } = photo
    return { path: addBlob(photo, name), name, size }
  })
  return { files, leftOut: Math.max(0, photos.length - count) }
}

async function chooseOnPhone(count: number, sources: Source[]): Promise<Choice> {
  const { Camera, CameraErrorCode, MediaTypeSelection } = await import('@capacitor/camera')
  const source =
    sources.length > 1
      ? sources[(await actionSheet({ items: sources.map((s) => (s === 'camera' ? '拍照' : '从相册选择')) })).index]
      : sources[0]
  const size = { quality: 80, targetWidth: longestSide, targetHeight: longestSide, correctOrientation: true }
  try {
    const results =
      source === 'camera'
        ? [await Camera.takePhoto({ ...size, includeMetadata: true })]
        : (
            await Camera.chooseFromGallery({
              ...size,
              includeMetadata: true,
              mediaType: MediaTypeSelection.Photo,
              allowMultipleSelection: count > 1,
              limit: count,
            })
          ).results
    const files = results.slice(0, count).flatMap(({ webPath, metadata }) => {
      if (!webPath) return []
      const name = `${fileName(webPath).replace(/\.\w+$/, '')}.${metadata?.format ?? 'jpeg'}`
      return [{ path: addPhoneFile(webPath, name), name, size: metadata?.size ?? 0 }]
    })
    return { files, leftOut: Math.max(0, results.length - count) } // old systems know no limit
  } catch (failure) {
    const code = codeOf(failure)
    if (code === CameraErrorCode.TakePhotoCancelled || code === CameraErrorCode.ChooseMediaCancelled) throw cancelled()
    if (code === CameraErrorCode.CameraPermissionDenied || code === CameraErrorCode.GalleryPermissionDenied) {
      await refreshPermissions()
      throw hostError('chooseImage:fail auth deny')
    }
    throw hostError(`chooseImage:fail ${reasonOf(failure)}`)
  }
}

/** Never more than `count`, and at once: `scaleForUpload` takes its time. With both sources the phone asks which one. */
export const chooseImages = seam(
  'media.chooseImages',
  async (o: { count: number; sizeType?: ['compressed']; sourceType?: Source[] }): Promise<Choice> => {
    const sources: Source[] = o.sourceType?.length ? o.sourceType : ['camera', 'album']
    return onPhone ? whileDialog(() => chooseOnPhone(o.count, sources)) : chooseInBrowser(o.count, sources)
  },
)

/**
 * Whether a chooser always tells how it ended, so that a form may wait from the tap on. Old browsers say nothing when
 * theirs is closed without a choice.
 */
export const isChoiceAnswered = seam('media.isChoiceAnswered', (): boolean => onPhone)

async function scale(chosen: ChosenFile): Promise<ChosenFile> {
  const photo = await findFile(chosen.path)?.blob()
  const small = photo && (await shrinkPhoto(photo, longestSide))
  if (!small || small === photo) return chosen
  const name = fileName(chosen.path).replace(/(\.\w+)?$/, '.jpg')
  return { path: addBlob(small, name), name, size: small.size }
}
let lastScaled: Promise<unknown> = Promise.resolve()

/** What goes up of a chosen photo. One after the other: a decoded one takes 50 MB. Phones have scaled theirs before. */
export const scaleForUpload = seam('media.scaleForUpload', async (chosen: ChosenFile): Promise<ChosenFile> => {
  if (onPhone) return chosen
  const scaled = lastScaled.then(() => scale(chosen))
  lastScaled = scaled.catch(() => {})
  return scaled
})

/** `current` is an address or an index; resolves when the preview is open, or the buyer has given it up. */
export const previewImage = seam(
  'media.previewImage',
  async ({ urls, current = 0 }: { urls: string[]; current?: string | number }): Promise<void> => {
    const file = await fetchForTap(() => import('./dialogs/Preview.vue'))
    if (!file) return
    const start = typeof current === 'number' ? current : Math.max(0, urls.indexOf(current))
    showDialog(file.default, { images: urls.map(localSrc), start })
  },
)

/** Size of an image and a local path to it; a remote one is downloaded, so that a canvas may export it. */
export const imageInfo = seam(
  'media.imageInfo',
  async (src: string): Promise<{ path: LocalPath; width: number; height: number }> => {
    try {
      let path = src
      if (!findFile(src)) {
        const answer = await download({ url: src })
        if (answer.statusCode !== 200) throw new Error(`status ${answer.statusCode}`)
        path = answer.path
      }
      const image = new Image()
      image.src = localSrc(path)
      await image.decode()
      return { path, width: image.naturalWidth, height: image.naturalHeight }
    } catch (failure) {
      throw hostError(`getImageInfo:fail ${reasonOf(failure)}`)
    }
  },
)

const ALBUM = '酥禾仓'

/** Android wants an album of the app's own; without one, iOS needs no more than the right to add. */
async function savePhoto(blob: Blob): Promise<void> {
  const { Media } = await import('@capacitor-community/media')
  const type = blob.type.startsWith('image/') ? blob.type : 'image/jpeg' // names the file's kind
  const photo = { path: `data:${type};base64,${await base64Of(blob)}` }
  if (phoneSystem === 'ios') return void (await Media.savePhoto(photo))
  const { path } = await Media.getAlbumsPath()
  await Media.createAlbum({ name: ALBUM }).catch(() => {}) // it is there already, or saving tells what is wrong
  await Media.savePhoto({ ...photo, albumIdentifier: `${path}/${ALBUM}` })
}

/** A browser saves a download. */
export const saveToAlbum = seam('media.saveToAlbum', async (path: LocalPath): Promise<void> => {
  if (!onPhone) return saveDownload(path)
  const file = findFile(path)
  if (!file) throw hostError('saveImageToPhotosAlbum:fail no such file')
  try {
    const blob = await file.blob()
    await whileDialog(() => savePhoto(blob))
  } catch (failure) {
    if (codeOf(failure) === 'accessDenied') {
      await refreshPermissions()
      throw hostError('saveImageToPhotosAlbum:fail auth deny', { errCode: 1101005 })
    }
    throw hostError(`saveImageToPhotosAlbum:fail ${reasonOf(failure)}`)
  }
})
