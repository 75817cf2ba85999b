/*
 * Keeps the state of a page that previews one piece of media. The query is parsed on load; a
 * source of type 'oss' then waits with an empty url until the upload API returns a temporary link.
 * What the page says is derived from source, hasFailed and url, so failing, retrying and loading
 * need only set those. Hiding, failing and leaving pause the player.
 */
import { computed, ref, shallowRef, type Ref } from 'vue'
import { newestWins } from '@/base/lateAnswers'
import { uploadApi } from '@/base/media/upload'
import { goBack } from '@/base/navigation/router'
import { onPageHide, onPageLoad, onPageShow, onPageUnload, onSystemBack } from '@/host/pages'
import { parseMediaPreviewSource, type MediaPreviewSource } from './mediaSource'

export function useMediaPreview(player: Readonly<Ref<{ pause(): void } | null>>) {
  const source = shallowRef<MediaPreviewSource>()
  const hasFailed = ref(false)
  /** another value draws image or player anew */
  const reloadKey = ref(0)
  const isPageVisible = ref(true)
  const isFullscreen = ref(false)

  // The order of the checks counts: a missing source hides a failure, and a failure hides the
  // loading text. Undefined means there is a url to show.
  const status = computed(() => {
    if (!source.value) return { title: '媒体地址无效', tip: '无法打开当前媒体内容' }
    if (hasFailed.value) return { title: '媒体加载失败', tip: '请检查网络后重试', canRetry: true }
    return source.value.url ? undefined : { title: '媒体加载中…' }
  })

  const links = newestWins()

  /** A private object is seen through a link that lives for some minutes. */
  async function requestLink(object: MediaPreviewSource): Promise<void> {
    // A retry can overlap an earlier request; only the newest may write the url or the failure.
    const isCurrent = links.start()
    source.value = { ...object, url: '' }
    try {
      const url = await uploadApi.createBuyerTemporaryImageUrl(object.source)
      if (!isCurrent()) return
      source.value = { ...object, url }
      reloadKey.value++
    } catch {
      if (isCurrent()) hasFailed.value = true
    }
  }

  function retry(): void {
    hasFailed.value = false
    // An 'oss' source needs a new link, since the old one may have run out. Any other keeps its
    // url, so only the new key makes it load again.
    if (source.value?.sourceType === 'oss') void requestLink(source.value)
    else reloadKey.value++
  }

  /** The player's full-screen button asks for either. */
  function followFullscreen({ detail }: { detail: { fullScreen?: boolean } }): void {
    // A detail without the flag counts as entering; only an explicit false leaves full screen.
    isFullscreen.value = detail.fullScreen !== false
  }

  function fail(): void {
    player.value?.pause()
    hasFailed.value = true
  }

  function rest(): void {
    player.value?.pause()
    isFullscreen.value = false
  }

  let isLeaving = false
  async function leave(): Promise<void> {
    if (isLeaving) return
    isLeaving = true
    rest()
    await goBack()
    isLeaving = false
  }

  onPageLoad((query) => {
    source.value = parseMediaPreviewSource(query)
    if (source.value?.sourceType === 'oss') void requestLink(source.value)
  })
  onPageShow(() => (isPageVisible.value = true))
  onPageHide(() => {
    isPageVisible.value = false
    player.value?.pause()
  })
  onPageUnload(() => {
    links.cancel()
    rest()
  })
  // The first back press in full screen only ends it and answers true; the next one finds the flag
  // down and answers false.
  onSystemBack(() => {
    if (!isFullscreen.value) return false
    isFullscreen.value = false
    return true
  })

  return { source, status, reloadKey, isPageVisible, isFullscreen, retry, followFullscreen, fail, leave }
}
