/*
 * Mounts a real `WebFrame` and checks what passes between the embedded page, the frame's owner and
 * the page stack. `open` gathers the owner's events and the stack's calls in one list, so that
 * their order can be compared too. Tests act from inside through `hostBridge` or forge `message`
 * events; what goes through `postMessage` arrives later and has to be waited for. The last test
 * asks `frameAddress` directly.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { defineComponent, h, provide } from 'vue'
import { setHostSettings } from '../settings'
import { readAddress } from '../stack/address'
import { createPage, pageKey, tell } from '../stack/page'
import { drawn, replaceHost } from '../testing'
import { frameAddress, type FrameTrust } from './frameAddress'
import WebFrame from './WebFrame.vue'

const packagePage = '/hybrid/html/map-view/index.html'

const undo: (() => void)[] = []
afterEach(() => {
  // `splice(0)` empties the list as it hands out the steps, so none runs again after a later test.
  undo.splice(0).forEach((step) => step())
  vi.useRealTimers()
})

/** A frame on a page of the app, and what its owner and the page stack hear, in order. */
function open(src: string, trust: FrameTrust) {
  const heard: unknown[] = []
  const page = createPage(
    { path: 'pages/chat', title: '', component: () => Promise.reject() },
    readAddress('pages/chat'),
  )
  page.shown = true
  const owner = defineComponent(() => {
    provide(pageKey, page)
    // An event without a detail is noted as its bare name, one with a detail as a pair: 'load',
    // but ['title', '地图'].
    const hear = (name: string) => (detail?: unknown) => heard.push(detail === undefined ? name : [name, detail])
    return () =>
      h(WebFrame, {
        src,
        trust,
        onLoad: hear('load'),
        onError: hear('error'),
        onMessage: hear('message'),
        onTitle: hear('title'),
      })
  })
  undo.push(
    replaceHost({
      pages: {
        // `heard.push` returns the new length, at least 1, so the answer is always that the page
        // has opened.
        push: async ({ url }) => ({ opened: heard.push(['push', url]) > 0 }),
        back: async (o) => void heard.push(['back', o?.count]),
      },
    }),
  )
  const { frame, remove } = drawn(() => h(owner))
  undo.push(remove)
  const element = frame.querySelector('iframe')
  const inside = element?.contentWindow
  if (!element || !inside) throw new Error('no frame')
  return { heard, page, element, inside }
}

test('messages arrive before the page is popped, and only pages of the app open', async () => {
  const { heard, inside } = open(packagePage, 'package')
  await vi.waitFor(() => expect(heard).toContain('load'))
  expect(heard).toContainEqual(['title', '地图'])
  heard.length = 0

  const bridge = inside.hostBridge
  // This address and the next are no pages of the app and must leave no entry; the three calls
  // after them make up the three entries awaited.
  bridge?.navigateTo({ url: 'https://www.sandbox.test/' })
  bridge?.navigateTo({ url: '/hybrid/html/chat/' })
  bridge?.navigateTo({ url: '/pages/product/detail?id=1' })
  bridge?.postMessage({ data: { type: 'auth-expired' } })
  bridge?.navigateBack({ delta: 1 })
  await vi.waitFor(() => expect(heard).toHaveLength(3))
  expect(heard).toEqual([
    ['push', '/pages/product/detail?id=1'],
    ['message', [{ type: 'auth-expired' }]],
    ['back', 1],
  ])
})

test('a page that has a step of its own gets the system back press', async () => {
  const { heard, page, inside } = open(packagePage, 'package')
  await vi.waitFor(() => expect(heard).toContain('load'))
  const goBack = () => [...page.handlers.systemBack].some((handle) => handle())
  inside.document.addEventListener('hostbridgeback', () => heard.push('own step'))
  expect(goBack()).toBe(false)
  // The wish travels as a message, so the press is repeated until the host knows of it. A listener
  // alone, as above, does not claim the press.
  inside.hostBridge?.keepBack?.(true)
  await vi.waitFor(() => expect(goBack()).toBe(true))
  await vi.waitFor(() => expect(heard).toContain('own step'))

  // The host's 'back' now gets lost and no 'heardBack' returns. Both presses still count as taken,
  // and the page is popped only after a while.
  inside.postMessage = () => {} // it hangs
  expect([goBack(), goBack()]).toEqual([true, true])
  await vi.waitFor(() => expect(heard).toContainEqual(['back', 1]), 3000)
})

test('a covered page learns it, and what it wants closed waits until it is on top again', async () => {
  const { heard, page, inside } = open(packagePage, 'package')
  await vi.waitFor(() => expect(heard).toContain('load'))
  tell(page, 'hide', undefined)
  await vi.waitFor(() => expect(inside.hostBridgeCovered).toBe(true))
  inside.hostBridge?.navigateBack({ delta: 1 })
  inside.hostBridge?.postMessage({ data: 'last' })
  await vi.waitFor(() => expect(heard).toContainEqual(['message', ['last']]))
  // Messages of one window arrive in the order sent. As 'last' was sent after the wish to go back
  // and has been heard, that wish has arrived too and is being held, not merely late.
  expect(heard).not.toContainEqual(['back', 1])
  tell(page, 'show', undefined)
  // No waiting here: `tell` has to release the held step before it returns.
  expect(heard).toContainEqual(['back', 1])
})

test('takes messages only from its own window and the expected origin', async () => {
  const isolated = open(packagePage, 'isolated')
  await vi.waitFor(() => expect(isolated.heard).toContain('load'))
  const external = open('https://www.sandbox.test/', 'external')

  // A constructed event can name any source and origin, and `dispatchEvent` runs the listeners
  // before it returns, so the list can be checked at once.
  const say = (source: Window, origin: string, message: unknown) =>
    window.dispatchEvent(new MessageEvent('message', { source, origin, data: message }))
  const post = { bridge: 'postMessage', data: 1 }
  isolated.heard.length = 0
  say(window, 'null', post)
  say(external.inside, 'null', post)
  // The right window, but a sandboxed page's origin is 'null', not the app's.
  say(isolated.inside, location.origin, post)
  say(external.inside, 'https://www.sandbox.test', post)
  say(isolated.inside, 'null', { bridge: 'navigateTo', url: '/pages/user/index' })
  expect([...isolated.heard, ...external.heard]).toEqual([])
  // The counterpart: the same message with the right window and origin gets through, so the
  // silence above is not that of a deaf frame.
  say(isolated.inside, 'null', post)
  expect(isolated.heard).toEqual([['message', [1]]])
})

test('on a phone a page of the app sends its requests through it', async () => {
  const { heard, inside } = open(packagePage, 'package')
  const requestText = vi.fn()
  undo.push(replaceHost({ phoneText: { requestText } }))
  // The bridge script asks its parent for the platform once, as it runs, and offers `HttpRequest`
  // only on a phone. The frame loads asynchronously, so a spy set right after `open` is in time,
  // and after 'load' it is no longer needed.
  const native = vi.spyOn(window.Capacitor ?? {}, 'isNativePlatform').mockReturnValue(true)
  await vi.waitFor(() => expect(heard).toContain('load'))
  native.mockRestore()

  const answerTo = (url: string) =>
    new Promise((resolve) => {
      const Request = inside.hostBridge?.HttpRequest
      if (!Request) return resolve('no request')
      const request = new Request()
      // The first call settles the promise. An announcement of any state before 4, or ahead of a
      // failure, would therefore show up in the results below.
      request.onreadystatechange = () => resolve([request.readyState, request.status, request.responseText])
      request.onerror = () => resolve('error')
      request.ontimeout = () => resolve('timeout')
      request.timeout = 20_000
      request.open('POST', url)
      request.setRequestHeader('Accept', 'application/json')
      request.send('{}')
    })
  // This id is 2^53 + 1: parsed as a number it would end in 2, so the text must arrive unparsed.
  requestText.mockResolvedValueOnce({ status: 200, text: '{"id":9007199254740993}' })
  expect(await answerTo('https://api.sandbox.test/a')).toEqual([4, 200, '{"id":9007199254740993}'])
  const headers = { Accept: 'application/json' }
  const asked = { method: 'POST', url: 'https://api.sandbox.test/a', headers, body: '{}', timeout: 20_000 }
  expect(requestText).toHaveBeenCalledWith(asked)
  requestText.mockRejectedValueOnce({ code: 'TIMEOUT' }).mockRejectedValueOnce(new Error('offline'))
  expect([await answerTo('https://a/'), await answerTo('https://a/')]).toEqual(['timeout', 'error'])
})

test('a page without a bridge, or one that does not come, is an error', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const slow = open(packagePage, 'package')
  // The fake clock jumps without letting any event of the frame in, so the page has no chance to
  // report itself.
  vi.advanceTimersByTime(15_000)
  expect(slow.heard).toEqual(['error'])

  const mute = open('/hybrid/html/js/host-bridge.js', 'package') // shown as a text, it does not run
  await new Promise((loaded) => mute.element.addEventListener('load', loaded))
  // Once the document has loaded without a sign of a bridge, one second is enough instead of
  // fifteen.
  vi.advanceTimersByTime(1000)
  expect(mute.heard).toEqual(['error'])
})

test('each trust has its own addresses', () => {
  setHostSettings({
    mapPicker: { amapScriptUrl: '', placeSearchUrl: '', reverseGeocodeUrl: '' },
    pageAddresses: { 'https://www.sandbox.test/': 'http://127.0.0.1:4100/www.sandbox.test/' },
  })
  const own = location.origin
  expect(frameAddress('/hybrid/html/chat/?token=1', 'package')).toBe(`${own}/hybrid/html/chat/index.html?token=1`)
  expect(frameAddress('https://www.sandbox.test/a?b=1', 'external')).toBe(
    'http://127.0.0.1:4100/www.sandbox.test/a?b=1',
  )
  expect(frameAddress('https://bakery.example/', 'external')).toBe('https://bakery.example/')
  const refused: [string, FrameTrust][] = [
    ['https://bakery.example/hybrid/html/chat/', 'package'],
    ['/hybrid/html/../../index.html', 'package'],
    ['javascript:alert(1)', 'package'],
    ['data:text/html,1', 'isolated'],
    ['http://bakery.example/', 'external'],
    [`${own}/`, 'external'],
    ['https://', 'external'],
  ]
  expect(refused.filter(([src, trust]) => frameAddress(src, trust) !== undefined)).toEqual([])
})
