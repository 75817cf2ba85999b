import { computed, ref, useTemplateRef, watch } from 'vue'
import { observe } from '@/host/render'

/**
 * How far below the screen everything is drawn. It is far: what is drawn while the buyer looks at the first screen can't
 * hold up the scrolling afterwards.
 */
const AHEAD = '10000px 0px'

/**
 * Draws what may be long part by part, with a picture for the buyer in between. An element with the ref "end" stands
 * behind the drawn part as long as there is more.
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
