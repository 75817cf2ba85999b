/*
 * Works out, in px, how high a self-drawn navigation bar is and how much of its row the system's
 * menu button takes. One pass of `measure` reads the window and the wanted content height and
 * gives a whole set of numbers, which is kept in a single ref. The returned values are computed
 * from that ref, so they change together when the page is resized, the content height changes or a
 * caller recalculates.
 */
import { computed, ref, toValue, watch, type MaybeRefOrGetter } from 'vue'
import { onPageResize } from '@/host/pages'
import { menuButtonRect, rpxToPx, systemInfo } from '@/host/system'

const DEFAULT_HEIGHT = '88rpx'

/** "44px" is px; "88rpx" and a bare number are design units. */
function toPx(length: string): number {
  const number = parseFloat(length)
  // A text without a leading number, such as "auto", counts as the default height; that one
  // parses, so the recursion ends after one step.
  if (Number.isNaN(number)) return toPx(DEFAULT_HEIGHT)
  // The character before "px" decides: "44px" has a 4 there and stays 44, while "88rpx" has an r
  // and a bare "88" has no unit, so both are converted.
  return /[^r]px\s*$/.test(length) ? number : rpxToPx(number)
}

function readWindow() {
  try {
    const { statusBarHeight, windowWidth } = systemInfo()
    // A status bar of 0 is kept, but a window width of 0 is replaced by 375, as nothing can be
    // laid out in it.
    return { statusBarHeight: statusBarHeight ?? 20, windowWidth: windowWidth || 375, menuButton: menuButtonRect() }
  } catch {
    return { statusBarHeight: 20, windowWidth: 375, menuButton: undefined }
  }
}

/** `contentHeight` is the bar's height below the status bar. */
function measure(contentHeight: string) {
  const phone = readWindow()
  const { statusBarHeight, windowWidth, menuButton } = phone
  const contentHeightPx = toPx(contentHeight)
  // With a status bar of 20 and a button from 26 to 58, the margin is 6 and the row 32 high. The
  // wrap then needs 38, so a content height of 44 px still decides. A button that begins above the
  // status bar's lower edge gives 0, not a negative margin.
  const rowMarginTop = menuButton ? Math.max(0, menuButton.top - statusBarHeight) : 0
  const edge = rpxToPx(24)
  return {
    ...phone,
    contentHeightPx,
    navHeight: statusBarHeight + contentHeightPx,
    rowMarginTop,
    rowHeight: menuButton ? `${menuButton.height}px` : contentHeight,
    rowWrapHeight: menuButton ? `${Math.max(contentHeightPx, rowMarginTop + menuButton.height)}px` : contentHeight,
    /** kept free at the row's right end */
    capsuleRightSpace: menuButton ? Math.max(edge, windowWidth - menuButton.left + 8) : edge,
  }
}

/**
 * Measures, in px, of the bar that every page draws itself. `rowHeight` and `rowWrapHeight` are lengths that may be in
 * rpx: `:style` needs `cssLength()` for them.
 */
export function useNavigationLayout(contentHeight: MaybeRefOrGetter<string | undefined> = DEFAULT_HEIGHT) {
  const read = () => measure(toValue(contentHeight) ?? DEFAULT_HEIGHT)
  const measures = ref(read())
  function recalculateNavigationLayout(): void {
    measures.value = read()
  }
  onPageResize(recalculateNavigationLayout)
  watch(() => toValue(contentHeight), recalculateNavigationLayout)

  const navHeight = computed(() => measures.value.navHeight)
  return {
    statusBarHeight: computed(() => measures.value.statusBarHeight),
    windowWidth: computed(() => measures.value.windowWidth),
    menuButton: computed(() => measures.value.menuButton),
    contentHeightPx: computed(() => measures.value.contentHeightPx),
    navHeight,
    rowMarginTop: computed(() => measures.value.rowMarginTop),
    rowHeight: computed(() => measures.value.rowHeight),
    rowWrapHeight: computed(() => measures.value.rowWrapHeight),
    capsuleRightSpace: computed(() => measures.value.capsuleRightSpace),
    sideWidth: computed(() => `${measures.value.capsuleRightSpace}px`),
    navBarStyle: computed(() => ({ height: `${navHeight.value}px` })),
    contentOffsetStyle: computed(() => ({ paddingTop: `${navHeight.value}px` })),
    recalculateNavigationLayout,
  }
}
