/*
 * Runs the embedded chat's page logic against a host kept in memory, with one login in storage and
 * the same token already in the chat's tab storage. Page titles, toasts and modal titles all land
 * in one list, so a single comparison shows what the buyer saw and in which order. The tests cover
 * a login expiring, being renewed, and not matching the address.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { clearSession } from '@/base/login/clearSession'
import { inPage, memoryStorage, replaceHost } from '@/host/testing'
import { useUserStore } from '@/shared/account/userStore'
import { buildEmbeddedChatUrl } from '@/shared/chat/chatAddress'
import { CHAT_SESSION_STORAGE_KEY } from '@/shared/chat/chatSession'
import { useChatWebView } from './useChatWebView'

let texts: string[]
/** what the chat holds in the tab */
let tab: Map<string, string>
let undo = () => {}
const back = vi.fn()
beforeEach(() => {
  texts = []
  back.mockReset()
  tab = new Map([[CHAT_SESSION_STORAGE_KEY.token, 'a.b']])
  undo = replaceHost({
    kit: {
      tabStorage: {
        get: (key) => tab.get(key) ?? null,
        set: (key, text) => void tab.set(key, text),
        remove: (key) => void tab.delete(key),
      },
    },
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
/**
 * Two shapes at once: one message wrapped in `data`, one bare and unrelated. One expired entry
 * among several is enough.
 */
const expired = [{ data: { type: 'auth-expired' } }, { type: 'other' }]
/**
 * The message handler returns no promise, so a timer turn lets watchers and pending promises
 * finish first.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve))

it('ends the login that the chat ran under, and never a newer one', async () => {
  const { result } = inPage(useChatWebView, { query: { src } })
  expect([result.address.value.startsWith(src.replace('?', '#')), texts]).toEqual([true, ['平台客服']])

  const user = useUserStore()
  user.$patch({ token: 'c.d' })
  // Sent before the watcher has run, so the page still reports "a.b" as expired while the store
  // holds "c.d": nothing ends. After the pause the page has taken over "c.d", and the same message
  // ends it.
  result.handleChatWebViewMessage(expired)
  await settled()
  expect([user.token, texts]).toEqual(['c.d', ['平台客服']])

  result.handleChatWebViewMessage(expired)
  await settled()
  expect([user.token, texts]).toEqual(['', ['平台客服', '登录已失效']])
})

it('goes on with the new login of the same buyer, and with no other', async () => {
  const logIn = async (token: string, userId: string) => {
    clearSession('server-expired')
    useUserStore().setSession({ token, expiresAt: null, userInfo: { userId, userType: 1, username: '' } })
    await settled()
    return [...tab.values()]
  }
  inPage(useChatWebView, { query: { src } })
  // The array's awaits run in turn. Buyer 8's "e.f" never reaches the tab, which keeps buyer 7's
  // "c.d".
  expect([await logIn('c.d', '7'), await logIn('e.f', '8')]).toEqual([['c.d'], ['c.d']])
})

it('shows nothing but the way back for an address of another login', async () => {
  const { result } = inPage(useChatWebView, { query: { src: src.replace('a.b', 'c.d') } })
  expect([result.address.value, result.status.value, texts]).toEqual(['', 'error', ['客服地址无效']])
  // The second call finds the leaving flag already set and returns without going back again.
  await Promise.all([result.leaveChatWebView(), result.leaveChatWebView()])
  expect(back).toHaveBeenCalledOnce()
})
