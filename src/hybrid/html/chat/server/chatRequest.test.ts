/*
 * Runs chatRequest and the adapters behind chatAPI together against a fake page, with httpFetch
 * supplying the answers. Before each case the mock and the told log are cleared and a new page is
 * set up; afterwards the page is restored. Module state inside chatRequest is not reset, which
 * matters for the cases on the end of a login.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { endChat } from '../endChat'
import { answered, fakePage } from '../testing'
import { chatAPI } from './chatAPI'
import { chatRequest, onLoginEnd } from './chatRequest'

const httpFetch = vi.fn()
/**
 * Records in order what the page posts to its host, and 'back' for each navigation back.
 */
const told: unknown[] = []
let page: ReturnType<typeof fakePage>
beforeEach(() => {
  httpFetch.mockReset()
  told.length = 0
  page = fakePage({
    httpFetch,
    // Has no HttpRequest, so chatRequest takes its httpFetch route.
    bridge: () => ({
      navigateTo() {},
      navigateBack: () => void told.push('back'),
      postMessage: ({ data }) => void told.push(data),
    }),
  })
})
afterEach(() => {
  page.restore()
  // Keeps the fake clock of the timeout case from reaching later cases.
  vi.useRealTimers()
})

it('carries ids of any length, both ways', async () => {
  // The id is 2^53 + 1, which a JavaScript number cannot hold, so it must be read as text; 1.5
  // stays a number.
  httpFetch.mockResolvedValue(answered('{"code":200,"data":{"id":9007199254740993,"price":1.5}}'))
  expect(await chatRequest('/apis/a')).toEqual({ id: '9007199254740993', price: 1.5 })
  const messageTime = new Date('2026-01-31T16:30:05Z')
  await chatAPI.markConversationRead('7', { messageId: '9007199254740993', messageSequence: '12', messageTime })
  // The sequence '0' is left out of the body, and the time goes with it.
  await chatAPI.markConversationRead('7', { messageId: '8', messageSequence: '0', messageTime })
  expect(httpFetch.mock.calls.map(([url, { body }]) => [new URL(url).pathname, body])).toEqual([
    ['/apis/a', undefined],
    [
      '/apis/im/buyer/chat/conversations/7/read',
      '{"messageId":9007199254740993,"messageSequence":12,"messageTime":"2026-02-01 00:30:05"}',
    ],
    ['/apis/im/buyer/chat/conversations/7/read', '{"messageId":8}'],
  ])
})

it.each([
  ['also when calls learn it before the page stands', false],
  ['however many learn it later', true],
])('ends the chat once when the login has ended, %s', async (_, isThere) => {
  // The listener stays registered in the module from one case to the next. The row with false must
  // therefore run first, or its calls would find a listener already there.
  if (isThere) onLoginEnd(endChat)
  httpFetch.mockResolvedValue(answered('<html>', 401))
  // Both start before either is awaited, so both pass the session check and both get a 401.
  const calls = [chatRequest('a'), chatRequest('b')]
  for (const call of calls) await expect(call).rejects.toMatchObject({ message: '登录已失效', status: 401 })
  if (!isThere) onLoginEnd(endChat)
  // Fails on the ended session before any request, so the count of fetches stays at 2.
  await expect(chatRequest('c')).rejects.toThrow('聊天会话已失效')
  expect([told, httpFetch.mock.calls.length]).toEqual([[{ type: 'auth-expired' }, 'back'], 2])
})

it.each([
  ['{"code":500,"msg":"失败","logId":"x"}', 200, '失败'],
  ['', 502, '请求失败(502)'],
  ['Bad gateway', 502, '请求失败(502)'],
])('fails with the words of the server: %s %s', async (text, status, message) => {
  httpFetch.mockResolvedValue(answered(text, status))
  await expect(chatRequest('a')).rejects.toMatchObject({ message, status })
})

it('gives up a call that hangs', async () => {
  vi.useFakeTimers()
  httpFetch.mockReturnValue(new Promise(() => {}))
  // The expectation is attached before the clock moves, so the rejection has a handler when it
  // comes.
  const call = expect(chatRequest('a')).rejects.toThrow('本地客服网络请求超时')
  await vi.advanceTimersByTimeAsync(20_000)
  await call
})

it.each([
  [{ conversationType: undefined }, '会话类型 无效'],
  [{ conversationType: 3 }, '会话类型不受支持'],
  [{ peerPelkoUserId: '' }, '会话目标缺失'],
  [{ lastMessageTime: '昨天' }, '时间 无效'],
  [{ unreadCount: 2.5 }, '未读数 无效'],
])('takes no conversation that lacks what it is addressed by: %j', async (fields, reason) => {
  const record = { id: '1', conversationType: 4, transportType: 1, peerPelkoUserId: '2', unreadCount: -5 }
  httpFetch.mockResolvedValue(answered(JSON.stringify({ data: record })))
  // The unchanged record passes first, so each failure below is due to the replaced field alone.
  // It also shows -5 unread read as 0.
  expect(await chatAPI.getConversationDetail('1')).toMatchObject({ title: '平台客服', unreadCount: 0 })
  httpFetch.mockResolvedValue(answered(JSON.stringify({ data: { ...record, ...fields } })))
  await expect(chatAPI.getConversationDetail('1')).rejects.toThrow(reason)
})

it('leaves out the empty rows of a list, and refuses one that lacks its id', async () => {
  const row = {
    id: 9007199254740,
    conversationType: 4,
    transportType: 1,
    peerPelkoUserId: 2,
    title: null,
    avatar: null,
  }
  // Each entry holds the call, the row sent and the fields expected back.
  const lists = [
    [() => chatAPI.getConversationPage(), row, { id: '9007199254740', title: '', avatarUrl: '' }],
    [() => chatAPI.getCardOrders(1), { id: 7, spuName: null }, { subOrderId: '7', spuName: '' }],
    [() => chatAPI.getCardAftersales(1), { id: 7, status: 1, items: [null] }, { aftersaleId: '7', spuName: '' }],
  ] as const
  for (const [load, sent, read] of lists) {
    // The null beside the row must vanish without an error.
    httpFetch.mockResolvedValue(answered(JSON.stringify({ data: { list: [null, sent] } })))
    expect((await load()).list).toEqual([expect.objectContaining(read)])
    httpFetch.mockResolvedValue(answered(JSON.stringify({ data: { list: [{ ...sent, id: null }] } })))
    await expect(load()).rejects.toThrow(' ID 无效')
  }
})
