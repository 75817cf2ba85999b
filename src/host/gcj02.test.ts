/*
 * Checks `toGcj02` at three places inside the shifted rectangle, to half a millionth of a degree,
 * and at Paris, whose longitude 2.3522 lies below 72.004, so that it comes back unchanged.
 */
import { expect, test } from 'vitest'
import { toGcj02 } from './gcj02'

test.each([
  ['上海', [121.5272106, 31.1774276], [121.531541859215, 31.17530398364597]],
  ['深圳', [113.912316, 22.543847], [113.9171764808363, 22.540796131694766]],
  ['北京', [116.377817, 39.911954], [116.38404722455657, 39.91334545536069]],
  ['Paris', [2.3522, 48.8566], [2.3522, 48.8566]],
])('a device in %s lies where the map draws it', (_, [longitude = 0, latitude = 0], [east = 0, north = 0]) => {
  const drawn = toGcj02({ longitude, latitude })
  expect(drawn.longitude).toBeCloseTo(east, 6)
  expect(drawn.latitude).toBeCloseTo(north, 6)
})
