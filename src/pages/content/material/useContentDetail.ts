/*
 * Loads one material when the page opens with an id, and derives from it whether its files can be
 * downloaded and which images a preview can leaf through.
 */
import { computed, ref } from 'vue'
import { useAnswer } from '@/base/useAnswer'
import { previewImage } from '@/host/media'
import { onPageLoad } from '@/host/pages'
import { contentLibraryApi } from '../contentLibrary'

/** One material of the library. */
export function useContentDetail() {
  const id = ref('')
  const {
    value: detail,
    loading,
    failure: error,
    reload: fetchDetail,
  } = useAnswer(() => contentLibraryApi.getDetail(id.value), { logText: '[ContentDetail] 获取素材详情失败:' })

  onPageLoad(({ id: asked = '' }) => {
    // Set before the fetch, which reads it. Without an id in the page's address nothing is asked.
    id.value = asked
    if (asked) void fetchDetail()
  })

  const isVisible = computed(() => detail.value?.status === 'published' && detail.value.publicVisible)
  // Videos are left out, since an empty array vanishes in `flatMap`.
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
    // The preview gets the images of all sections, not only those of the tapped one.
    previewSectionMedia: (current: string) => void previewImage({ urls: images.value, current }),
  }
}
