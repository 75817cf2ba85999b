/*
 * Checks what happens to a navigation once a buyer has logged in: whether it goes on, or is
 * refused while the app starts anew at some page. The host is replaced by plain variables: `stack`
 * holds the open pages, `guards` what the login guard has registered, and `starts` the pages of
 * new starts. A test changes the login, sets the stack, and then asks the guards by hand, as no
 * real navigation takes place. The order of logins and endings decides the outcome, so each test
 * begins with an empty storage and a new store.
 */
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test } from 'vitest'
import { keyedPaginationState } from '@/base/lists/paginationState'
import type { Interceptor, NavigationKind } from '@/host/pages'
import { memoryStorage, replaceHost } from '@/host/testing'
import { useUserStore } from '@/shared/account/userStore'
import { handleSessionExpired } from './authCoordinator'
import { clearSession } from './clearSession'
import { installLoginGuard } from './loginGuard'

const [home, detail, orders, login] = [
  '/pages/home/index',
  '/pages/product/detail?id=1',
  '/pages/order/list',
  '/pages/login/index',
]
let stack: string[]
let starts: string[]
let guards: [NavigationKind, Interceptor][]

beforeEach(() => {
  stack = [home, login]
  starts = []
  guards = []
  replaceHost({
    storage: memoryStorage(),
    log: { log: () => {} },
    pages: {
      addInterceptor: (kind, guard) => (guards.push([kind, guard]), () => {}),
      restart: async ({ url }) => void starts.push(url),
      // Built from `stack` at every call, so a test can change the open pages later on. The detail
      // page gives the route `pages/product/detail` and the query `id` = `1`.
      pages: () =>
        stack.map((url) => {
          const [route = '', query = ''] = url.slice(1).split('?')
          return { route, fullPath: url.slice(1), query: Object.fromEntries(new URLSearchParams(query)), title: '' }
        }),
    },
  })
  setActivePinia(createPinia())
  // Last, because it registers with the host that has just been replaced. Before that its guards
  // wouldn't land in `guards`.
  installLoginGuard()
})

/**
 * The token equals the user id, so a test can name the token of a failed request simply as `7`.
 */
const logIn = (userId: string) =>
  useUserStore().setSession({ token: userId, expiresAt: null, userInfo: { userId, userType: 2, username: '' } })
/**
 * Only a `before` that returns false refuses. Guards of another kind, or without a `before`, let
 * the navigation pass.
 */
const isOpen = (kind: NavigationKind, args: { url?: string; count?: number }) =>
  guards.every(([of, { before }]) => of !== kind || before?.(args) !== false)

// The same detail page is the new start when only home lies under it, but not with the orders page
// in between. A `back` names no url, so there the start is the page under the login.
test.each<[open: string[], kind: NavigationKind, args: { url?: string; count?: number }, start: string]>([
  [[home, login], 'relaunch', { url: '/pages/payment/index?orderId=7' }, home],
  [[home, orders, detail, login], 'relaunch', { url: detail }, home],
  [[home, detail, login], 'relaunch', { url: detail }, detail],
  [[home, login], 'replace', { url: orders }, orders],
  [[home, detail, login], 'back', {}, detail],
])('after another login %j, %s %j is a new start at %s', (open, kind, args, start) => {
  logIn('7')
  clearSession('server-expired')
  logIn('8')
  stack = open
  expect([isOpen(kind, args), starts]).toEqual([false, [start]])
})

// The same buyer comes back in the last two cases. After a login that ended by itself he goes on
// where he was, after a logout the app starts anew even for him.
test.each<[who: string, begin: () => void, starts: string[]]>([
  ['a visitor', () => {}, []],
  ['a buyer whose login has ended', () => (logIn('7'), clearSession('server-expired')), []],
  ['a buyer who has logged out', () => (logIn('7'), clearSession('logout')), [orders]],
])('%s logs in, and the app starts anew at %j', (_, begin, expected) => {
  begin()
  logIn('7')
  expect([isOpen('replace', { url: orders }), starts]).toEqual([!expected.length, expected])
})

test('a login that has ended leads back to the page that the buyer has opened under the question', async () => {
  let answer = (_: { confirm: boolean; cancel: boolean }) => {}
  const opened: string[] = []
  replaceHost({
    ui: { modal: () => new Promise((resolve) => (answer = resolve)) },
    pages: { push: async ({ url }) => (opened.push(url), { opened: true }) },
  })
  logIn('7')
  // The login page must not be on top here, or the prompt would answer `cancel` without asking.
  stack = [home]
  const asking = handleSessionExpired(true, '7')
  // The session ends only after a promise step, so the question has to come up before `answer` can
  // reach it.
  await new Promise((resolve) => setTimeout(resolve))
  stack = [home, detail]
  answer({ confirm: true, cancel: false })
  await asking
  // No target was passed on, so it is read when the buyer answers: the detail page, not home,
  // where the request had failed.
  expect(opened).toEqual([`${login}?redirect=${encodeURIComponent(detail)}`])
})

test('where a full storage would lose the login, the pages and lists of the last buyer go without a new start', () => {
  const opened: string[] = []
  replaceHost({
    storage: {
      setItem: () => {
        throw new Error('full')
      },
    },
    pages: { relaunch: async ({ url }) => (opened.push(url), { opened: true }) },
  })
  logIn('7')
  const list = keyedPaginationState<number>('aftersales')
  // Stands for what the first buyer has left in memory. Without a new start it has to be emptied
  // on its own.
  list.list.value = [1]
  logIn('8')
  expect([isOpen('replace', { url: orders }), starts, opened, list.list.value]).toEqual([false, [], [orders], []])
  // The replaced `relaunch` passes no guard, so the guard is asked here. If it refused this one
  // too, the orders page would never open.
  expect(isOpen('relaunch', { url: orders })).toBe(true)
})
