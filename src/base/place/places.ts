import { waitBriefly } from '@/base/lateAnswers'
import { list, record, required, text, trimmedText } from '@/base/records'
import { anonymous, httpClient } from '@/base/request/request'
import { buildEnv } from '@/config/buildEnv'
import type { Position } from '@/host/location'
import { parseLngLat } from './coordinates'

export interface PickerPlace {
  id: string
  name: string
  address: string
  /** longitude, comma, latitude */
  location: string
}

/** Where the map service has nothing to say it sends an empty list for a text. */
const readPlace = record({ id: text, name: trimmedText, address: trimmedText, pname: trimmedText, location: text })
const readAnswer = required(record({ status: text, info: text, pois: list(readPlace) }))

/** All over the country, the nearest first where somebody says near what; a place without a position is none. */
export async function searchPlaces(keywords: string, near?: Position | null): Promise<PickerPlace[]> {
  const query = {
    keywords,
    city: '全国',
    citylimit: false,
    offset: 20,
    page: 1,
    extensions: 'base',
    output: 'json',
    location: near ? `${near.longitude},${near.latitude}` : undefined,
    sortrule: near ? 'distance' : undefined,
  }
  const { status, info, pois } = readAnswer(await httpClient.get(buildEnv.placeSearchUrl ?? '', query, anonymous))
  if (status === '0') throw new Error(info) // refused, which is no "nothing found"
  return pois
    .map(({ id, name, address, pname, location }, index) => ({
      id: id || String(index),
      name: name || '未命名地点',
      address: address || pname,
      location,
    }))
    .filter(({ location }) => parseLngLat(location))
}

/** Where a map opens for somebody who looks for a place: at the place itself, else where its name leads, else where he is. */
export async function findMapStart(o: {
  place?: Position
  keyword: string
  /** where he is, if that is known; `locate` finds out */
  phone?: Position | null
  locate?: () => Promise<Position | void>
}): Promise<Partial<Position>> {
  const keyword = o.keyword.trim()
  const places =
    !o.place && keyword ? await waitBriefly(searchPlaces(keyword, o.phone)).catch(() => undefined) : undefined
  return o.place ?? parseLngLat(places?.[0]?.location) ?? o.phone ?? (await o.locate?.()) ?? {}
}
