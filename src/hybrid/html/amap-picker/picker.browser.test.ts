import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { replaceHost } from '@/host/testing'
import type { WebMap } from '../mapScript'
import page from './index.html?raw'
import { startMapPicker } from './picker'

/**
 * `location` is text with the longitude first, as in '121.5,31.3'.
 */
const place = (name: string, location: string) => ({ id: name, name, address: `${name}路1号`, location })

/**
 * Messages to the app and, as 'back', the call that leaves the page, in the order they came.
 */
let sent: unknown[]
/** What waits for an answer, oldest first. */
let asked: { path: string; answer: (body: object) => Promise<void> }[]
/**
 * The map's centre, shared by `StreetMap` and the tests, so that `drag` can move it from outside.
 */
let center: [number, number]
let finishMove = () => {}
let undo = () => {}

/**
 * As much of a map as the picker needs. `setCenter` reports the end of the move at once, so a move
 * made by the picker looks the same to it as a drag.
 */
class StreetMap implements WebMap {
  constructor(_: unknown, options: { center: [number, number] }) {
    center = options.center
  }
  getCenter = () => ({ lng: center[0], lat: center[1] })
  setCenter(to: [number, number]) {
    center = to
    finishMove()
  }
  /**
   * The event's name is ignored and only the last listener is kept.
   */
  on(_: string, fn: () => void) {
    finishMove = fn
  }
}

const element = (id: string) => document.getElementById(id) as HTMLInputElement
/**
 * Reads just the first child of each row, the name, without the address.
 */
const rows = () => [...document.querySelectorAll('#poiList button')].map((row) => row.firstChild?.textContent)
/**
 * Compares the beginning because a row's text goes on after the name. If no button fits, nothing
 * is tapped and no error is thrown.
 */
const tap = (text: string) =>
  [...document.querySelectorAll<HTMLElement>('button')].find((button) => button.innerText.startsWith(text))?.click()

function drag(to: [number, number]) {
  center = to
  finishMove()
}
async function search(text: string) {
  element('keyword').value = text
  element('keyword').dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter' }))
}
const nearby = (name: string, ...pois: object[]) => ({ regeocode: { formatted_address: name, pois } })

beforeEach(async () => {
  // The picker's waits pass only when a test advances the clock.
  vi.useFakeTimers()
  sent = []
  asked = []
  const query = new URLSearchParams({
    longitude: '121.4',
    latitude: '31.2',
    amapScriptUrl: '-',
    placeSearchUrl: 'https://map/search',
    reverseGeocodeUrl: 'https://map/nearby',
  })
  undo = replaceHost({
    log: { log: () => {} },
    kit: {
      pageAddress: () => ({ path: '', query, hash: '' }),
      bridge: () => ({
        postMessage: ({ data }) => void sent.push(data),
        navigateBack: () => void sent.push('back'),
        navigateTo: () => {},
      }),
      httpFetch: (url) =>
        new Promise((resolve) => {
          // Resolves the request and then lets the waiting promise steps run, so a test can check
          // the page right after awaiting it.
          const answer = async (body: object) => {
            const bytes = async () => new TextEncoder().encode(JSON.stringify(body))
            resolve({ ok: true, status: 200, text: async () => '', bytes })
            await vi.advanceTimersByTimeAsync(0)
          }
          // Only the path is kept; the tests tell requests apart by their place in the list.
          asked.push({ path: new URL(url).pathname, answer })
        }),
    },
  })
  // Scripts put in through `innerHTML` do not run, so the picker starts only by the call below.
  document.body.innerHTML = new DOMParser().parseFromString(page, 'text/html').body.innerHTML
  window.AMap = { Map: StreetMap }
  // The loader given here does nothing, as `window.AMap` is already set.
  startMapPicker(async () => {})
  // Lets the start run on until the first request, for the places near the centre, stands in
  // `asked[0]`.
  await vi.advanceTimersByTimeAsync(0)
})
afterEach(() => {
  undo()
  delete window.AMap
  document.body.innerHTML = ''
  vi.useRealTimers()
})

test('a tapped place is the answer, although the map moves to it', async () => {
  await asked[0]?.answer(nearby('世纪大道1号', place('甜心', '121.5,31.3')))
  expect(rows()).toEqual(['世纪大道1号', '甜心'])
  tap('甜心')
  // Time enough for a delayed request after the map's move; the count of 1 at the end shows that
  // none was made.
  await vi.advanceTimersByTimeAsync(1000)
  tap('完成')
  // The second tap must not send the choice again.
  tap('完成')
  // Leaving the page comes after a delay. The next test does not wait and so finds no 'back' in
  // `sent`.
  await vi.advanceTimersByTimeAsync(1000)
  const data = { longitude: 121.5, latitude: 31.3, name: '甜心', address: '甜心路1号' }
  expect([sent, asked.length]).toEqual([[{ action: 'selected', data }, 'back'], 1])
})

test('a place chosen before the map was dragged is not taken for the new one', async () => {
  await asked[0]?.answer(nearby('世纪大道1号', place('甜心', '121.5,31.3')))
  tap('甜心')
  // The drag drops the chosen place: the answer has the new coordinates and the general name for
  // the map's centre.
  drag([121.6, 31.4])
  tap('完成')
  expect(sent).toEqual([
    { action: 'selected', data: { longitude: 121.6, latitude: 31.4, name: '地图中心位置', address: '' } },
  ])
})

test('only the answer to the latest request is shown', async () => {
  void search('蛋糕')
  void search('面包')
  // The request from the start comes first, then the two searches. They are answered newest first,
  // and the two late answers must change nothing.
  const [first, cake, bread] = asked
  await bread?.answer({ pois: [place('面包房', '121.5,31.3')] })
  await cake?.answer({ pois: [place('蛋糕店', '121.6,31.3')] })
  await first?.answer(nearby('世纪大道1号'))
  expect(rows()).toEqual(['面包房'])

  void search('蛋糕')
  // Choosing a place also outdates the search still under way, so its answer must not replace the
  // list.
  tap('面包房')
  await asked[3]?.answer({ pois: [place('蛋糕店', '121.6,31.3')] })
  expect([rows(), center]).toEqual([['面包房'], [121.5, 31.3]])

  void search('无')
  // Index 4 follows directly on 3, so tapping the place made no request of its own.
  await asked[4]?.answer({ pois: [] })
  expect([rows(), element('stateText').textContent]).toEqual([[], '没有找到相关地点'])
})

// Two forms of refusal, both delivered with HTTP status 200, so only the body tells them from an
// empty result.
test.each([
  { status: '0', info: 'DAILY_QUERY_OVER_LIMIT' },
  { code: '500', message: '系统繁忙', data: null },
])('a search that is refused with %o does not say that there is no such place', async (refusal) => {
  await asked[0]?.answer(refusal)
  expect(element('stateText').textContent).toBe('附近地点加载失败，仍可确认地图中心位置')
  void search('面包')
  await asked[1]?.answer(refusal)
  // The row for the map's centre stays after a failed search, so there is still something to
  // confirm.
  expect([rows(), element('stateText').textContent]).toEqual([['地图中心位置'], '搜索失败，请检查网络后重试'])
})

test('a place is shown as text, whatever it is called', async () => {
  const name = '<img src=x onerror=alert(1)>'
  await asked[0]?.answer(nearby(name))
  // The name appears letter for letter and no image element comes of it.
  expect([rows(), document.querySelector('#poiList img')]).toEqual([[name], null])
})

const mapScript = '/__sandbox/map.sandbox.test/maps.js'

// Each row breaks one condition for loading the map script: the frame's separate origin, the
// protected connection, or an address that points to a script instead of containing it.
test.each([
  ['a page that shares the login', '', location.origin + mapScript],
  ['an unprotected connection', 'allow-scripts', `http://other.localhost:${location.port}${mapScript}`],
  ['a script in the address itself', 'allow-scripts', 'data:text/javascript,AMap={}'],
])('no map script runs with %s', async (_, sandbox, amapScriptUrl) => {
  // `afterEach` calls this once more, which merely sets the same functions again.
  undo()
  vi.useRealTimers()
  const frame = document.createElement('iframe')
  // Set only when there is a value: a `sandbox` attribute that is present but empty forbids
  // scripts, the picker's own included.
  if (sandbox) frame.setAttribute('sandbox', sandbox)
  frame.src = `/hybrid/html/amap-picker/index.html?${new URLSearchParams({ amapScriptUrl })}`
  const message = await new Promise((resolve) => {
    // Listens before the frame is added, so that an early message is not missed. Messages without
    // a text are passed over.
    window.addEventListener('message', function listen({ data }: MessageEvent<{ data?: { message?: string } }>) {
      if (!data.data?.message) return
      window.removeEventListener('message', listen)
      resolve(data.data.message)
    })
    document.body.append(frame)
  })
  expect(message).toBe('高德地图加载失败，请检查网络连接')
})
