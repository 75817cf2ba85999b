import { computed, shallowReactive, shallowRef } from 'vue'
import { chooseImageWithPermission } from '@/base/media/choosePictures'
import { usePageLoading } from '@/base/navigation/usePageLoading'
import { isCancelledOrGuarded } from '@/base/permission'
import { isSilent } from '@/base/request/droppedError'
import { showError } from '@/base/request/showError'
import type { LocalPath } from '@/host/files'
import { isChoiceAnswered, scaleForUpload, type ChosenFile } from '@/host/media'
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
  /** The choices whose pictures are not all up yet: each one that ends frees the form of itself alone. */
  const underway = shallowReactive(new Set<object>())
  /** Chosen, and neither here nor told of: whoever comes back to a form that was taken away has to hear of them. */
  const unfinished = shallowRef(0)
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
    underway.clear()
    unfinished.value = 0
    imageItems.value = items.slice(0, maxCount)
  }

  function changeItem(index: number, change: Partial<T>): void {
    imageItems.value = imageItems.value.map((item, i) => (i === index ? { ...item, ...change } : item))
  }

  const tellLimit = () => toast({ title: `最多上传${maxCount}张${noun}` })

  async function choose(): Promise<{ files: ChosenFile[]; leftOut?: number }> {
    const nothing = { files: [] }
    const count = maxCount - imageItems.value.length
    if (count <= 0) {
      tellLimit()
      return nothing
    }
    try {
      return await chooseImageWithPermission({ count, sizeType: ['compressed'], sourceType: ['album', 'camera'] })
    } catch (failure) {
      if (!isCancelledOrGuarded(failure)) toast({ title: `无法选择${noun}` })
      return nothing
    }
  }

  /** Each for itself: one that fails takes no other with it. Answers what went wrong. */
  async function uploadAll(
    files: ChosenFile[],
    isWanted: () => boolean,
    take: (item: T, place: number) => void,
  ): Promise<unknown[]> {
    const failures: unknown[] = []
    const waiting = [...files.entries()]
    const work = async () => {
      for (let next = waiting.shift(); next && isWanted(); next = waiting.shift()) {
        const [place, file] = next
        try {
          const { path } = await scaleForUpload(file)
          if (isWanted()) take(await upload(path), place)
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

  async function uploadChosen(files: ChosenFile[], leftOut: number, isSameList: () => boolean): Promise<T[]> {
    const hideLoading = loading('上传中...')
    unfinished.value += files.length
    let isCut = leftOut > 0
    const places = new Map<string, number>()
    /** At once, and where the buyer chose it: many photos take minutes, and a draft keeps those that are there. */
    const take = (item: T, place: number) => {
      if (!isSameList()) return
      unfinished.value--
      const items = [...imageItems.value]
      isCut ||= items.length >= maxCount
      if (items.length >= maxCount) return
      const next = items.findIndex(({ objectKey }) => (places.get(objectKey) ?? -1) > place)
      items.splice(next < 0 ? items.length : next, 0, item)
      places.set(item.objectKey, place)
      imageItems.value = items
    }
    const failures = await uploadAll(files, isSameList, take)
    hideLoading()
    if (!isSameList()) return []
    if (!failures.some(isSilent)) unfinished.value -= failures.length
    if (failures.length) tellFailures(failures, places.size > 0)
    else if (isCut) tellLimit()
    return imageItems.value.filter(({ objectKey }) => places.has(objectKey))
  }

  /** The items that were added, and are still there. */
  async function addItems(): Promise<T[]> {
    const isSameList = sameList() // what comes after a reset belongs to no other form
    const choice = {}
    try {
      if (isChoiceAnswered()) underway.add(choice)
      const { files, leftOut = 0 } = await choose()
      if (!files.length || !isSameList()) return []
      underway.add(choice)
      return await uploadChosen(files, leftOut, isSameList)
    } finally {
      underway.delete(choice)
    }
  }

  return {
    imageItems,
    /** from the moment when pictures are on their way; where a chooser always answers, from the tap on */
    uploading: computed(() => underway.size > 0),
    unfinished,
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
