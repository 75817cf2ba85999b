/*
 * Tests the location picker on fake timers and a replaced host, with a fixed answer to searches
 * and a map centre that the tests move. open() starts the page with a keyword and lets the timers
 * run, so the first search is over before a test acts. Chosen places and steps back go into the
 * one array `answers`, which lets a test check their order too.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { inPage, memoryStorage, replaceHost } from '@/host/testing'
import { useLocationPicker } from './useLocationPicker'

/**
 * The second place lacks an id and has an array for an address: it comes out with the id "1" and
 * its province as the address. The third has no usable location and is left out.
 */
const pois = [
  { id: 'a', name: '甜心烘焙', address: '衡山路2号', location: '121.5,31.2' },
  { name: '面包房', address: [], pname: '上海市', location: '121.6,31.3' },
  { name: '没有位置', location: [] },
]

let mapCentre: { longitude: number; latitude: number }
let refused: boolean
let toasts: string[]
let answers: unknown[]
let undo = () => {}

beforeEach(() => {
  vi.useFakeTimers()
  mapCentre = { longitude: 116.3974, latitude: 39.9093 }
  answers = []
  toasts = []
  refused = false
  undo = replaceHost({
    storage: memoryStorage(),
    network: { networkType: async () => ({ networkType: 'wifi' }) },
    http: {
      // A refusal also comes with status code 200 and shows only in the body. The flag is read at
      // each request, so a test can set it after open().
      request: async () => ({
        statusCode: 200,
        data: refused ? { status: '0', info: 'DAILY_QUERY_OVER_LIMIT' } : { status: '1', pois },
        header: {},
      }),
    },
    location: { mapCentre: async () => mapCentre },
    log: { log: () => {} },
    ui: { toast: ({ title }) => void toasts.push(title) },
    pages: { back: async () => void answers.push('back') },
  })
  setActivePinia(createPinia())
})
afterEach(() => {
  undo()
  vi.useRealTimers()
})

async function open() {
  const events = { locationSelected: (place: unknown) => answers.push(place) }
  const { result } = inPage(useLocationPicker, { query: { keyword: '面包' }, events })
  await vi.runAllTimersAsync()
  // The centre has to change before the end of the move is reported, because the picker reads it
  // once its pause is over; running the timers covers that pause.
  const endMove = async (to: typeof mapCentre) => {
    mapCentre = to
    result.handleRegionChange({ detail: { type: 'end' } })
    await vi.runAllTimersAsync()
  }
  return { ...result, endMove }
}

test('a start keyword finds places, and the first one is chosen', async () => {
  const { places, confirmLocation, endMove } = await open()
  expect(places.value).toEqual([pois[0], { id: '1', name: '面包房', address: '上海市', location: '121.6,31.3' }])
  await endMove(mapCentre) // the map has only come to rest
  // Two taps in a row must give one place and one step back.
  confirmLocation()
  confirmLocation()
  await vi.runAllTimersAsync()
  expect(answers).toEqual([{ longitude: 121.5, latitude: 31.2, name: '甜心烘焙', address: '衡山路2号' }, 'back'])
})

test('a tapped place stays chosen while the map moves to it, until the buyer drags the map on', async () => {
  const { places, selectPlace, confirmLocation, endMove } = await open()
  const bakery = places.value[1]
  if (bakery) selectPlace(bakery)
  // 0.000001 degrees off still counts as the same spot, so the answer below has the bakery's own
  // 121.6 and 31.3.
  await endMove({ longitude: 121.600001, latitude: 31.299999 })
  confirmLocation()
  await vi.runAllTimersAsync()
  // 0.01 degrees off is another spot, which replaces the bakery. This second answer also shows
  // that the picker can answer again after going back.
  await endMove({ longitude: 121.61, latitude: 31.3 })
  confirmLocation()
  await vi.runAllTimersAsync()
  expect(answers).toEqual([
    { longitude: 121.6, latitude: 31.3, name: '面包房', address: '上海市' },
    'back',
    { longitude: 121.61, latitude: 31.3, name: '地图中心位置', address: '' },
    'back',
  ])
})

test('a search that the map service refuses leaves the places that were found before', async () => {
  const { places, searchPlaces } = await open()
  refused = true
  await searchPlaces()
  // The 2 places are those from the start keyword.
  expect([places.value.length, toasts]).toEqual([2, ['搜索地点失败，请稍后重试']])
})
