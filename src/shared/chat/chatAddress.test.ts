/*
 * Checks that chat addresses come out in one fixed form and that only such addresses are accepted
 * back. The builder tests set down the form and the refusals; the resolver test then varies one
 * good address piece by piece. Every test runs with a log that prints nothing, and the replaced
 * host is undone after each.
 */
import { afterEach, beforeEach, expect, it } from 'vitest'
import { replaceHost } from '@/host/testing'
import {
  appendSafeAreaTop,
  buildEmbeddedChatUrl,
  buildRemoteChatUrl,
  normalizeChatOrigin,
  resolveChatWebViewUrl,
} from './chatAddress'

let undo = () => {}
beforeEach(() => {
  undo = replaceHost({ log: { log: () => {} } })
})
afterEach(() => undo())

const page = '/hybrid/html/chat/index.html'
const login = 'token=a.b&clientPlatform=2'

it('asks for the chat in a fixed form, without ids that are none', () => {
  const context = {
    scene: 'merchant-support',
    shopId: ' 12 ',
    spuId: 'x',
    subOrderId: '7',
    aftersaleId: '012',
  } as const
  // The ids go through normalizeChatId: " 12 " is trimmed to 12, while "x" and "012" fail its
  // pattern and are left out. Only shopId is required here, so the dropped ones raise no error.
  expect(buildEmbeddedChatUrl(context, 'a.b', '2')).toBe(
    `${page}?${login}&scene=merchant-support&shopId=12&subOrderId=7`,
  )
})

it.each([
  [{ scene: 'platform-support' }, ' ', '2', '登录凭证缺失'],
  [{ scene: 'platform-support' }, 'a.b', '16', '当前平台不支持内嵌客服'],
  [{ scene: 'merchant-support', shopId: '-3' }, 'a.b', '2', '店铺信息缺失'],
  [{ scene: 'recruit-direct', peerBuyerId: '' }, 'a.b', '2', '沟通对象信息缺失'],
] as const)('refuses %j with "%s" on platform %s: %s', (context, token, platform, reason) => {
  expect(() => buildEmbeddedChatUrl(context, token, platform)).toThrow(reason)
})

it('shows an address only when it could have built it itself', () => {
  const resolve = (src: string) => resolveChatWebViewUrl(src, 'a.b', '2')?.url
  const good = `${page}?${login}&scene=merchant-support&shopId=12`
  expect(resolve(good)).toBe(good)
  // Encoded as a whole, the text has no "?" and yields no query, so the second, decoded candidate
  // is the one that matches.
  expect(resolve(encodeURIComponent(good))).toBe(good)
  // Order and the useless spuId do not matter, because the result is rebuilt from the parsed
  // values and not passed through.
  expect(resolve(`${page}?shopId=12&spuId=x&scene=merchant-support&${login}`)).toBe(good)
  for (const bad of [
    `${good}#x`,
    `${good}&scene=merchant-support`,
    `${good}&next=1`,
    good.replace('a.b', 'c.d'),
    good.replace('Platform=2', 'Platform=4'),
    good.replace('shopId=12', 'shopId=0'),
    good.replace(page, '/hybrid/html/other/index.html'),
    `https://www.sandbox.test${good}`,
    '',
  ]) {
    expect(resolve(bad)).toBeUndefined()
  }
})

it.each([
  ['HTTPS://Chat.Sandbox.test:080/a?b', 'https://chat.sandbox.test:080'],
  ['https://10.0.0.1', 'https://10.0.0.1'],
  ['https://[::1]:443', 'https://[::1]:443'],
  ['https://256.0.0.1', ''],
  ['https://[1::2::3]', ''],
  ['https://a-.test', ''],
  ['https://a.test:65536', ''],
  ['https://a.test:', ''],
  ['https://good.test@bad.test', ''],
  ['https://good.test\\.bad.test', ''],
  ['http://a.test', ''],
])('the login may go to %s: "%s"', (origin, normalized) => {
  expect(normalizeChatOrigin(origin)).toBe(normalized)
  if (!normalized) {
    // The origin is checked before the query is built, so a refused origin fails even with a good
    // token.
    expect(() => buildRemoteChatUrl({ scene: 'platform-support' }, 'a.b', '1', origin)).toThrow('客服地址未正确配置')
  }
})

it('tells the chat how high the status bar is, when the phone says', () => {
  expect(appendSafeAreaTop('/a?b')).toMatch(/^\/a\?b&safeAreaTop=\d+$/)
  const restore = replaceHost({
    system: {
      systemInfo: () => {
        throw new Error('not now')
      },
    },
  })
  // A failing systemInfo costs only the parameter: the address comes back unchanged.
  expect(appendSafeAreaTop('/a?b')).toBe('/a?b')
  restore()
})
