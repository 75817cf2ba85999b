/*
 * Checks the measures of the bars at the top and bottom against replaced system information.
 * `show` sets the width of the window and catches the layout's resize handler, so that a test can
 * play a resize.
 */
import { expect, test } from 'vitest'
import { systemInfo } from '@/host/system'
import { replaceHost } from '@/host/testing'
import { safeAreaBottomInset } from './safeAreaBottomInset'
import { useNavigationLayout } from './useNavigationLayout'

/**
 * Read before a test replaces the host; the tests change only single fields of it.
 */
const phone = systemInfo()
let resize = () => {}
const show = (windowWidth: number) =>
  replaceHost({
    pages: { onPageResize: (fn) => void (resize = fn) },
    system: { systemInfo: () => ({ ...phone, windowWidth, statusBarHeight: 30 }) },
  })

// At a width of 375 one rpx is half a px: 88rpx make 44, and with the status bar of 30 the bar
// ends at 74. A bare '88' counts as rpx, and 'auto' gives the same end.
test.each([
  ['88rpx', 74],
  ['88', 74],
  ['50px', 80],
  ['auto', 74],
])('a bar of %s ends at %s px', (height, end) => {
  show(375)
  expect(useNavigationLayout(height).contentOffsetStyle.value).toEqual({ paddingTop: `${end}px` })
})

test('the measures follow the window', () => {
  show(375)
  const { navHeight, sideWidth } = useNavigationLayout()
  // At twice the width 88rpx are 88 px, with the status bar 118. The handler has to run before the
  // layout reads the new width.
  show(750)
  resize()
  expect([navHeight.value, sideWidth.value]).toEqual([118, '24px'])
})

test('a button of the platform keeps its corner', () => {
  replaceHost({
    system: {
      systemInfo: () => ({ ...phone, windowWidth: 375, statusBarHeight: 20 }),
      menuButtonRect: () => ({ top: 24, left: 281, right: 368, width: 87, height: 32 }),
    },
  })
  const { rowMarginTop, rowHeight, rowWrapHeight, capsuleRightSpace } = useNavigationLayout()
  expect([rowMarginTop.value, rowHeight.value, rowWrapHeight.value, capsuleRightSpace.value]).toEqual([
    4,
    '32px',
    '44px',
    102,
  ])
})

// A negative inset counts as 0. Without insets the room is the window's height less the bottom of
// the safe area: 812 - 778 = 34.
test.each([
  [{ safeAreaInsets: { ...phone.safeAreaInsets, bottom: 34 } }, 34],
  [{ safeAreaInsets: { ...phone.safeAreaInsets, bottom: -2 } }, 0],
  [{ safeAreaInsets: undefined, windowHeight: 812, safeArea: { ...phone.safeArea, bottom: 778 } }, 34],
])('the room below a bar at the bottom', (told, room) => {
  replaceHost({ system: { systemInfo: () => ({ ...phone, ...told }) as typeof phone } })
  expect(safeAreaBottomInset()).toBe(room)
})
