import { anonymous, httpClient } from '@/base/request/request'
import { buildEnv } from '@/config/buildEnv'

/** As the map service sends it. */
export interface FoundPlace {
  id?: unknown
  name?: unknown
  address?: unknown
  /** of the province */
  pname?: unknown
  /** longitude, comma, latitude */
  location?: unknown
}

/** All over the country. */
export async function searchPlaces(keywords: string): Promise<FoundPlace[]> {
  const query = {
    keywords,
    city: '全国',
    citylimit: false,
    offset: 20,
    page: 1,
    extensions: 'base',
    output: 'json',
  }
  const { pois } = await httpClient.get<{ pois?: FoundPlace[] }>(buildEnv.placeSearchUrl ?? '', query, anonymous)
  return pois ?? []
}
