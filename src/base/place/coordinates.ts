import type { Position } from '@/host/location'

/** What a map calls a spot that it has no name for. */
export const UNNAMED_SPOT = '地图中心位置'

/** Finite, on earth, and not the (0, 0) that a phone without a position reports. */
export const isValidCoordinate = (longitude: number, latitude: number): boolean =>
  Math.abs(longitude) <= 180 && Math.abs(latitude) <= 90 && (longitude !== 0 || latitude !== 0)

/** "120.1636,30.2641", as the map service writes it. */
export function parseLngLat(text: unknown): Position | undefined {
  const parts = typeof text === 'string' ? text.split(',') : []
  const [longitude = NaN, latitude = NaN] = parts.map(Number)
  return isValidCoordinate(longitude, latitude) ? { longitude, latitude } : undefined
}

/** Two pixels of a map that shows streets: closer than anybody drags it on purpose. */
const ALIKE = 0.00005

/** Maps answer with a little less than what they were given. */
export const isSameSpot = (a: Position, b: Position): boolean =>
  Math.abs(a.longitude - b.longitude) < ALIKE && Math.abs(a.latitude - b.latitude) < ALIKE
