import type { Plugin } from 'postcss'
import { WIDEST_FRAME } from '../src/host/frameSize.ts'

const rounded = (n: number) => String(Number(n.toFixed(4)))

/**
 * Design units: 750rpx is the width of the app's frame. Each becomes a length by itself: one that went through a custom
 * property would be worked out anew for every element that uses it, which a cheap phone feels.
 */
export const rpx: Plugin = {
  postcssPlugin: 'rpx',
  Declaration(declaration) {
    if (!declaration.value.includes('rpx')) return
    declaration.value = declaration.value.replace(/(-?\d*\.?\d+)rpx\b/g, (_, n: string) => {
      const share = Number(n) / 750
      const nearer = share < 0 ? 'max' : 'min'
      return share === 0 ? '0px' : `${nearer}(${rounded(share * 100)}vw, ${rounded(share * WIDEST_FRAME)}px)`
    })
  },
}
