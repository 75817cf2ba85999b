import { computed } from 'vue'
import { showError } from '@/base/request/showError'
import { now } from '@/host/clock'
import { previewImage as openPreview } from '@/host/media'
import { toast } from '@/host/ui'
import { toHttps } from './toHttps'
import { uploadApi } from './upload'
import { useImageList, type ImageListOptions } from './useImageList'

/** How long a temporary link counts as good after it came, in ms. */
export const TEMP_IMAGE_URL_TTL_MS = 300_000
/** A preview takes a while: a link with less left is renewed first. */
const LEAST_PREVIEW_LIFE = 30_000

export interface PrivateImageItem {
  objectKey: string
  previewUrl?: string
  /** ms; absent for files of the package */
  previewExpiresAt?: number
  status: 'resolving' | 'ready' | 'error'
  autoRefreshAttempted: boolean
}

/** Pictures that only the buyer and the merchant may see: each is shown through a temporary link. */
export function usePrivateImageUploads({ maxCount, scene, noun = '图片' }: ImageListOptions) {
  const list = useImageList<PrivateImageItem>({ maxCount, noun }, async (path) => {
    const [result] = await uploadApi.uploadImagesToAliOss([path], { scene })
    if (!result?.objectKey) throw new Error('OSS 上传结果缺少对象标识')
    return { objectKey: result.objectKey, status: 'resolving', autoRefreshAttempted: false }
  })
  const { imageItems, uploading } = list
  const isBusy = computed(() => uploading.value || imageItems.value.some(({ status }) => status === 'resolving'))
  const linkRequests = new Map<string, Promise<void>>()

  async function requestLink(objectKey: string, autoRefreshAttempted: boolean): Promise<void> {
    const isSameList = list.sameList()
    const find = () => imageItems.value.findIndex((item) => item.objectKey === objectKey)
    const change = (changes: Partial<PrivateImageItem>) => isSameList() && list.changeItem(find(), changes)
    const withoutLink = { previewUrl: undefined, previewExpiresAt: undefined }
    if (find() < 0) throw new Error(`${noun}不存在`)
    change({ ...withoutLink, status: 'resolving', autoRefreshAttempted })
    try {
      const previewUrl = await uploadApi.createBuyerTemporaryImageUrl(objectKey)
      change({ previewUrl, previewExpiresAt: now() + TEMP_IMAGE_URL_TTL_MS, status: 'ready' })
    } catch (failure) {
      change({ ...withoutLink, status: 'error' })
      throw failure
    }
  }

  /** One request for each picture at a time. */
  function renewLink(objectKey: string, autoRefreshAttempted = false): Promise<void> {
    const running = linkRequests.get(objectKey)
    if (running) return running
    const request = requestLink(objectKey, autoRefreshAttempted).finally(() => {
      if (linkRequests.get(objectKey) === request) linkRequests.delete(objectKey)
    })
    linkRequests.set(objectKey, request)
    return request
  }

  /** The first failure, once all have ended. */
  async function renewLinks(items: PrivateImageItem[]): Promise<{ reason: unknown } | undefined> {
    const ends = await Promise.allSettled(items.map(({ objectKey }) => renewLink(objectKey)))
    return ends.find((end) => end.status === 'rejected')
  }

  async function addImages(): Promise<void> {
    if (isBusy.value) return
    const added = await list.addItems()
    const isSameList = list.sameList()
    const failed = await renewLinks(added)
    if (failed && isSameList()) showError(failed.reason, `${noun}加载失败，请点击重试`)
  }

  async function retryImage(index: number): Promise<void> {
    const item = imageItems.value[index]
    if (item) await renewLink(item.objectKey).catch((failure) => showError(failure, `${noun}加载失败，请重试`))
  }

  /** A link that fails to load is renewed once by itself. */
  async function handleImageError(index: number, url: string): Promise<void> {
    const item = imageItems.value[index]
    if (item?.status !== 'ready' || item.previewUrl !== url) return
    if (item.autoRefreshAttempted) {
      return list.changeItem(index, { previewUrl: undefined, previewExpiresAt: undefined, status: 'error' })
    }
    await renewLink(item.objectKey, true).catch((failure) => showError(failure, `${noun}加载失败，请点击重试`))
  }

  async function previewImage(index: number): Promise<void> {
    const tapped = imageItems.value[index]
    if (tapped?.status !== 'ready') return
    const isSameList = list.sameList()
    const end = now() + LEAST_PREVIEW_LIFE
    await renewLinks(
      imageItems.value.filter(({ status, previewExpiresAt = 0 }) => status === 'ready' && previewExpiresAt <= end),
    )
    if (!isSameList()) return
    const item = imageItems.value.find(({ objectKey }) => objectKey === tapped.objectKey)
    if (item?.status !== 'ready' || !item.previewUrl) return toast({ title: `${noun}加载失败，请重试` })
    await openPreview({ urls: list.readyUrls(), current: item.previewUrl })
  }

  /** For a draft: the key alone opens nothing. Files of the package have no other address. */
  const withoutLink = (item: PrivateImageItem): PrivateImageItem =>
    item.previewExpiresAt === undefined && item.previewUrl
      ? item
      : { objectKey: item.objectKey, status: 'resolving', autoRefreshAttempted: false }

  /** For a draft that is taken up again: what was refused with the ended login, or has run out since, needs a new link. */
  function restoreImages(items: PrivateImageItem[]): void {
    list.restoreImages(items)
    const isStale = ({ status, previewExpiresAt = Infinity }: PrivateImageItem) =>
      status !== 'ready' || previewExpiresAt <= now()
    void renewLinks(imageItems.value.filter(isStale))
  }

  function toInitialItem({ objectKey, previewUrl }: { objectKey: string; previewUrl: string }): PrivateImageItem {
    const isAddress = /^https?:\/\//i.test(previewUrl)
    if (!isAddress && !previewUrl.startsWith('/static/')) {
      return { objectKey, status: 'error', autoRefreshAttempted: false }
    }
    const previewExpiresAt = isAddress ? now() + TEMP_IMAGE_URL_TTL_MS : undefined
    return { objectKey, previewUrl, previewExpiresAt, status: 'ready', autoRefreshAttempted: true }
  }

  /** The pictures of a record of the server's. */
  function setInitialImageItems(records: { objectKey?: string; previewUrl?: string }[]): void {
    linkRequests.clear()
    const trimmed = records.map(({ objectKey = '', previewUrl = '' }) => ({
      objectKey: objectKey.trim(),
      previewUrl: toHttps(previewUrl),
    }))
    list.replaceItems(trimmed.filter(({ objectKey }) => objectKey).map(toInitialItem))
  }

  return {
    imageItems,
    uploading,
    isBusy,
    unfinished: list.unfinished,
    objectKeys: list.objectKeys,
    hasUnreadyImages: list.hasUnreadyImages,
    addImages,
    retryImage,
    handleImageError,
    previewImage,
    removeImage: list.removeImage,
    withoutLink,
    restoreImages,
    resetImages: () => setInitialImageItems([]),
    setInitialImageItems,
  }
}
