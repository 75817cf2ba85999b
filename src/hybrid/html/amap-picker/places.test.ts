/*
 * Checks how raw values of the map service become list rows, and that an answer reads the same in
 * either wrapping.
 */
import { expect, test } from 'vitest'
import { createPoi, formatDistance } from './places'
import { unwrapResponse } from './requests'

// The unit is chosen before rounding: 999.6 is below 1000 and reads "1000m". Kilometres are
// rounded in hundreds: 1150 gives 11.5, then 12, then "1.2km".
test.each([
  [999.4, '999m'],
  ['999.6', '1000m'],
  [1000, '1.0km'],
  [1150, '1.2km'],
  [1250, '1.3km'],
  [['320'], '320m'],
  [[], ''],
  [null, ''],
  [-1, ''],
])('a distance of %o reads "%s"', (distance, text) => expect(formatDistance(distance)).toBe(text))

const location = '121.4,31.2'
const jingan = { pname: '上海市', cityname: '上海市', adname: '静安区' }

// City and province are equal here and appear once; the district is left out where the street
// already names it.
test.each([
  [{ ...jingan, address: '愚园路546号' }, '上海市静安区愚园路546号'],
  [{ ...jingan, address: ['静安区愚园路', '546号'], distance: 80 }, '80m | 上海市静安区愚园路546号'],
  [{ address: [], distance: [] }, ''],
])('the place %o is shown as "%s"', (place, displayAddress) =>
  expect(createPoi({ ...place, location }, 0)).toMatchObject({ displayAddress }),
)

test('a place needs a position, not a name', () => {
  expect(createPoi({ name: '甜心烘焙', location: [] }, 0)).toBeUndefined()
  expect(createPoi({ name: [], location }, 3)).toMatchObject({
    id: 'poi-3-121.4,31.2',
    name: '未命名地点',
    longitude: 121.4,
  })
})

test('an answer reads the same with and without the envelope', () => {
  const answer = { status: '1', pois: [] }
  expect([unwrapResponse(answer), unwrapResponse({ code: '0', data: answer })]).toEqual([answer, answer])
})
