import { computed, ref, watch } from 'vue'
import { touchPoint } from '@/host/system'

export type MediaMode = 'image' | 'video' | 'tip'

export interface ProductMediaContent {
  images: string[]
  video: string
  tip: string
  /** which kind of the product it is */
  skuId: string
  /** the kind has pictures of its own */
  hasOwnImages: boolean
}

/** px that a finger moves sideways before it means another pane */
const MIN_SWIPE = 36

/** Pictures, video and advice side by side. The pictures turn by themselves; past their ends the next pane comes. */
export function useMediaPanes(content: () => ProductMediaContent, { opensVideo = false } = {}) {
  const modes = computed<MediaMode[]>(() => {
    const { images, video, tip } = content()
    return [
      ...(images.length ? ['image' as const] : []),
      ...(video ? ['video' as const] : []),
      ...(tip ? ['tip' as const] : []),
    ]
  })
  const chosen = ref<MediaMode | undefined>(opensVideo && content().video ? 'video' : undefined)
  /** "tip" without any media */
  const mode = computed(() =>
    chosen.value && modes.value.includes(chosen.value) ? chosen.value : (modes.value[0] ?? 'tip'),
  )

  const index = ref(0)
  const imageIndex = computed(() => Math.min(index.value, Math.max(0, content().images.length - 1)))

  watch(
    () => content().skuId,
    () => {
      index.value = 0
      if (content().hasOwnImages) chosen.value = 'image'
    },
  )

  function show(target: MediaMode) {
    chosen.value = target
  }

  let start: { x: number; y: number; mode: MediaMode; imageIndex: number } | undefined

  function startSwipe(event: Event) {
    start = { x: 0, y: 0, ...touchPoint(event), mode: mode.value, imageIndex: imageIndex.value }
  }

  function endSwipe(event: Event) {
    const from = start
    start = undefined
    const to = touchPoint(event)
    if (!from || !to) return
    const width = to.x - from.x
    if (Math.abs(width) < MIN_SWIPE || Math.abs(to.y - from.y) > 0.8 * Math.abs(width)) return
    const step = width < 0 ? 1 : -1
    const lastImage = content().images.length - 1
    if (from.mode === 'image' && from.imageIndex !== (step > 0 ? lastImage : 0)) return
    const target = modes.value[modes.value.indexOf(from.mode) + step]
    if (!target) return
    if (target === 'image') index.value = step > 0 ? 0 : lastImage
    show(target)
  }

  return {
    modes,
    mode,
    imageIndex,
    show,
    showImage: (at: number) => (index.value = at),
    startSwipe,
    endSwipe,
    cancelSwipe: () => (start = undefined),
  }
}
