import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { inPage, memoryStorage, replaceHost } from '@/host/testing'
import { useUserStore } from '@/shared/account/userStore'
import { buildEmbeddedChatUrl } from '@/shared/chat/chatAddress'
import { useChatWebView } from './useChatWebView'

let texts: string[]
let undo = () => {}
const back = vi.fn()
beforeEach(() => {
  texts = []
  back.mockReset()
  undo = replaceHost({
    storage: memoryStorage({ token: 'a.b', user_info: { userId: '7', userType: 1 } }),
    log: { log: () => {} },
    pages: { back, pages: () => [], setTitle: (title) => void texts.push(title) },
    ui: {
      toast: ({ title }) => void texts.push(title),
      modal: async ({ title }) => {
        texts.push(title)
        return { confirm: false, cancel: true }
      },
    },
  })
  setActivePinia(createPinia())
})
afterEach(() => undo())

const src = buildEmbeddedChatUrl({ scene: 'platform-support' }, 'a.b', '2')
const expired = [{ data: { type: 'auth-expired' } }, { type: 'other' }]
const settled = () => new Promise((resolve) => setTimeout(resolve))

it('ends the login that the chat ran under, and never a newer one', async () => {
  const { result } = inPage(useChatWebView, { query: { src } })
  expect([result.address.value.startsWith(src.replace('?', '#')), texts]).toEqual([true, ['平台客服']])

  const user = useUserStore()
  user.$patch({ token: 'c.d' })
  result.handleChatWebViewMessage(expired)
  await settled()
  expect([user.token, texts]).toEqual(['c.d', ['平台客服']])

  user.$patch({ token: 'a.b' })
  result.handleChatWebViewMessage(expired)
  await settled()
  expect([user.token, texts]).toEqual(['', ['平台客服', '登录已失效']])
})

it('shows nothing but the way back for an address of another login', async () => {
  const { result } = inPage(useChatWebView, { query: { src: src.replace('a.b', 'c.d') } })
  expect([result.address.value, result.status.value, texts]).toEqual(['', 'error', ['客服地址无效']])
  await Promise.all([result.leaveChatWebView(), result.leaveChatWebView()])
  expect(back).toHaveBeenCalledOnce()
})
