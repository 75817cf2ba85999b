import { toText } from '@/base/values'

/** What an address, a device location or a stored region tells of a place. */
export interface RegionRecord {
  province?: string | null
  city?: string | null
  district?: string | null
  lng?: number | string | null
  lat?: number | string | null
}
export interface ProductRegion {
  province: string
  city: string
  district: string
}
/** Where a product list is asked for; it decides delivery, so a half-known place is no place. */
export interface ProductLocation extends ProductRegion {
  lng: number
  lat: number
}

export function toProductRegion(record: RegionRecord | null | undefined): ProductRegion | undefined {
  const province = toText(record?.province).trim()
  const city = toText(record?.city).trim()
  const district = toText(record?.district).trim()
  return province && city && district ? { province, city, district } : undefined
}

export function toProductLocation(record: RegionRecord | null | undefined): ProductLocation | undefined {
  const region = toProductRegion(record)
  const { lng, lat } = record ?? {}
  if (!region || typeof lng !== 'number' || typeof lat !== 'number') return undefined
  if (!Number.isFinite(lng) || !Number.isFinite(lat) || (lng === 0 && lat === 0)) return undefined
  return { ...region, lng, lat }
}

export function regionKey(record: RegionRecord | null | undefined): string {
  const region = toProductRegion(record)
  if (!region) return '__no_region__'
  return [region.province, region.city, region.district].map(encodeURIComponent).join('|')
}

/** Names the place a list was loaded for: an answer whose key is no longer the current one is dropped. */
export function locationKey(record: RegionRecord | null | undefined): string {
  const location = toProductLocation(record)
  return location ? `${regionKey(location)}|${location.lng}|${location.lat}` : '__no_location__'
}

/** Search results also differ by coordinates when the region is unknown. */
export function searchRegionKey(
  region: RegionRecord | null | undefined,
  coordinates: { lng?: number | null; lat?: number | null } | null | undefined,
): string {
  return `${regionKey(region)}|${toText(coordinates?.lng)}|${toText(coordinates?.lat)}`
}
