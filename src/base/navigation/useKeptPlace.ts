import { onPageReady, onPageScroll } from '@/host/pages'
import { scrollPageTo } from '@/host/system'
import { usePageState } from './pageState'

/** A tab's page ends when the buyer looks at another tab. The next one begins where it stood, if it is as long by then. */
export function useKeptPlace(key: string): void {
  const place = usePageState(key, 0)
  onPageScroll(({ scrollTop }) => (place.value = scrollTop))
  onPageReady(() => {
    if (place.value) scrollPageTo(place.value)
  })
}
