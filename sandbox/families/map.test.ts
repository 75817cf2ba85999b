/*
 * Checks what reverse geocoding answers for a municipality and for a city within a province.
 */
import { expect, it } from 'vitest'
import { useSandbox } from '../testing'

const { send } = useSandbox()

// Where province and city are the same, the answer has an empty array for the city.
it.each([
  ['121.4371,31.2229', '上海市', []],
  ['120.1278,30.2765', '浙江省', '杭州市'],
])('names the place at %s, to frames of any origin', async (location, province, city) => {
  const answer = await send(`https://map.sandbox.test/v3/geocode/regeo?location=${location}&extensions=all`)
  expect(answer.headers.get('access-control-allow-origin')).toBe('*')
  const { regeocode } = await answer.json()
  expect(regeocode.addressComponent).toMatchObject({ province, city })
  expect(regeocode.pois[0]).toMatchObject({ location: expect.stringMatching(/^\d+\.\d+,\d+\.\d+$/) })
})
