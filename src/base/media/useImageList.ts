import { computed, ref, shallowRef } from 'vue'
import { chooseImageWithPermission } from '@/base/media/choosePictures'
import { usePageLoading } from '@/base/navigation/usePageLoading'
import { isCancelledOrGuarded } from '@/base/permission'
import { isSilent } from '@/base/request/droppedError'
import { showError } from '@/base/request/showError'
import type { LocalPath } from '@/host/files'
import { onPageUnload } from '@/host/pages'
import { toast } from '@/host/ui'

export interface ImageListOptions {
  maxCount: number
  /** what the pictures are for; the upload is asked for it */
  scene: string
  /** how messages call a picture */
  noun?: string
}
/** at a time: side by side, many photos on a slow line would all take too long */
const UPLOADS = 2

interface ImageItem {
  objectKey: string
  previewUrl?: string
  status: string
}

/** What the lists of private and of public pictures have in common: their places, the choosing and the uploading. */
export function useImageList<T extends ImageItem>(
  { maxCount, noun }: { maxCount: number; noun: string },
  upload: (path: LocalPath) => Promise<T>,
) {
  const imageItems = shallowRef<T[]>([])
  const uploading = ref(false)
  const loading = usePageLoading()
  let generation = 0
  onPageUnload(() => void generation++)

  /** Take it before asking; it says whether the list is still the one that asked. */
  function sameList(): () => boolean {
    const mine = generation
    return () => mine === generation
  }

  /** Answers for the items that were here before are void. */
  function replaceItems(items: T[]): void {
    generation++
    uploading.value = false
    imageItems.value = items.slice(0, maxCount)
  }

  function changeItem(index: number, change: Partial<T>): void {
    imageItems.value = imageItems.value.map((item, i) => (i === index ? { ...item, ...change } : item))
  }

  const tellLimit = () => toast({ title: `最多上传${maxCount}张${noun}` })

  async function choose(): Promise<{ paths: LocalPath[]; leftOut: number }> {
    const nothing = { paths: [], leftOut: 0 }
    const count = maxCount - imageItems.value.length
    if (count <= 0) {
      tellLimit()
      return nothing
    }
    try {
      const { files, leftOut = 0 } = await chooseImageWithPermission({
        count,
        sizeType: ['compressed'],
        sourceType: ['album', 'camera'],
      })
      return { paths: files.map(({ path }) => path), leftOut }
    } catch (failure) {
      if (!isCancelledOrGuarded(failure)) toast({ title: `无法选择${noun}` })
      return nothing
    }
  }

  /** Each for itself: one that fails takes no other with it. Answers what went wrong. */
  async function uploadAll(
    paths: LocalPath[],
    isWanted: () => boolean,
    take: (item: T, place: number) => void,
  ): Promise<unknown[]> {
    const failures: unknown[] = []
    const waiting = [...paths.entries()]
    const work = async () => {
      for (let next = waiting.shift(); next && isWanted(); next = waiting.shift()) {
        const [place, path] = next
        try {
          take(await upload(path), place)
        } catch (failure) {
          failures.push(failure)
          if (isSilent(failure)) waiting.length = 0 // without a login the others fail too
        }
      }
    }
    await Promise.all(Array.from({ length: UPLOADS }, work))
    return failures
  }

  function tellFailures([first, ...others]: unknown[], isAnyThere: boolean): void {
    const isSome = isAnyThere && !isSilent(first)
    const text = `${others.length + 1}张${noun}上传失败，请重新选择`
    showError(isSome ? new Error(text) : first, `${noun}上传失败`)
  }

  /** The items that were added, and are still there. */
  async function addItems(): Promise<T[]> {
    const { paths, leftOut } = await choose()
    if (!paths.length) return []
    const isSameList = sameList()
    const hideLoading = loading('上传中...')
    uploading.value = true
    let isCut = leftOut > 0
    const places = new Map<string, number>()
    /** At once, and where the buyer chose it: many photos take minutes, and a draft keeps those that are there. */
    const take = (item: T, place: number) => {
      if (!isSameList()) return
      const items = [...imageItems.value]
      isCut ||= items.length >= maxCount
      if (items.length >= maxCount) return
      const next = items.findIndex(({ objectKey }) => (places.get(objectKey) ?? -1) > place)
      items.splice(next < 0 ? items.length : next, 0, item)
      places.set(item.objectKey, place)
      imageItems.value = items
    }
    const failures = await uploadAll(paths, isSameList, take)
    hideLoading()
    if (!isSameList()) return []
    uploading.value = false
    if (failures.length) tellFailures(failures, places.size > 0)
    else if (isCut) tellLimit()
    return imageItems.value.filter(({ objectKey }) => places.has(objectKey))
  }

  return {
    imageItems,
    uploading,
    objectKeys: computed(() => imageItems.value.map(({ objectKey }) => objectKey)),
    hasUnreadyImages: computed(() => imageItems.value.some((item) => item.status !== 'ready' || !item.previewUrl)),
    sameList,
    replaceItems,
    changeItem,
    addItems,
    /** in list order, as the full-screen preview turns them */
    readyUrls: () => imageItems.value.flatMap((item) => (item.status === 'ready' && item.previewUrl) || []),
    removeImage(index: number): void {
      imageItems.value = imageItems.value.filter((_, i) => i !== index)
    },
    resetImages: () => replaceItems([]),
    /** for a draft that is taken up again */
    restoreImages: replaceItems,
  }
}
