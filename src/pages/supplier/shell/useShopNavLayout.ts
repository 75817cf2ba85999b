/*
 * Turns the status bar's height and two gaps into the measures of the shop pages' top bar, all in
 * px. The sum is a plain function; the composable feeds it from the device and converts the rpx
 * gaps.
 */
import { computed } from 'vue'
import { useNavigationLayout } from '@/components/bars/useNavigationLayout'
import { rpxToPx } from '@/host/system'

/** px */
export const SHOP_NAV_METRICS = { menuOffsetPx: 6, barHeightPx: 32 } as const

/** px */
export interface ShopNavLayout {
  paddingTopPx: number
  barHeightPx: number
  shellHeightPx: number
  paddingRightPx: number
  paddingBottomPx: number
}

/**
 * With the defaults the padding is 20 + 6 = 26 and the shell 26 + 32 + 0 = 58 high.
 */
export function computeShopNavLayout({ statusBarHeightPx = 20, bottomGapPx = 0, rightGapPx = 12 }): ShopNavLayout {
  const { menuOffsetPx, barHeightPx } = SHOP_NAV_METRICS
  const paddingTopPx = statusBarHeightPx + menuOffsetPx
  return {
    paddingTopPx,
    barHeightPx,
    shellHeightPx: paddingTopPx + barHeightPx + bottomGapPx,
    paddingRightPx: Math.max(0, rightGapPx),
    paddingBottomPx: bottomGapPx,
  }
}

/** Where the shop pages' bar stands; what lies below it begins at `shellHeightPx`. */
export function useShopNavLayout() {
  const { statusBarHeight } = useNavigationLayout()
  return computed(() =>
    computeShopNavLayout({
      statusBarHeightPx: statusBarHeight.value,
      bottomGapPx: rpxToPx(18),
      rightGapPx: rpxToPx(24),
    }),
  )
}
