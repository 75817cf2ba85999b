/*
 * Plays whole starts of the app against the launch gate. startApp loads fresh modules, puts in a
 * fake host and opens the home page, whose show event begins the splash. A test sets what the
 * server and the splash file answer before it starts the app, then moves fake time on and reads
 * the gate's state and the pages gone to. Storage outlives the starts within one test, which the
 * frequency rules need, and is cleared before the next test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { memoryStorage } from '@/host/testing'

const DAY = 86_400_000
const CART = '/pages/cart/index'

/**
 * Only the two entries with an imageUrl become pictures, so the tests count on two of them at 3
 * seconds each. The first leads to product 5, the second nowhere.
 */
const splash = {
  id: '7',
  position: 1,
  frequency: 1,
  autoplaySeconds: 3,
  showSkip: 1,
  images: [
    { imageUrl: 'a.png', jumpType: 1, jumpTarget: '5' },
    { imageUrl: null },
    null,
    { imageUrl: 'b.png', jumpType: 0 },
  ],
}

/**
 * What the request for the splash file gives; a promise that never settles plays a file that does
 * not come.
 */
let file: Promise<unknown>
// The mock is hoisted above the imports, but reads the variable only when fetchSplash is called,
// so a test can still replace the promise before it starts the app.
vi.mock('./splashFile', () => ({ fetchSplash: () => file }))

/** Outlives the runs of the app. */
const phone = memoryStorage()
/**
 * The data of the server's answer; null means that there is no splash.
 */
let placed: object | null
let asked: number
let went: string[]
let touch: () => void

/** A new run of the app: nothing in memory, the home page in sight. */
async function startApp({ answerAfter = 0 } = {}) {
  // This drops module state such as launchSplashCompleted. The imports below must come after it
  // and be dynamic, since a static one would keep the instance of the run before.
  vi.resetModules()
  const { inPage, replaceHost } = await import('@/host/testing')
  const { onPageShow } = await import('@/host/pages')
  const go = async ({ url }: { url: string }) => {
    went.push(url)
    return { opened: true }
  }
  replaceHost({
    storage: phone,
    log: { log: () => {} },
    screen: {
      onNextTouch(fn) {
        touch = fn
        return () => {}
      },
    },
    network: { networkType: async () => ({ networkType: 'wifi' }) },
    pages: {
      pages: () => [{ route: 'pages/home/index', fullPath: 'pages/home/index', query: {}, title: '' }],
      push: go,
      replace: go,
    },
    http: {
      async request() {
        asked++
        await new Promise((resolve) => setTimeout(resolve, answerAfter))
        return { statusCode: 200, data: { code: '0', data: placed }, header: {} }
      },
    },
  })
  const { useAppLaunchGate } = await import('./useAppLaunchGate')
  const openHome = () => {
    let isVisible = true
    const home = inPage(() => {
      const gate = useAppLaunchGate({ isPageVisible: () => isVisible, onRelease: () => {} })
      onPageShow(() => void gate.initializeAppLaunchSplash())
      return gate
    })
    // cover() only changes what the gate hears when it asks whether the page is visible; no hide
    // event is sent.
    return { ...home.result, close: home.close, cover: () => (isVisible = false) }
  }
  const home = openHome()
  // Lets the timers due now and the promises behind them run, so an answer without delay has been
  // dealt with when startApp returns.
  await vi.advanceTimersByTimeAsync(0)
  return { home, openHome }
}
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms)

beforeEach(() => {
  vi.spyOn(console, 'warn').mockImplementation(() => {}) // the phone's plugins know their modules from the run before
  // Noon leaves half a day before the date changes, so the short waits stay within one day, while
  // DAY reaches the next.
  vi.useFakeTimers({ now: new Date(2027, 0, 5, 12) })
  phone.content.clear()
  // The last tab has to differ from the home page, or a finished launch would lead nowhere and the
  // tests could not see it.
  phone.setItem('last_tab_bar_path', CART)
  phone.setItem('token', 'mine')
  phone.setItem('user_info', { userId: '7' })
  placed = splash
  file = Promise.resolve({})
  went = []
  asked = 0
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

test('without a splash the app returns to the tab used last, or serves the home page when that does not come', async () => {
  placed = null
  const { home } = await startApp()
  expect([went, home.isReleased.value]).toEqual([[CART], false])
  // The switch to the cart was asked for, but this page is still there; after the gate's limit of
  // 3000 ms it is released to serve instead.
  await pass(3000)
  expect(home.isReleased.value).toBe(true)
})

test('a splash that is answered late leads nobody away from the page they opened meanwhile', async () => {
  // Both answers find the page covered: null completes the launch without leading away, and a
  // splash is finished without being shown.
  for (const answer of [null, splash]) {
    placed = answer
    const { home } = await startApp({ answerAfter: 500 })
    home.cover()
    await pass(500)
    expect([went, home.isReleased.value, home.isGateShown.value]).toEqual([[], true, false])
  }
})

test('a splash whose file does not come covers nothing, and the app goes on without it', async () => {
  file = new Promise(() => {})
  const { home } = await startApp()
  expect([home.isGateShown.value, went]).toEqual([false, []])
  await pass(3000)
  expect([home.isGateShown.value, went]).toEqual([false, [CART]])
})

test('whoever touches the page before the splash comes has begun: nothing covers it, and no tab takes them away', async () => {
  const { home } = await startApp({ answerAfter: 500 })
  touch()
  expect(home.isReleased.value).toBe(true)
  await pass(500)
  expect([went, home.isGateShown.value, home.launchSplash.isVisible.value]).toEqual([[], false, false])
})

test('the splash waits until nothing lies over the page', async () => {
  phone.content.clear()
  const { home } = await startApp({ answerAfter: 500 })
  const { coverScreen, takeScreenTurn } = await import('@/host/screen')
  const uncover = coverScreen()
  await pass(500)
  expect(home.launchSplash.isVisible.value).toBe(false)
  uncover()
  await pass(0)
  expect(home.launchSplash.isVisible.value).toBe(true)
  const next = vi.fn()
  // The splash holds the screen's turn while it is visible, so this promise may resolve only after
  // the skip.
  void takeScreenTurn().then(next)
  await pass(0)
  expect(next).not.toHaveBeenCalled()
  home.launchSplash.skip()
  await pass(0)
  expect(next).toHaveBeenCalled()
})

test('the splash shows each picture for its time, then the app goes on; later home pages open at once', async () => {
  const { home, openHome } = await startApp({ answerAfter: 100 })
  const { launchSplash: ad } = home
  ad.pause() // a look at something else before there is a picture holds none up
  await pass(100)
  expect([home.isGateShown.value, ad.displayImages.value.length]).toEqual([true, 2])
  ad.handleImageLoad(0)
  await pass(1000)
  // Two pictures of 3 seconds make 6, and one second has passed since the first was loaded.
  expect(ad.totalRemainingSeconds.value).toBe(5)
  ad.pause() // the buyer looks at something else
  await pass(9000)
  ad.resume()
  // The first picture had 2 seconds left when it was paused, and the 9 seconds of the pause do not
  // count; 3 more bring the second.
  await pass(3000)
  expect(ad.currentIndex.value).toBe(1)
  ad.handleImageLoad(1)
  await pass(3000)
  expect([home.isGateShown.value, went]).toEqual([false, [CART]])

  home.close()
  const next = openHome()
  // The launch of this run is over, so the second home page is released at once, with no new
  // request and no second way to the cart.
  expect([next.isReleased.value, asked, went]).toEqual([true, 1, [CART]])
})

test('a tapped picture leads to its target and not to the last tab', async () => {
  const { home } = await startApp()
  const [picture] = home.launchSplash.displayImages.value
  if (picture) home.handleLaunchImageClick(picture)
  await pass(0)
  expect([went, home.isReleased.value]).toEqual([['/pages/product/detail?id=5'], true])
})

test('pictures that do not come are skipped, and a splash that nobody saw may come again', async () => {
  placed = { ...splash, frequency: 3 }
  const { home } = await startApp()
  // The first picture reports neither load nor error, so its turn ends by time alone; the second
  // ends by its error below.
  await pass(3000)
  expect(home.launchSplash.currentIndex.value).toBe(1)
  home.launchSplash.handleImageError(1)
  await pass(0)
  expect(home.isGateShown.value).toBe(false)
  // Frequency 3 means once, so a splash counted as seen would stay away here.
  expect((await startApp()).home.isGateShown.value).toBe(true)
})

test.each([
  ['at every start', 1, [true, true]],
  ['once a day', 2, [false, true]],
  ['once', 3, [false, false]],
])('a splash that comes %s', async (_, frequency, [sameDay, nextDay]) => {
  placed = { ...splash, frequency }
  const { home } = await startApp()
  // A loaded picture makes the splash count as seen, which the next starts go by.
  home.launchSplash.handleImageLoad(0)
  expect((await startApp()).home.isGateShown.value).toBe(sameDay)
  await pass(DAY)
  expect((await startApp()).home.isGateShown.value).toBe(nextDay)
})

// Fractions are rounded, 7 is cut to the upper limit of 5, and what is no number falls back to 3.
test.each([
  [1.9, 2],
  [7, 5],
  ['abc', 3],
])('%s seconds for a picture count as %i', async (autoplaySeconds, seconds) => {
  placed = { ...splash, autoplaySeconds: autoplaySeconds as number }
  expect((await startApp()).home.launchSplash.remainingSeconds.value).toBe(seconds)
})
