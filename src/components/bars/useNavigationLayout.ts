import { computed, ref } from 'vue'
import { onPageResize } from '@/host/pages'
import { rpxToPx, systemInfo } from '@/host/system'

const DEFAULT_HEIGHT = '88rpx'

/** "44px" is px; "88rpx" and a bare number are design units. */
function toPx(length: string): number {
  const number = parseFloat(length)
  if (Number.isNaN(number)) return toPx(DEFAULT_HEIGHT)
  return /[^r]px\s*$/.test(length) ? number : rpxToPx(number)
}

function readWindow() {
  try {
    const { statusBarHeight, windowWidth } = systemInfo()
    return { statusBarHeight: statusBarHeight || 20, windowWidth: windowWidth || 375 }
  } catch {
    return { statusBarHeight: 20, windowWidth: 375 }
  }
}

/** Measures, in px, of the bar that every page draws itself. `contentHeight` is its height below the status bar. */
export function useNavigationLayout(contentHeight = DEFAULT_HEIGHT) {
  const measure = () => ({ ...readWindow(), contentHeightPx: toPx(contentHeight), capsuleRightSpace: rpxToPx(24) })
  const measures = ref(measure())
  function recalculateNavigationLayout(): void {
    measures.value = measure()
  }
  onPageResize(recalculateNavigationLayout)

  const navHeight = computed(() => measures.value.statusBarHeight + measures.value.contentHeightPx)
  return {
    statusBarHeight: computed(() => measures.value.statusBarHeight),
    windowWidth: computed(() => measures.value.windowWidth),
    contentHeightPx: computed(() => measures.value.contentHeightPx),
    navHeight,
    /** kept free at the row's right end */
    capsuleRightSpace: computed(() => measures.value.capsuleRightSpace),
    sideWidth: computed(() => `${measures.value.capsuleRightSpace}px`),
    navBarStyle: computed(() => ({ height: `${navHeight.value}px` })),
    contentOffsetStyle: computed(() => ({ paddingTop: `${navHeight.value}px` })),
    recalculateNavigationLayout,
  }
}
