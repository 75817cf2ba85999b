import { afterEach, beforeEach, expect, it, vi } from 'vitest'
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
beforeEach(() => {
  vi.useFakeTimers({ now: 2_000_000 })
  platform = new Platform()
  page = fakePage({ httpFetch: platform.httpFetch, on: () => () => {}, setDocumentTitle() {} })
  store = createChatStore(new PelkoManager((onLost) => new Line(platform, onLost)))
})
afterEach(() => {
  store.dispose()
  page.restore()
  vi.useRealTimers()
})

it('sends by "重试" what the shown failure speaks of, and nothing that failed before', async () => {
  await store.initialize({ scene: 'merchant-support', clientPlatform: '2', shopId: '31' })
  const scope = effectScope()
  const view = scope.run(() => useChatView('1', () => {}))
  if (!view) throw new Error('no view')
  const say = async (text: string) => {
    platform.loses = 'message'
    view.text.value = text
    view.sendText()
    await vi.advanceTimersByTimeAsync(20_000)
  }
  await vi.advanceTimersByTimeAsync(0)
  await say('在吗')
  await say('今天能到吗')
  expect(store.state.error).toBe('发送失败')
  view.tryAgain()
  await vi.advanceTimersByTimeAsync(1000)
  const states = store.activeMessages.value.map(({ text, sendState }) => `${text} ${sendState}`)
  expect([store.state.error, states]).toEqual(['', ['在吗 failed', '今天能到吗 sent']])
  scope.stop()
})
