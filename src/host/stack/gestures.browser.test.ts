/*
 * Mounts the app once, plays touches, scrolls and a shrunken viewport to it, and checks what its
 * pages were told and how many stay open. The pages note their callbacks in one shared list, which
 * is emptied whenever it is read. Before each test the app is relaunched on its home page, so
 * pages, rows and notes of the test before don't count.
 */
import { beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { defineComponent, h, ref } from 'vue'
import * as host from '../pages'
import { createHostApp, prepareHost } from '../start'

const events: string[] = []
const seen = () => events.splice(0)
const rows = ref(30)
let takesBack = false

const LongPage = defineComponent(() => {
  host.onPullDown(() => void events.push('refresh'))
  host.onPageEnd(() => void events.push('end'))
  host.onSystemBack(() => {
    events.push('system back')
    return takesBack
  })
  // as pages do that bring a swipe of their own
  const onTouchend = () => void host.back()
  // Only a page with another below it goes back by itself at the end of a touch. The edge swipe
  // has to keep that touchend from it, or one swipe would close two pages.
  return () =>
    h('div', host.pages().length > 1 ? { onTouchend } : {}, [h('div', { style: `height: ${rows.value * 100}px` })])
})

const FormPage = () => h('div', { style: 'padding-top: 700px' }, [h('input', { style: 'height: 40px' })])

const area = () => {
  // A page that is sliding out is still in the document, so it is left out; the last of the others
  // lies on top.
  const found = [...document.querySelectorAll('.host-page:not(.host-page--leaving) > .host-page__area')].pop()
  if (!found) throw new Error('no page')
  return found
}

/** A finger that touches down at the first point and moves over the others. */
function drag(...points: [x: number, y: number][]) {
  const target = area().firstElementChild
  const send = (type: string, [clientX, clientY]: [number, number], count: number) => {
    const touch = { clientX, clientY }
    const event = new Event(type, { bubbles: true, cancelable: true })
    target?.dispatchEvent(Object.assign(event, { touches: Array(count).fill(touch), changedTouches: [touch] }))
  }
  points.forEach((point, index) => send(index === 0 ? 'touchstart' : 'touchmove', point, 1))
  // At the end no finger is left: `touches` is empty and only `changedTouches` holds the last
  // point.
  send('touchend', points[points.length - 1] ?? [0, 0], 0)
}

const scrollTo = async (top: number) => {
  area().scrollTo(0, top)
  // The browser sends the scroll event later, so listening after the call is early enough. A
  // position that changes nothing sends none, and this would wait forever.
  await new Promise((resolve) => area().addEventListener('scroll', resolve, { once: true }))
}

beforeAll(async () => {
  history.replaceState(null, '', '/')
  document.body.innerHTML = '<div id="app" style="height: 100vh"></div>'
  await prepareHost({ osName: 'ios', mapPicker: { amapScriptUrl: '', placeSearchUrl: '', reverseGeocodeUrl: '' } })
  const component = async () => LongPage
  const routes = [
    { path: 'pages/home', title: '', component, pullDown: true },
    { path: 'pages/list', title: '', component },
    { path: 'pages/form', title: '', component: async () => FormPage, keyboardResize: true },
  ]
  const timeouts = { request: 0, socket: 0, upload: 0, download: 0 }
  const config = { name: '', description: '', entryPage: 'pages/home', background: '', timeouts }
  createHostApp({ render: () => null }, { routes, config }).mount('#app')
  await import('./edgeSwipe') // as the app does on iOS
})
beforeEach(async () => {
  await host.relaunch({ url: '/pages/home' })
  await vi.waitFor(() => expect(document.querySelector('.pull-down')).not.toBeNull())
  rows.value = 30
  seen()
})

it('refreshes by a long pull at the top, once until the page ends it', async () => {
  const state = () => document.querySelector<HTMLElement>('.pull-down')?.dataset.state
  drag([100, 100], [100, 150])
  expect([seen(), state()]).toEqual([[], 'resting'])
  drag([100, 100], [100, 200], [100, 300])
  drag([100, 100], [100, 300])
  expect([seen(), state()]).toEqual([['refresh'], 'refreshing'])
  host.stopPullDown()
  expect(state()).toBe('resting')

  await scrollTo(10)
  drag([100, 100], [100, 300])
  expect(seen()).toEqual([])
})

it('tells of its bottom once for each arrival, and again after it has grown', async () => {
  const bottom = () => area().scrollHeight - area().clientHeight
  await scrollTo(bottom() - 60)
  expect(seen()).toEqual([])
  // 60px above the bottom was too early, 40px counts as arrived, and going on to 0px is still the
  // same arrival.
  await scrollTo(bottom() - 40)
  await scrollTo(bottom())
  expect(seen()).toEqual(['end'])
  rows.value += 10
  // The ten new rows add 1000px once they are drawn. Measured before that, the bottom would be
  // where the page already stands.
  await vi.waitFor(() => expect(bottom()).toBeGreaterThan(area().scrollTop))
  await scrollTo(bottom())
  expect(seen()).toEqual(['end'])
})

it('closes one page by a swipe from the edge, unless the page uses the press itself', async () => {
  // Without a slide the lock against double taps opens at once; after one, a second push within
  // 300 ms would fail.
  const open = () => host.push({ url: '/pages/list', duration: 0 })
  await open()
  await open()
  takesBack = true
  drag([5, 300], [60, 300], [300, 300])
  // The page has to be asked before `drag` returns, since its answer changes here.
  takesBack = false
  await open()
  expect([seen(), host.pages().length]).toEqual([['system back'], 4])

  // Four pages become three and the next push makes four again; had the page's own touchend
  // counted too, there would be three.
  drag([5, 300], [60, 300], [300, 300])
  await open() // waits for whatever the swipe has begun
  expect([seen(), host.pages().length]).toEqual([['system back'], 4])
})

it('ends a page above the keyboard and keeps the focused field in sight', async () => {
  const view = window.visualViewport
  if (!view) throw new Error('no visual viewport')
  await host.push({ url: '/pages/form', duration: 0 })
  const field = area().querySelector('input')
  field?.focus()
  // The keyboard is played by a viewport 300px shorter than the window; the mock sends no resize,
  // so that follows by hand.
  const keyboard = vi.spyOn(view, 'height', 'get').mockReturnValue(window.innerHeight - 300)
  view.dispatchEvent(new Event('resize'))
  expect(area().clientHeight).toBe(window.innerHeight - 300)
  expect(field?.getBoundingClientRect().bottom).toBeLessThanOrEqual(window.innerHeight - 300)

  keyboard.mockRestore()
  view.dispatchEvent(new Event('resize'))
  expect(area().clientHeight).toBe(window.innerHeight)
})
