import { after } from '@/host/clock'
import { usePageLoading } from './navigation/usePageLoading'

/** ms after which a tap without an answer needs a sign that it has arrived */
const SLOW = 600

/** In the setup of a page. Call the result at a tap, and what that gives when the answer is there. */
export function useSlowSign(): () => () => void {
  const loading = usePageLoading()
  return () => {
    let hide = () => {}
    const cancel = after(SLOW, () => (hide = loading('加载中...')))
    return () => {
      cancel()
      hide()
    }
  }
}
