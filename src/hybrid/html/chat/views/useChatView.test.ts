import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { effectScope } from 'vue'
import { PelkoManager } from '../gateway/PelkoManager'
import { createChatStore, type ChatStore } from '../store/chatStore'
import { Line, Platform } from '../store/testing'
import { fakePage } from '../testing'
import { useChatView } from './useChatView'

let store: ChatStore
vi.mock('../store/chatStore', async (original) => ({
  ...(await original<typeof import('../store/chatStore')>()),
  useChatStore: () => store,
}))

let platform: Platform
let page: ReturnType<typeof fakePage>
let alerts: string[]
/** the messages that were brought into sight */
let broughtUp: string[]
beforeEach(() => {
  vi.useFakeTimers({ now: 2_000_000 })
  platform = new Platform()
  ;[alerts, broughtUp] = [[], []]
  const showAlert = (text: string) => void alerts.push(text)
  page = fakePage({ httpFetch: platform.httpFetch, on: () => () => {}, setDocumentTitle() {}, showAlert })
  store = createChatStore(new PelkoManager((onLost) => new Line(platform, onLost)))
})
afterEach(() => {
  store.dispose()
  page.restore()
  vi.useRealTimers()
})

async function openView(spuId?: string) {
  await store.initialize({ scene: 'merchant-support', clientPlatform: '2', shopId: '31', spuId })
  const scope = effectScope()
  onTestFinished(() => scope.stop())
  const list = { scrollToBottom() {}, scrollToMessage: (id: string) => void broughtUp.push(id) }
  const view = scope.run(() => useChatView('1', list))
  if (!view) throw new Error('no view')
  await vi.advanceTimersByTimeAsync(0)
  return { ...view, leave: () => scope.stop() }
}

it('sends by "重试" what the shown failure speaks of, and nothing that failed before', async () => {
  const view = await openView()
  const say = async (text: string) => {
    platform.loses = 'message'
    view.text.value = text
    view.sendText()
    await vi.advanceTimersByTimeAsync(20_000)
  }
  await say('在吗')
  await say('今天能到吗')
  expect(store.state.error).toBe('发送失败')
  expect(broughtUp).toEqual(store.activeMessages.value.map(({ clientMessageId }) => clientMessageId))
  view.tryAgain()
  await vi.advanceTimersByTimeAsync(1000)
  const states = store.activeMessages.value.map(({ text, sendState }) => `${text} ${sendState}`)
  expect([store.state.error, states]).toEqual(['', ['在吗 failed', '今天能到吗 sent']])

  platform.isDown = true
  platform.cut()
  const [first] = store.activeMessages.value
  if (first) view.sendAgain(first)
  await vi.advanceTimersByTimeAsync(20_000)
  expect([store.failures.has('send'), broughtUp.at(-1)]).toEqual([true, first?.clientMessageId]) // it stays in sight

  await say('还在吗')
  platform.isDown = false
  platform.loses = ''
  await store.recover()
  expect(store.state.error).toBe('发送失败')
  view.tryAgain()
  await vi.advanceTimersByTimeAsync(1000)
  expect([store.state.error, store.activeMessages.value.at(-1)?.sendState]).toEqual(['', 'sent'])
})

it('tells of what fails after the buyer has left the conversation', async () => {
  const view = await openView()
  platform.loses = 'message'
  view.text.value = '要10袋'
  view.sendText()
  view.leave()
  await vi.advanceTimersByTimeAsync(20_000)
  expect(alerts).toEqual(['店1：消息发送失败'])
})

it.each(['is found to have arrived', 'is sent again'])('offers no card any more that failed and %s', async (end) => {
  const ids = { id: '7', supplierId: '8', shopId: '31' }
  platform.productCard = { ...ids, messageType: 4, version: 1, status: 4, minPrice: 1, preview: '面粉' }
  const view = await openView('7')
  const isLate = end !== 'is sent again'
  platform.loses = isLate ? 'answer' : 'message'
  void view.sendCard('product')
  await vi.advanceTimersByTimeAsync(0)
  platform.isDown = isLate
  if (isLate) platform.cut()
  await vi.advanceTimersByTimeAsync(20_000)
  expect([view.isCardShown('product'), store.activeMessages.value[0]?.sendState]).toEqual([true, 'failed'])
  platform.isDown = false
  if (isLate) void store.recover()
  else view.tryAgain()
  await vi.advanceTimersByTimeAsync(1000)
  expect([view.isCardShown('product'), platform.messages.length]).toEqual([false, 1])
})
