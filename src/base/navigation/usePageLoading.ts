import { onPageUnload } from '@/host/pages'
import { loading } from '@/host/ui'

/** In the setup of a page: the indicator of its own work, which doesn't follow the buyer when he leaves. */
export function usePageLoading(): typeof loading {
  const shown = new Set<() => void>()
  onPageUnload(() => {
    shown.forEach((hide) => hide())
    shown.clear()
  })
  return (...options) => {
    const hide = loading(...options)
    shown.add(hide)
    return () => void (shown.delete(hide) && hide())
  }
}
