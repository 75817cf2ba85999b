/*
 * Runs the banner code against a fake host whose HTTP part counts the requests and replies with
 * whatever `answer` returns. The cases cover where a banner leads, how often a slot is requested,
 * and which pictures remain after a failed image or a failed load.
 */
import { afterEach, beforeEach, expect, it } from 'vitest'
import { memoryStorage, replaceHost } from '@/host/testing'
import { readBanner } from './cms'
import { resolveBannerJump, useAdSlotBanner } from './useAdSlotBanner'

let asked: number
/**
 * Called anew for each request, so a test can swap it between two loads of the same slot.
 */
let answer: () => unknown
let undo = () => {}
beforeEach(() => {
  asked = 0
  answer = () => ({ code: '0', data: [] })
  undo = replaceHost({
    storage: memoryStorage(),
    network: { networkType: async () => ({ networkType: 'wifi' }) },
    log: { log: () => {} },
    http: {
      request: async () => {
        asked++
        return { statusCode: 200, data: answer(), header: {} }
      },
    },
  })
})
// The arrow looks `undo` up when it runs. Passing `undo` itself would register the initial empty
// function, and the replaced host would never be restored.
afterEach(() => undo())

it.each([
  [
    { jumpType: '1', spuId: 7, jumpTarget: '8' },
    { path: '/pages/product/detail', query: { id: '7' } },
  ],
  [
    { jumpType: 1, spuId: '', jumpTarget: '8' },
    { path: '/pages/product/detail', query: { id: '8' } },
  ],
  [{ jumpType: 5, jumpTarget: '/pages/market/index?a=1' }, { path: '/pages/market/index?a=1' }],
  [{ jumpType: 5, jumpTarget: '//pages/market/index' }, undefined],
  [{ jumpType: 5, jumpTarget: 'https://www.sandbox.test/' }, undefined],
  [{ jumpType: 4, jumpTarget: 'https://www.sandbox.test/' }, undefined],
])('a banner with %j leads to %j', (banner, page) => {
  expect(resolveBannerJump(readBanner(banner))).toEqual(page)
})

it('asks once for a slot in several places, and anew for the next load', async () => {
  const [one, other] = [useAdSlotBanner('a'), useAdSlotBanner('a')]
  // Both calls start before an answer has arrived, and one request serves them. The later
  // `initialize` sends nothing because `one` is already initialized, whereas `refresh` loads
  // regardless and brings the count to 2.
  await Promise.all([one.initialize(), other.initialize()])
  await one.initialize()
  expect(asked).toBe(1)
  await one.refresh()
  expect(asked).toBe(2)
})

it('leaves out pictures that fail, until the next refresh, and all of them after a failed load', async () => {
  // The banner with the empty image must be left out. `displayForm` 2 matters here: with 1, only
  // the first picture would be shown.
  const banners = ['a.png', '', 'b.png'].map((bannerImage, i) => ({ id: `${i}`, bannerImage, displayForm: 2 }))
  answer = () => ({ code: '0', data: [null, ...banners] })
  const slot = useAdSlotBanner('b')
  await slot.initialize()
  const shown = () => slot.pictures.value.map(({ banner }) => banner.bannerImage)
  expect(shown()).toEqual(['a.png', 'b.png'])
  slot.dropPicture(slot.pictures.value[0]?.key ?? '')
  expect(shown()).toEqual(['b.png'])
  await slot.refresh()
  expect(shown()).toEqual(['a.png', 'b.png'])
  // The failed load does not reject `refresh`, since `load` catches the error and empties the
  // banners.
  answer = () => ({ code: '500' })
  await slot.refresh()
  expect(shown()).toEqual([])
})
