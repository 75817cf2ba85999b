/*
 * Mounts a small app with two pages in a real browser window and checks sizes, measuring and touch
 * input there. The tests share this app and build on each other: the list stays on top until the
 * third one pushes another page over it. `rows` and `card` live outside the components, so that a
 * test can change the list or name a component as the scope of a search.
 */
import { page } from 'vitest/browser'
import { beforeAll, expect, test, vi } from 'vitest'
import { getCurrentInstance, h, ref } from 'vue'
import { nextTurn } from './clock'
import { firstPicture } from './firstPicture'
import { push } from './pages'
import { createHostApp, prepareHost, type RouteRecord } from './start'
import { drawn } from './testing'
import { cssLength, measure, measureAll, systemInfo, touchCount, touchPoint } from './system'
import '@/styles/tokens.css'
import '@/styles/base.css'

const rows = ref(1)
let card: object | undefined

const Card = {
  setup() {
    // The instance can be had only while setup runs, so its proxy is kept for later.
    card = getCurrentInstance()?.proxy ?? undefined
    return () => h('section', h('p', { class: 'row', id: 'in-card', style: { height: '30px' } }))
  },
}
/**
 * Rows are 20 high, so row-2 reaches from 40 to 60. The footer lies outside Card.
 */
const List = () => [
  Array.from({ length: rows.value }, (_, i) => h('p', { class: 'row', id: `row-${i}`, style: { height: '20px' } })),
  h('footer', { style: { height: '7px' } }),
  h(Card),
]
const route = (path: string, view: object): RouteRecord => ({ path, title: '', component: async () => view })

beforeAll(async () => {
  await page.viewport(900, 812)
  await prepareHost({ mapPicker: { amapScriptUrl: '', placeSearchUrl: '', reverseGeocodeUrl: '' }, osName: 'ios' })
  const root = document.body.appendChild(document.createElement('div'))
  const config = { name: '', description: '', entryPage: 'list', background: '' }
  const timeouts = { request: 0, socket: 0, upload: 0, download: 0 }
  const routes = [route('list', List), route('other', () => h('i', { class: 'other' }))]
  createHostApp({ render: () => null }, { routes, config: { ...config, timeouts } }).mount(root)
  // The page's component comes from a promise, so mount returns before any row is there.
  await vi.waitUntil(() => document.querySelector('.row'))
})

test('a wide window has the frame of a phone, with a status bar that the styles know', () => {
  expect(systemInfo()).toMatchObject({ osName: 'ios', windowWidth: 430, windowHeight: 812, statusBarHeight: 20 })
  expect(systemInfo().safeArea).toEqual({ top: 20, right: 430, bottom: 812, left: 0 })
  // A height lets the engine resolve the variable to px.
  const bar = document.body.appendChild(document.createElement('div'))
  bar.style.height = 'var(--safe-top)'
  expect(bar.clientHeight).toBe(20)
  bar.remove()
  // 750 stands for the full width of 430, so 75 gives 43; percentages stay as they are.
  expect([cssLength(750), cssLength('calc(100% - 75rpx)'), cssLength('50%')]).toEqual([
    '430px',
    'calc(100% - 43px)',
    '50%',
  ])
})

test('what is worked out from the width follows the window', async () => {
  const { frame, remove } = drawn(() => h('i', { style: { display: 'block', width: cssLength(375) } }))
  // 375 is half the width: 360 gives 180, while 900 is held at 430 and gives 215. Ending on 900
  // restores the window that the next test counts on.
  for (const [window, width] of [
    [360, 180],
    [900, 215],
  ] as const) {
    await page.viewport(window, 812)
    await expect.poll(() => frame.querySelector('i')?.clientWidth).toBe(width)
  }
  remove()
})

test('elements are measured in the frame, after the pending render, the scope before the page', async () => {
  // Vue only queues this render; the three rows and the one in Card make 4 once it is done.
  rows.value = 3
  expect(await measureAll('.row')).toHaveLength(4)
  expect(await measure('#row-2')).toMatchObject({ id: 'row-2', left: 0, top: 40, width: 430, bottom: 60 })
  // row-0 comes first in the page, yet the row within the scope wins. The footer isn't in Card and
  // is found in the page instead.
  expect(await measure('.row', card)).toMatchObject({ id: 'in-card', height: 30 })
  expect(await measure('footer', card)).toMatchObject({ height: 7 })
  expect(await measure('.missing', card)).toBeUndefined()

  await push({ url: '/other', duration: 0 })
  // Rows of the page below no longer count, even for a scope that lies in it.
  expect(await measure('.row', card)).toBeUndefined()
  expect(await measureAll('.row')).toEqual([])
})

test('a mouse press arrives as a touch, at its place in the frame', async () => {
  await firstPicture()
  await import('./mouseTouch') // comes after the first page
  await new Promise<void>(nextTurn)
  const heard: unknown[] = []
  const hear = (event: Event) => heard.push([event.type, touchPoint(event), touchCount(event)])
  for (const type of ['touchstart', 'touchmove', 'touchend']) document.body.addEventListener(type, hear)
  // clientX counts from the window's edge, the expected points from the body's.
  const left = document.body.getBoundingClientRect().left
  const point = (type: string, x: number, pointerType = 'mouse') =>
    document.body.dispatchEvent(
      new PointerEvent(type, { pointerType, bubbles: true, clientX: left + x, clientY: 50, button: 0 }),
    )
  // Presses again until one is heard; those before it leave nothing in `heard`.
  await vi.waitFor(() => {
    point('pointerdown', 10)
    expect(heard).toHaveLength(1) // who listens comes after the first page
  })
  point('pointermove', 30)
  point('pointerup', 30)
  // A move after the release and a press by a real touch must add nothing to the three events.
  point('pointermove', 5)
  point('pointerdown', 10, 'touch')
  expect(heard).toEqual([
    ['touchstart', { x: 10, y: 50 }, 1],
    ['touchmove', { x: 30, y: 50 }, 1],
    ['touchend', { x: 30, y: 50 }, 0],
  ])
})
