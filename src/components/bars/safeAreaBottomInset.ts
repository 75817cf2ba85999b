import { systemInfo } from '@/host/system'

/**
 * px that a bar at the bottom keeps free for the phone's own gestures. Styles have `--safe-bottom`; this is for places
 * that are reckoned in code.
 */
export function safeAreaBottomInset(): number {
  try {
    const { safeAreaInsets, safeArea, windowHeight } = systemInfo()
    const inset = [safeAreaInsets?.bottom, windowHeight - safeArea?.bottom].find(Number.isFinite)
    return Math.max(0, inset ?? 0)
  } catch {
    return 0
  }
}
