/*
 * Answers map requests from one list of seeded places: it names the place nearest to a point,
 * searches places by text and serves the script that draws them. Both lookups parse the point with
 * readPoint, order places with nearest and shape each result with poi.
 */
import { readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { defineFamily, raw, type Fields } from '../kit'
import { places, type Place } from '../seed/places'

interface Point {
  lng: number
  lat: number
}

/**
 * The script runs inside a block behind a places constant, which it can therefore read by name. It
 * is read from disk on each request.
 */
const drawing = fileURLToPath(new URL('../browser/maps.js', import.meta.url))

/** "lng,lat" */
function readPoint(c: Fields): Point | undefined {
  // Text without a comma leaves lat at NaN, so it counts as no point.
  const [lng = NaN, lat = NaN] = c.text('location').split(',').map(Number)
  return Number.isFinite(lng) && Number.isFinite(lat) ? { lng, lat } : undefined
}
/** metres, good enough within a town */
function distance(a: Point, b: Point): number {
  const degree = 111_320
  // A degree of longitude shrinks with the cosine of the latitude: at 60 degrees it is half as
  // long.
  return Math.hypot((a.lat - b.lat) * degree, (a.lng - b.lng) * degree * Math.cos((a.lat * Math.PI) / 180))
}
/**
 * Sorts a copy, because sort works in place and the list is shared.
 */
const nearest = (point: Point) => [...places].sort((a, b) => distance(a, point) - distance(b, point))

const poi = (place: Place, from?: Point) => ({
  id: place.id,
  name: place.name,
  address: place.address,
  pname: place.province,
  cityname: place.city,
  adname: place.district,
  location: `${place.lng},${place.lat}`,
  distance: from ? String(Math.round(distance(place, from))) : [],
})

export default defineFamily({
  name: 'map',
  routes: {
    '○ GET https://map.sandbox.test/v3/geocode/regeo'(c) {
      const point = readPoint(c)
      const near = point ? nearest(point) : []
      const [place] = near
      if (!point || !place) return { status: '0', info: 'INVALID_PARAMS' }
      // The house number is cut from address by the length of street, so address has to begin with
      // street.
      const { province, city, district, township, street, address } = place
      const isMunicipality = province === city
      return {
        status: '1',
        info: 'OK',
        regeocode: {
          formatted_address: `${province}${isMunicipality ? '' : city}${district}${township}${address}`,
          addressComponent: {
            province,
            city: isMunicipality ? [] : city,
            district: district || [],
            township,
            streetNumber: { street, number: address.slice(street.length) },
          },
          pois: c.text('extensions') === 'all' ? near.slice(0, 12).map((one) => poi(one, point)) : [],
        },
      }
    },
    '○ GET https://map.sandbox.test/v3/place/text'(c) {
      const from = readPoint(c)
      const keyword = c.text('keywords').trim()
      const found = (from ? nearest(from) : places).filter(({ name, address, district, township, city, province }) =>
        `${province === city ? '' : province}${city}${district}${township}${name}${address}`.includes(keyword),
      )
      // filter has made a new array, so places keeps its order. The sort is stable: within name
      // matches and the rest, nearer places stay first.
      found.sort((a, b) => Number(b.name.includes(keyword)) - Number(a.name.includes(keyword)))
      // offset is the page size, so page 2 with offset 20 starts at index 20.
      const size = c.number('offset', 20)
      const first = (c.number('page', 1) - 1) * size
      return { status: '1', info: 'OK', pois: found.slice(first, first + size).map((one) => poi(one, from)) }
    },
    '○ GET https://map.sandbox.test/maps.js': () =>
      raw(`{ const places = ${JSON.stringify(places)}\n${readFileSync(drawing, 'utf8')}}`, {
        type: 'text/javascript; charset=utf-8',
      }),
  },
})
