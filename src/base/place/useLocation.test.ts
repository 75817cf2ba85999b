/*
 * Follows a position from the phone through the map service into the stored location and the
 * product location of lists. Host answers are replaced: `devicePosition` is the phone, `map` is
 * what each HTTP request returns, `time` is the clock, and `texts` collects what the buyer is
 * told. Tests change these midway to let time pass or a service fail. Most of them are about when
 * the phone is asked again, so they count the calls of `devicePosition`.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { hostError } from '@/host/error'
import { memoryStorage, replaceHost } from '@/host/testing'
import { useUserStore } from '@/shared/account/userStore'
import type { Address } from '@/shared/address/address'
import { useProductLocation } from '@/shared/address/useProductLocation'
import { mapLocationError } from './location'
import { useLocation } from './useLocation'
import { parseRegeocodeResult, useReverseGeocode } from './useReverseGeocode'

/**
 * Has no street of its own, so the township is expected as the street.
 */
const component = { province: '浙江省', city: '杭州市', district: '西湖区', township: '北山街道', streetNumber: {} }
const named = {
  status: '1',
  regeocode: { formatted_address: '浙江省杭州市西湖区北山街道', addressComponent: component },
}
/**
 * Lies in another city than the located place, so a test can tell which of the two won.
 */
const saved: Address = {
  addressId: '5',
  receiverName: '李麦',
  receiverPhone: '13800138002',
  province: '上海市',
  city: '上海市',
  district: '徐汇区',
  detailAddress: '',
  houseNumber: '',
  label: '',
  isDefault: 0,
  lng: 121.4,
  lat: 31.2,
}

let time: number
/**
 * Looked up at each request, so a test can swap the answer midway.
 */
let map: unknown
let texts: string[]
const storage = memoryStorage()
const devicePosition = vi.fn()
let undo = () => {}

beforeEach(() => {
  time = 2_000_000
  map = named
  texts = []
  storage.content.clear()
  devicePosition.mockReset().mockResolvedValue({ longitude: 120.1, latitude: 30.2, accuracy: 20 })
  undo = replaceHost({
    storage,
    log: { log: () => {} },
    clock: { now: () => time },
    location: { devicePosition },
    network: { networkType: async () => ({ networkType: 'wifi' }) },
    http: { request: async () => ({ statusCode: 200, data: map, header: {} }) },
    ui: {
      toast: ({ title }) => void texts.push(title),
      modal: async ({ content = '' }) => {
        // Toasts and modals go into one list: a refusal is told in a modal, other failures in a
        // toast.
        texts.push(content)
        return { confirm: false, cancel: false }
      },
    },
  })
  // A new pinia for each test, after the storage was emptied: the app store reads the saved
  // location when it is created and would otherwise start with that of the test before.
  setActivePinia(createPinia())
})
afterEach(() => undo())

test('a named location is used again for half an hour', async () => {
  const { location, getCurrentLocation } = useLocation()
  // Two calls at once share one question to the phone; the count of 1 below covers these two and
  // the repeat.
  await Promise.all([getCurrentLocation(), getCurrentLocation()])
  expect(location.value).toMatchObject({ district: '西湖区', street: '北山街道', timestamp: 2_000_000 })
  await getCurrentLocation()
  expect(devicePosition).toHaveBeenCalledTimes(1)
  // 1,800,000 ms are 30 minutes. At exactly that age the location is already too old.
  time += 1_800_000
  await getCurrentLocation()
  expect(devicePosition).toHaveBeenCalledTimes(2)
})

test('a known place outlives one that the map service could not name, as long as it is good', async () => {
  const { location, getCurrentLocation } = useLocation()
  await getCurrentLocation()
  map = { status: '0' }
  devicePosition.mockResolvedValue({ longitude: 121.4, latitude: 31.2, accuracy: 20 })
  // `true` asks the phone although the stored location is still good. The caller gets the new,
  // unnamed position, while the store keeps the named one.
  expect(await getCurrentLocation(true)).toMatchObject({ longitude: 121.4, district: '' })
  expect(location.value).toMatchObject({ longitude: 120.1, district: '西湖区' })
  // Now the named place has reached its half hour, so even a position without a name replaces it.
  time += 1_800_000
  await getCurrentLocation()
  expect(location.value).toMatchObject({ longitude: 121.4, district: '' })
})

test('lists that need a place tell the buyer once why, and ask again when the buyer allows it', async () => {
  devicePosition.mockRejectedValue(hostError('getLocation:fail auth deny', { errCode: 1505004 }))
  const { initCurrentAddressFromLocation } = useProductLocation()
  await initCurrentAddressFromLocation()
  await initCurrentAddressFromLocation()
  expect(texts).toHaveLength(1)
  // Removed by hand here; in the app `isPermissionDenied` drops the entry once the system reports
  // "authorized".
  storage.removeItem('denied_native_permissions')
  devicePosition.mockResolvedValue({ longitude: 120.1, latitude: 30.2 })
  await initCurrentAddressFromLocation()
  expect(useUserStore().currentAddress).toMatchObject({ district: '西湖区' })
})

test('a phone that does not find its place holds up one list, and not the next ones', async () => {
  // Fails once; later calls get the good position from `beforeEach`. The second list still doesn't
  // ask, as the failure is too recent.
  devicePosition.mockRejectedValueOnce(hostError('getLocation:fail timeout', { errCode: 1505600 }))
  const { initCurrentAddressFromLocation } = useProductLocation()
  await initCurrentAddressFromLocation()
  await initCurrentAddressFromLocation()
  expect(devicePosition).toHaveBeenCalledTimes(1)
  // Five minutes later the phone is asked again, and this time it answers.
  time += 300_000
  await initCurrentAddressFromLocation()
  expect(useUserStore().currentAddress).toMatchObject({ district: '西湖区' })
})

test('once refused, the phone is not asked again', async () => {
  devicePosition.mockRejectedValue(hostError('getLocation:fail auth deny', { errCode: 1505004 }))
  const { getCurrentLocation, locationError } = useLocation()
  expect(await getCurrentLocation()).toBeUndefined()
  expect(await getCurrentLocation()).toBeUndefined()
  expect(devicePosition).toHaveBeenCalledTimes(1)
  // The second call fails from memory with the same code, so it gives the same text. Unlike the
  // lists above, a direct request tells the buyer each time.
  expect(texts).toEqual([locationError.value, locationError.value])
})

// In the first row the code decides, as its entry stands before the one for "timeout". The second
// shows that case doesn't matter, the third that a failure fitting no entry is "unknown".
test.each([
  [{ errCode: 1505800, errMsg: 'timeout' }, 'precise-location-denied', true],
  [{ errMsg: 'getLocation:fail TIMEOUT' }, 'timeout', false],
  [new Error('定位坐标无效'), 'unknown', false],
])('%o is %s', (failure, reason, shouldGuideToSettings) => {
  expect(mapLocationError(failure)).toMatchObject({ reason, shouldGuideToSettings })
})

test('a municipality is its own city, and a town stands in where a city has no districts', () => {
  // The map service sends an empty list where it has no text; the province then serves as the
  // city.
  const inShanghai = { ...component, province: '上海市', city: [] }
  expect(parseRegeocodeResult({ status: '1', regeocode: { addressComponent: inShanghai } })?.city).toBe('上海市')
  const streetNumber = { street: '鸿福路', number: '200号' }
  const inDongguan = { province: '广东省', city: '东莞市', district: [], township: '南城街道', streetNumber }
  const parse = (addressComponent: object) => parseRegeocodeResult({ status: '1', regeocode: { addressComponent } })
  expect(parse(inDongguan)).toMatchObject({ city: '东莞市', district: '南城街道', street: '鸿福路200号' })
  // With neither district nor township there is nothing to fill the district, and the whole answer
  // counts as unnamed.
  expect(parse({ ...inDongguan, township: [] })).toBeUndefined()
})

test('the reason of a missing name is kept', async () => {
  const { reverseGeocode, reverseGeocodeError } = useReverseGeocode()
  // A longitude of 181 is out of range. The failure doesn't reject: the caller gets undefined and
  // finds the reason in `reverseGeocodeError`.
  expect(await reverseGeocode(181, 0)).toBeUndefined()
  expect(reverseGeocodeError.value).toBe('定位坐标无效')
  map = { status: '0', info: 'DAILY_QUERY_OVER_LIMIT' }
  await reverseGeocode(120, 30)
  expect(reverseGeocodeError.value).toBe('DAILY_QUERY_OVER_LIMIT')
})

test('an address picked while the phone is locating stays', async () => {
  const user = useUserStore()
  // The buyer picks an address while the phone's answer is still on its way, so the located place
  // arrives second and must not overwrite it.
  devicePosition.mockImplementationOnce(async () => {
    user.setCurrentAddress(saved)
    return { longitude: 120.1, latitude: 30.2, accuracy: 20 }
  })
  const { productLocation, initCurrentAddressFromLocation } = useProductLocation()
  await initCurrentAddressFromLocation()
  expect([user.currentAddress, productLocation.value?.district]).toEqual([saved, '徐汇区'])
  await initCurrentAddressFromLocation()
  // With an address at hand, the second call has no need of the phone.
  expect(devicePosition).toHaveBeenCalledTimes(1)
})

test('a located place without a name is asked for again after five minutes', async () => {
  const { productLocation, initCurrentAddressFromLocation } = useProductLocation()
  map = { status: '0' }
  await initCurrentAddressFromLocation()
  // The position is known but the district isn't, and a half-known place is no product location.
  expect(productLocation.value).toBeUndefined()
  map = named
  await initCurrentAddressFromLocation()
  // The map service could name the place by now, but the five minutes aren't over, so nothing is
  // asked.
  expect(devicePosition).toHaveBeenCalledTimes(1)
  time += 300_000
  await initCurrentAddressFromLocation()
  expect(productLocation.value).toMatchObject({ district: '西湖区', lng: 120.1 })
})

test('a list goes on without a phone that looks long for its place, and hears of it later', async () => {
  vi.useFakeTimers()
  // The phone takes 9 seconds of fake time to answer.
  devicePosition.mockReturnValue(
    new Promise((resolve) => setTimeout(() => resolve({ longitude: 120.1, latitude: 30.2 }), 9000)),
  )
  const onLatePlace = vi.fn()
  const goOn = vi.fn()
  const { productLocation, initCurrentAddressFromLocation } = useProductLocation({ onLatePlace })
  // Not awaited: the promise settles only as the fake clock is moved on below.
  void initCurrentAddressFromLocation().then(goOn)
  await vi.advanceTimersByTimeAsync(3000)
  // After 3 seconds the list has gone on without a place, and nothing has been reported yet.
  expect([goOn.mock.calls.length, onLatePlace.mock.calls.length]).toEqual([1, 0])
  // 3000 + 6000 ms reach the phone's answer. The place is set and `onLatePlace` runs once, so the
  // list can load again.
  await vi.advanceTimersByTimeAsync(6000)
  expect([productLocation.value?.district, onLatePlace.mock.calls.length]).toEqual(['西湖区', 1])
  vi.useRealTimers()
})
