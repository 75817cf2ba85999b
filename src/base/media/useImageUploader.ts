/*
 * Keeps a form's list of public pictures and uploads what the buyer picks. useImageList holds the
 * items and does the choosing; here each upload turns into an item that can be shown at once,
 * since its address is lasting and needs no further request. An item that fails to load goes
 * through one automatic reload, then to the error status, from which a retry brings it back.
 */
import { nextTick } from 'vue'
import { previewImage as openPreview } from '@/host/media'
import { uploadApi } from './upload'
import { useImageList, type ImageListOptions } from './useImageList'

export interface UploadedImageItem {
  objectKey: string
  /**
   * Stays when previewUrl is taken away, so that a reload or retry has an address to return to.
   */
  resourceUrl: string
  /** absent while the picture is not shown */
  previewUrl?: string
  status: 'ready' | 'error'
  autoReloadAttempted: boolean
}

const toItem = (objectKey: string, url: string): UploadedImageItem => ({
  objectKey,
  resourceUrl: url,
  previewUrl: url,
  status: 'ready',
  autoReloadAttempted: false,
})

/** Pictures that everybody may see, such as those of a review: each is shown at its own address. */
export function useImageUploader({ maxCount, scene, noun = '图片' }: ImageListOptions) {
  const list = useImageList<UploadedImageItem>({ maxCount, noun }, async (path) => {
    const [result] = await uploadApi.uploadBuyerImagesToQiniu([path], { scene })
    if (!result?.objectKey || !result.url) throw new Error('七牛上传结果无效')
    return toItem(result.objectKey, result.url)
  })
  const { imageItems, uploading, changeItem } = list

  async function addImages(): Promise<void> {
    if (!uploading.value) await list.addItems()
  }

  function retryImage(index: number): void {
    const item = imageItems.value[index]
    // A new item also clears autoReloadAttempted, so a retry earns another automatic reload.
    if (item) changeItem(index, toItem(item.objectKey, item.resourceUrl))
  }

  /** A picture that fails to load is loaded once more by itself. */
  async function handleImageError(index: number, url: string): Promise<void> {
    const item = imageItems.value[index]
    // An error from an address that is no longer shown, or for an item already given up, changes
    // nothing.
    if (item?.status !== 'ready' || item.previewUrl !== url) return
    if (item.autoReloadAttempted) return changeItem(index, { previewUrl: undefined, status: 'error' })
    changeItem(index, { previewUrl: undefined, autoReloadAttempted: true })
    // Vue has to render without the address first; removing and restoring it within one tick would
    // leave the image as it was.
    await nextTick()
    // The list may have changed during the tick, and the index may now belong to another picture.
    if (imageItems.value[index]?.objectKey === item.objectKey) changeItem(index, { previewUrl: item.resourceUrl })
  }

  async function previewImage(index: number): Promise<void> {
    const item = imageItems.value[index]
    if (item?.status === 'ready' && item.previewUrl) {
      await openPreview({ urls: list.readyUrls(), current: item.previewUrl })
    }
  }

  function setInitialImages(addresses: string[]): void {
    // The address doubles as the object key here. Empty addresses are left out, and replaceItems
    // cuts the rest to maxCount.
    list.replaceItems(addresses.filter(Boolean).map((address) => toItem(address, address)))
  }

  return {
    imageItems,
    uploading,
    isBusy: uploading,
    unfinished: list.unfinished,
    objectKeys: list.objectKeys,
    hasUnreadyImages: list.hasUnreadyImages,
    addImages,
    retryImage,
    handleImageError,
    previewImage,
    removeImage: list.removeImage,
    restoreImages: list.restoreImages,
    resetImages: list.resetImages,
    setInitialImages,
  }
}
