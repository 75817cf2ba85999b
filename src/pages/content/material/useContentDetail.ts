import { computed, ref, shallowRef } from 'vue'
import { newestWins } from '@/base/lateAnswers'
import { previewImage } from '@/host/media'
import { onPageLoad } from '@/host/pages'
import { contentLibraryApi, type ContentDetail } from '../contentLibrary'

/** One material of the library. */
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
  onPageLoad(({ id: asked = '' }) => {
    id.value = asked
    void fetchDetail()
  })

  const isVisible = computed(() => detail.value?.status === 'published' && detail.value.publicVisible)
  const images = computed(() =>
    (detail.value?.contents ?? []).flatMap((section) =>
      section.contentImageUrls.flatMap(({ type, url }) => (type === 1 ? url : [])),
    ),
  )

  return {
    id,
    detail,
    loading,
    error,
    fetchDetail,
    canDownload: computed(() => isVisible.value && (detail.value?.attachments.length ?? 0) > 0),
    previewSectionMedia: (current: string) => void previewImage({ urls: images.value, current }),
  }
}
