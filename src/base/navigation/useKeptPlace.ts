import { watch } from 'vue'
import { onPageReady, onPageScroll } from '@/host/pages'
import { scrollPageTo } from '@/host/system'
import { usePageState } from './pageState'

/**
 * A tab's page ends when the buyer looks at another tab, or logs in anew. The next one begins where it stood, as soon as
 * it `isFilled`.
 */
export function useKeptPlace(key: string, isFilled: () => boolean): void {
  const place = usePageState(key, 0)
  const goThere = () => {
    if (place.value && isFilled()) scrollPageTo(place.value)
  }
  onPageScroll(({ scrollTop }) => {
    if (isFilled()) place.value = scrollTop // an emptied page jumps to its top by itself
  })
  onPageReady(goThere)
  watch(isFilled, goThere, { flush: 'post' })
}
