import { expect, test } from 'vitest'
import { systemInfo } from '@/host/system'
import { replaceHost } from '@/host/testing'
import { useNavigationLayout } from './useNavigationLayout'

const phone = systemInfo()
let resize = () => {}
const show = (windowWidth: number) =>
  replaceHost({
    pages: { onPageResize: (fn) => void (resize = fn) },
    system: { systemInfo: () => ({ ...phone, windowWidth, statusBarHeight: 30 }) },
  })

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
  show(750)
  resize()
  expect([navHeight.value, sideWidth.value]).toEqual([118, '24px'])
})
