import type { Plugin } from 'postcss'

/** Design units: 750rpx is the width of the app's frame. */
export const rpx: Plugin = {
  postcssPlugin: 'rpx',
  Declaration(declaration) {
    if (!declaration.value.includes('rpx')) return
    declaration.value = declaration.value.replace(/(-?\d*\.?\d+)rpx\b/g, (_, n: string) =>
      Number(n) === 0 ? '0px' : `calc(${n} * var(--rpx))`,
    )
  },
}
