import { buildCdnThumbnailUrl } from '@/base/media/cdn'
import type { ProductLayout } from '../format/components'

/** Pictures come no larger than their place needs them, in px. */
export const THUMBNAIL_PRESETS = {
  poster: 750,
  productThreeColumn: 240,
  productSingle: 280,
  productWaterfall: 360,
  storeHeaderBg: 750,
  storeLogo: 160,
  magicCube: 400,
} as const
export type ThumbnailPreset = keyof typeof THUMBNAIL_PRESETS

export function buildThumbnailUrl(address: string, preset: ThumbnailPreset): string {
  return buildCdnThumbnailUrl(address, { width: THUMBNAIL_PRESETS[preset], quality: 75, format: 'webp' })
}

/** The address of a picture that the shop has chosen, "" where it has chosen none. */
export function imageUrl(image: string, resolveMediaUrl: (path: string) => string, preset: ThumbnailPreset): string {
  const path = image.trim()
  return path && buildThumbnailUrl(resolveMediaUrl(path), preset)
}

/** The two layouts that a shop chooses for its lists, and that of the waterfall. */
export type CardLayout = ProductLayout | 'waterfall'

export function thumbnailPresetForLayout(layout: CardLayout): ThumbnailPreset {
  if (layout === 'threeColumn') return 'productThreeColumn'
  return layout === 'singleColumn' ? 'productSingle' : 'productWaterfall'
}

/** Documents count in px of a page 375 px wide. */
export const toUnit = (designPx: number): string => `${designPx * 2}rpx`

const ratios = { ratio16x9: '56.25%', ratio3x4: '133.3333%', natural: '' } as const

/** The height of a picture's or video's box as a padding, which old web views know too. "": its own proportions. */
export const ratioPadding = (displayMode: keyof typeof ratios): string => ratios[displayMode]
