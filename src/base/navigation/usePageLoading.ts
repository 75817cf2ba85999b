import { onPageUnload } from '@/host/pages'
import { loading } from '@/host/ui'

/** In the setup of a page: the indicator of its own work, which doesn't follow the buyer when he leaves. */
export function usePageLoading(): typeof loading {
  const shown = new Set<() => void>()
  let isOpen = true
  onPageUnload(() => {
    isOpen = false
    shown.forEach((hide) => hide())
    shown.clear()
  })
  return (...options) => {
    if (!isOpen) return () => {}
    const hide = loading(...options)
    shown.add(hide)
    return () => void (shown.delete(hide) && hide())
  }
}
