import { signWhenSlow } from '@/host/dialogs/notices'
import { usePageLoading } from './navigation/usePageLoading'

/** In the setup of a page. Call the result at a tap, and what that gives when the answer is there. */
export function useSlowSign(): () => () => void {
  const loading = usePageLoading()
  return () => signWhenSlow(loading)
}
