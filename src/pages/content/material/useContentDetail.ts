import { computed, ref, shallowRef } from 'vue'
import { newestWins } from '@/base/lateAnswers'
import { toText } from '@/base/values'
import { setClipboard } from '@/host/device'
import { previewImage } from '@/host/media'
import { onPageLoad, onShareRequest } from '@/host/pages'
import { toast } from '@/host/ui'
import { contentLibraryApi, type ContentDetail } from '../contentLibrary'

/** One material of the library, and the address to share it by. */
export function useContentDetail() {
  const id = ref('')
  const detail = shallowRef<ContentDetail>()
  const loading = ref(false)
  const error = ref<unknown>()
  const loads = newestWins()

  async function fetchDetail(): Promise<void> {
    if (!id.value) return
    const isNewest = loads.start()
    loading.value = true
    error.value = undefined
    try {
      const answer = await contentLibraryApi.getDetail(id.value)
      if (isNewest()) detail.value = answer
    } catch (failure) {
      if (!isNewest()) return
      detail.value = undefined
      error.value = failure
    } finally {
      if (isNewest()) loading.value = false
    }
  }
  onPageLoad((query) => {
    id.value = toText(query.id)
    void fetchDetail()
  })

  const isVisible = computed(() => detail.value?.status === 'published' && detail.value.publicVisible)
  const images = computed(() =>
    (detail.value?.contents ?? []).flatMap((section) =>
      section.contentImageUrls.flatMap(({ type, url }) => (type === 1 ? url : [])),
    ),
  )

  const query = () => `id=${encodeURIComponent(id.value)}`
  const sharePath = () => `/pages/content/detail?${query()}`
  const card = () => ({
    title: detail.value?.title || '烘焙素材中心',
    ...(detail.value?.coverUrl ? { imageUrl: detail.value.coverUrl } : {}),
  })
  onShareRequest('chat', () => ({ ...card(), path: sharePath() }))
  onShareRequest('timeline', () => ({ ...card(), query: query() }))

  return {
    id,
    detail,
    loading,
    error,
    fetchDetail,
    canDownload: computed(() => isVisible.value && (detail.value?.attachments.length ?? 0) > 0),
    previewSectionMedia: (current: string) => void previewImage({ urls: images.value, current }),
    async share(): Promise<void> {
      await setClipboard(sharePath()).then(
        () => toast({ title: '分享链接已复制' }),
        () => {},
      )
    },
  }
}
