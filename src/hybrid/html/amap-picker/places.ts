import { parseLngLat } from '@/base/place/coordinates'
import { toNumberOrNull, toText } from '@/base/values'
import type { Position } from '@/host/location'

/** A place as the map service sends it: texts may come as lists, and empty ones as an empty list. */
export interface ServicePlace {
  id?: unknown
  name?: unknown
  address?: unknown
  pname?: unknown
  cityname?: unknown
  adname?: unknown
  location?: unknown
  distance?: unknown
}

/** One row of the list. */
export interface PickerPoi extends Position {
  id: string
  name: string
  address: string
  /** the row's second line */
  displayAddress: string
}

export function normalizeAddress(value: unknown): string {
  if (Array.isArray(value)) return value.join('')
  return typeof value === 'string' ? value : ''
}

/** Region and street, naming nothing twice. */
export function buildPoiAddress({ address, pname, cityname, adname }: ServicePlace): string {
  const detail = normalizeAddress(address)
  const region = new Set([pname, cityname, adname].map(normalizeAddress).filter((name) => !detail.includes(name)))
  return [...region].join('') + detail
}

export function formatDistance(distance: unknown): string {
  const metres = toNumberOrNull(Array.isArray(distance) ? distance[0] : distance)
  if (metres === null || metres < 0) return ''
  return metres < 1000 ? `${Math.round(metres)}m` : `${(Math.round(metres / 100) / 10).toFixed(1)}km`
}

export function createPoi(place: ServicePlace, index: number): PickerPoi | undefined {
  const position = parseLngLat(place.location)
  if (!position) return undefined
  const address = buildPoiAddress(place)
  return {
    id: toText(place.id, `poi-${index}-${place.location}`),
    name: toText(place.name) || '未命名地点',
    address,
    displayAddress: [formatDistance(place.distance), address].filter(Boolean).join(' | '),
    ...position,
  }
}
