import { computed, type Ref } from 'vue'
import { setClipboard, sharedAddress } from '@/host/device'
import { onShareRequest } from '@/host/pages'
import { toast } from '@/host/ui'
import type { ContentDetail } from '../contentLibrary'

/**
 * A material as it is shared: by its address, or through the phone's own share menu. `id` is what the page was opened
 * with: that much is known before the material has come.
 */
export function useContentShare(detail: Readonly<Ref<ContentDetail | undefined>>, id: Readonly<Ref<string>>) {
  const query = computed(() => `id=${encodeURIComponent(detail.value?.id || id.value)}`)
  const sharePath = computed(() => `/pages/content/detail?${query.value}`)
  const shareTitle = computed(() => detail.value?.title || '烘焙素材中心')
  const shareImage = computed(() => detail.value?.coverUrl ?? '')

  const card = () => ({ title: shareTitle.value, ...(shareImage.value && { imageUrl: shareImage.value }) })
  onShareRequest('chat', () => ({ ...card(), path: sharePath.value }))
  onShareRequest('timeline', () => ({ ...card(), query: query.value }))

  return {
    sharePath,
    shareTitle,
    shareImage,
    async share(): Promise<void> {
      await setClipboard(sharedAddress(sharePath.value)).then(
        () => toast({ title: '分享链接已复制' }),
        () => {},
      )
    },
  }
}
