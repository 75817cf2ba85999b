/*
 * Two tabs of one browser are played in a single process: two Pinia instances share one in-memory
 * storage, and `setActivePinia` decides which tab acts next. Before each test buyer 7 is logged in
 * and both tabs read that login. The tests then mostly change it in `there`, turn back to `here`,
 * and check the token, the reasons passed to `forget` and the addresses opened.
 */
import { createPinia, setActivePinia, type Pinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import { sameLogin } from '@/base/lateAnswers'
import { removeStorage, writeStorage } from '@/base/storage'
import { LAST_BUYER_KEY, SEARCH_HISTORY_KEY } from '@/base/storageKeys'
import { memoryStorage, replaceHost } from '@/host/testing'
import { forgetWithLogin } from './buyerMemory'
import { clearSession } from './clearSession'
import { followOtherTabs } from './otherTabs'
import { useSessionStore, type AuthUserInfo } from './session'

const opened: string[] = []
const forget = vi.fn()
forgetWithLogin(forget)
let storage: ReturnType<typeof memoryStorage>
let tabs: Record<'here' | 'there', Pinia>

const buyer = (userId: string): AuthUserInfo => ({ userId, userType: 2, username: userId })
const logIn = (token: string, userId: string) => {
  useSessionStore().keepToken(token)
  useSessionStore().keepUser(buyer(userId))
}

beforeEach(() => {
  opened.length = 0
  storage = memoryStorage()
  replaceHost({
    storage,
    pages: {
      // `push` returns the new length, so the address is recorded and the answer is true in one
      // go.
      relaunch: async ({ url }) => ({ opened: opened.push(url) > 0 }),
      replace: async ({ url }) => ({ opened: opened.push(url) > 0 }),
      pages: () => [{ route: 'pages/order/list', fullPath: 'pages/order/list', query: {}, title: '' }],
    },
  })
  setActivePinia(createPinia())
  logIn('old', '7')
  tabs = { here: createPinia(), there: createPinia() }
  // A store reads storage when it is first used. Without this loop `here` would first read after
  // the change made in `there` and find nothing to follow.
  for (const tab of Object.values(tabs)) {
    setActivePinia(tab)
    useSessionStore()
  }
  forget.mockClear()
})

test('the same buyer logs in again elsewhere: the new token is taken, and nothing else changes', () => {
  const isSameLogin = sameLogin()
  setActivePinia(tabs.there)
  useSessionStore().keepToken('new')
  setActivePinia(tabs.here)
  clearSession('server-expired') // the old one, as far as this tab knows
  expect([useSessionStore().token, storage.content.get('token')]).toEqual(['new', 'new'])
  expect([forget.mock.calls, opened]).toEqual([[], []])
  expect(isSameLogin()).toBe(true)
})

/**
 * `drop` alone leaves LAST_BUYER_KEY, which would look like a login that ended by itself; removing
 * the key makes it a logout.
 */
function logOut(): void {
  removeStorage(LAST_BUYER_KEY)
  useSessionStore().drop()
}

test.each([
  ['another buyer', () => logIn('his', '8'), 'his'],
  ['nobody', logOut, ''],
])('%s is logged in elsewhere: nothing of the last buyer is written, and the app starts anew', (_, change, token) => {
  setActivePinia(tabs.there)
  change()
  setActivePinia(tabs.here)
  // The stored token is no longer the `old` that this tab saw, so the guard refuses the write even
  // before `followOtherTabs` runs.
  writeStorage(SEARCH_HISTORY_KEY, ['黄油'])
  expect(storage.content.has(SEARCH_HISTORY_KEY)).toBe(false)
  expect(followOtherTabs()).toBe(true)
  expect(useSessionStore().token).toBe(token)
  expect([forget.mock.calls, opened]).toEqual([[['elsewhere']], ['/pages/home/index']])
  setActivePinia(createPinia()) // the new start
  writeStorage(SEARCH_HISTORY_KEY, ['黄油'])
  expect(storage.content.has(SEARCH_HISTORY_KEY)).toBe(true)
})

test('a login ends elsewhere by itself: the page waits for its buyer', () => {
  setActivePinia(tabs.there)
  useSessionStore().drop()
  setActivePinia(tabs.here)
  followOtherTabs()
  expect([forget.mock.calls, opened]).toEqual([
    [['server-expired']],
    [`/pages/login/index?redirect=${encodeURIComponent('/pages/order/list')}`],
  ])
  // `here` holds no user by now, but its last buyer is still 7, so his return does not mark the
  // memory as another's.
  setActivePinia(tabs.there)
  logIn('new', '7')
  setActivePinia(tabs.here)
  followOtherTabs()
  expect(useSessionStore().token).toBe('new')
})

test('a full storage that lost the token ends no login', () => {
  replaceHost({
    storage: {
      setItem: () => {
        throw new Error('full')
      },
    },
  })
  // `keepToken` reads the stored token back after writing, so a failed write leaves no difference
  // to follow.
  logIn('new', '7')
  expect(followOtherTabs()).toBe(false)
  expect(useSessionStore().token).toBe('new')
})
