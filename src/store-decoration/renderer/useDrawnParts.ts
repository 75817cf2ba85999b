import { computed, ref, useTemplateRef, watch } from 'vue'
import { observe } from '@/host/render'

/** How far below the screen the next part is drawn. */
const AHEAD = '1200px 0px'

/**
 * Draws what may be long in parts, each before the buyer gets there. An element with the ref "end" stands behind the
 * drawn part as long as there is more.
 */
export function useDrawnParts(count: () => number, part: number) {
  const drawn = ref(part)
  const end = useTemplateRef<HTMLElement>('end')
  watch(
    [end, drawn],
    ([element], _, onCleanup) => {
      if (!element) return
      onCleanup(
        observe(element, { thresholds: [0], margin: AHEAD }, ({ isIntersecting }) => {
          if (isIntersecting) drawn.value += part
        }),
      )
    },
    { flush: 'post' },
  )
  return { drawn, hasMore: computed(() => drawn.value < count()) }
}
