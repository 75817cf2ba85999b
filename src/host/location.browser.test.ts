/*
 * Checks the position and the place chooser as callers get them. The geolocation API is replaced
 * by a spy, while the chooser runs with its real frame, to which the test sends hand-made
 * messages. The chooser tests share `heard`, where the hiding and showing of the page below and
 * the chooser's answer land in one list, so that their order can be compared.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { pressLayerBack, setPageCover } from './layers'
import { chooseLocation, devicePosition } from './location'
import { setHostSettings } from './settings'

/** Stands in for the device: a position, the browser's code of a failure, or no answer at all. */
const answerLocating = (answer: GeolocationCoordinates | number | undefined) =>
  vi.spyOn(navigator.geolocation, 'getCurrentPosition').mockImplementation((found, failed) => {
    // With `undefined` neither callback is called, and the request stays open for good.
    if (typeof answer === 'number') failed?.({ code: answer } as GeolocationPositionError)
    else if (answer) found({ coords: answer, timestamp: 0 } as GeolocationPosition)
  })

afterEach(() => {
  vi.restoreAllMocks()
  vi.useRealTimers()
})

test('the device tells its position as maps draw it', async () => {
  // The browser gives WGS-84, callers get GCJ-02: here about 0.0043° further east and 0.0021°
  // further south. The accuracy passes through unchanged.
  answerLocating({ longitude: 121.5272106, latitude: 31.1774276, accuracy: 12 } as GeolocationCoordinates)
  expect(await devicePosition()).toEqual({
    longitude: expect.closeTo(121.531542, 5),
    latitude: expect.closeTo(31.175304, 5),
    accuracy: 12,
  })
})

// Code 2 has no entry in the table of failures, so it ends in the general text without a number.
test.each([
  [1, { errCode: 1505004, errMsg: 'getLocation:fail auth deny' }],
  [2, { errCode: undefined, errMsg: 'getLocation:fail no location' }],
  [3, { errCode: 1505600, errMsg: 'getLocation:fail timeout' }],
])('failure %i of the device says what callers test for', async (code, failure) => {
  answerLocating(code)
  await expect(devicePosition()).rejects.toMatchObject(failure)
})

test('a question for the permission that stays open ends after 10 s', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  answerLocating(undefined)
  // The expectation is attached before the time moves, so that the rejection finds a handler.
  // Nothing is awaited in between: `devicePosition` must start its timer synchronously.
  const position = expect(devicePosition()).rejects.toMatchObject({ errCode: 1505600 })
  vi.advanceTimersByTime(10_000)
  await position
})

const heard: unknown[] = []
beforeEach(() => {
  heard.length = 0
  setPageCover((covered) => heard.push(covered ? 'hide' : 'show'))
  setHostSettings({ mapPicker: { amapScriptUrl: '/map.js', placeSearchUrl: '/place', reverseGeocodeUrl: '' } })
})

const pickerFrame = () =>
  vi.waitFor(() => {
    // The chooser's component is imported on demand, so the frame comes late; throwing makes
    // `waitFor` try again.
    const frame = document.querySelector('iframe')
    if (!frame) throw new Error('no picker')
    return frame
  })

test('the place chooser counts as a page and answers with the picked place', async () => {
  const place = { longitude: 121.5, latitude: 31.2, name: '甜心烘焙', address: '世纪大道 1 号' }
  const chosen = chooseLocation({ longitude: 121, latitude: 31 }).then((answer) => heard.push(answer))
  const frame = await pickerFrame()
  // Without `allow-same-origin` the frame has an opaque origin, which is why its messages below
  // carry the origin 'null'.
  expect(frame.sandbox.value).toBe('allow-scripts')
  expect(Object.fromEntries(new URL(frame.src).searchParams)).toEqual({
    longitude: '121',
    latitude: '31',
    amapScriptUrl: `${location.origin}/map.js`,
    placeSearchUrl: `${location.origin}/place`,
  })
  const post = (data: unknown) =>
    window.dispatchEvent(
      new MessageEvent('message', {
        source: frame.contentWindow,
        origin: 'null',
        data: { bridge: 'postMessage', data },
      }),
    )
  // An error of the map does not end the choice: the place sent after it still counts.
  post({ action: 'error', message: '高德地图加载失败' })
  post({ action: 'selected', data: place })
  await chosen
  // 'show' stands before the place, because the page is uncovered before the promise settles.
  expect(heard).toEqual(['hide', 'show', place])
  await expect.poll(() => document.querySelector('iframe')).toBeNull()
})

test('leaving the place chooser with the system back press cancels', async () => {
  const chosen = expect(chooseLocation({})).rejects.toMatchObject({ errMsg: 'chooseLocation:fail cancel' })
  await pickerFrame()
  expect(pressLayerBack()).toBe(true)
  await chosen
  expect(heard).toEqual(['hide', 'show'])
})
