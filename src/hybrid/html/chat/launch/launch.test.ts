/*
 * Runs the launch of the chat page and its calls into the app against a fake page. Each test hands
 * in an address and then reads what was recorded: addresses replaced, insets set, pages opened.
 * The tab's storage outlives a single call within a test, so the order of launches matters where a
 * reload is played.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { replaceHost } from '@/host/testing'
import { fakePage } from '../testing'
import { openHostMedia, openHostOrder } from './hostBridge'
import { bootstrapChatSession } from './launch'

let page: ReturnType<typeof fakePage>
let addresses: string[]
const opened: string[] = []
const insets: unknown[] = []
beforeEach(() => {
  addresses = []
  // Emptied in place, since both are constants that the stubs below push into.
  opened.length = insets.length = 0
  vi.stubGlobal('document', {
    documentElement: { style: { setProperty: (_: string, value: string) => insets.push(value) } },
  })
  page = fakePage({
    replaceAddress: (address) => void addresses.push(address),
    bridge: () => ({ navigateTo: ({ url }) => void opened.push(url), navigateBack() {}, postMessage() {} }),
  })
})
afterEach(() => {
  page.restore()
  vi.unstubAllGlobals()
})

const at = (search: string, hash = '') => ({ path: '/chat', query: new URLSearchParams(search), hash })
const shop = 'scene=merchant-support&clientPlatform=2&shopId=%20123%20&spuId=x&subOrderId=7'

it('takes the login from behind "#" or from the query, and neither stays in the address', () => {
  const context = { scene: 'merchant-support', clientPlatform: '2', shopId: '123', subOrderId: '7' }
  expect(bootstrapChatSession(at('', `#token=%20a.b%20&${shop}&safeAreaTop=47`))).toEqual({ token: 'a.b', context })
  expect(bootstrapChatSession(at(`token=a.b&${shop}`, '#part'))).toEqual({ token: 'a.b', context })
  // The first login came behind "#", so that whole part goes and only the inset is kept; the
  // second came in the query, so "#part" stays.
  expect(addresses).toEqual(['/chat?safeAreaTop=47', '/chat#part'])
  expect(bootstrapChatSession(at('safeAreaTop=47'))).toEqual({ token: 'a.b', context })
  // One from the first launch and one from the restore; the launch between them named no inset.
  expect(insets).toEqual(['47px', '47px'])
  page.kept.clear()
  expect(() => bootstrapChatSession(at(''))).toThrow('聊天会话已失效')
})

it('takes nobody by the hand who comes by a link', () => {
  const undo = replaceHost({ kit: { isInApp: () => false } })
  // The empty hash fails with the same text, not with the one for a lost session: the app is asked
  // for before the tab is read.
  for (const hash of [`#token=a.b&${shop}`, '']) expect(() => bootstrapChatSession(at('', hash))).toThrow('不合法')
  undo()
})

it('keeps the inset of the system where the app names none', () => {
  // Empty text, -1 and 250 set nothing; 47.6 lies within 0 to 200 and is rounded to 48.
  for (const top of ['', '&safeAreaTop=', '&safeAreaTop=-1', '&safeAreaTop=250', '&safeAreaTop=47.6']) {
    bootstrapChatSession(at(`token=a.b&${shop}${top}`))
  }
  expect(insets).toEqual(['48px'])
})

// The token is looked at before the scene, so the first row reports the login although its scene
// is wrong too.
it.each([
  ['scene=nowhere', '登录凭证缺失'],
  ['token=a&scene=nowhere&clientPlatform=2', '入口参数不合法'],
  ['token=a&scene=platform-support&clientPlatform=16', '入口参数不合法'],
  ['token=a&scene=merchant-support&clientPlatform=2&shopId=012', '店铺参数缺失'],
  ['token=a&scene=recruit-direct&clientPlatform=2&shopId=12', '沟通对象参数缺失'],
])('refuses %s: %s', (query, reason) => {
  expect(() => bootstrapChatSession(at(query))).toThrow(reason)
})

it('opens pages of the app, and only for what they can show', async () => {
  const order = { orderId: '8', subOrderId: '9' }
  expect(await openHostOrder({ ...order, fulfillStatus: 9 }, '2')).toBe(true)
  // Status 10 lies past the table's end: the page still opens, but orderStatus is left out of its
  // address.
  expect(await openHostOrder({ ...order, fulfillStatus: 10 }, '2')).toBe(true)
  expect(await openHostOrder({ ...order, subOrderId: '0' }, '2')).toBe(false)
  expect(await openHostOrder(order, '16')).toBe(false)
  // Only the first two may pass: "%20" is a whole escape, while "%.j" is none, "%0a" is a control
  // character and 1025 exceeds the limit of 1024.
  for (const key of [
    'chat/1/a.jpg',
    'a%20b.jpg',
    'a//b',
    'a/../b',
    '/a',
    '100%.jpg',
    'a%0a',
    'a b',
    'a'.repeat(1025),
  ]) {
    await openHostMedia('image', key, '2')
  }
  for (const url of ['https://a.test/1?b', 'https://me@a.test/', 'https://a.test/#b', 'http://a.test/']) {
    await openHostMedia('video', url, '2', 'https')
  }
  const media = (kind: string, type: string, source: string) =>
    `/pages/media/preview?kind=${kind}&sourceType=${type}&source=${encodeURIComponent(source)}`
  expect(opened).toEqual([
    '/pages/order/detail?orderId=8&subOrderId=9&orderStatus=CLOSED',
    '/pages/order/detail?orderId=8&subOrderId=9',
    media('image', 'oss', 'chat/1/a.jpg'),
    media('image', 'oss', 'a%20b.jpg'),
    media('video', 'https', 'https://a.test/1?b'),
  ])
})
