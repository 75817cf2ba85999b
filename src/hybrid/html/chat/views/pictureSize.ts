import { WIDEST_FRAME } from '@/host/frameSize'

/** rpx */
const LONGEST = 400
const SHORTEST = 140

/** As styles have it: the frame grows with the window up to its widest. */
const rpx = (length: number) => `min(${length / 7.5}vw, ${(length * WIDEST_FRAME) / 750}px)`

/** The room that a picture takes in the list, before it has loaded. */
export function pictureSize(media: { kind: string; width?: number; height?: number }): {
  width: string
  height: string
} {
  const { width = 4, height = 3 } = media
  const scale = LONGEST / Math.max(width, height, 1)
  const side = (length: number) => rpx(Math.max(SHORTEST, Math.round(length * scale)))
  return { width: side(width), height: side(height) }
}
