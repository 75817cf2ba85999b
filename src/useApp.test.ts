/*
 * Runs the app's own reactions to launch, return, hiding and login against a replaced host with a
 * fake clock. Each test drives them through the host's life-cycle calls or the user store, lets
 * time pass, then looks at the cart requests, the stores or the prompts. Cart requests stay open
 * until a test answers them, so a test decides what happens before an answer arrives.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { effectScope, type EffectScope } from 'vue'
import { clearSession } from '@/base/login/clearSession'
import type { AuthUserInfo } from '@/base/login/session'
import { hideApp, launchApp, showApp } from '@/host/appLife'
import type { HttpAnswer } from '@/host/http'
import { coverScreen } from '@/host/screen'
import { memoryStorage, replaceHost } from '@/host/testing'
import { useUserStore } from '@/shared/account/userStore'
import { useCartStore } from '@/shared/cart/cartStore'
import { useApp } from './useApp'
import './visits' // by its first use the app has it

const userInfo: AuthUserInfo = { userId: '7', userType: 1, username: '' }
const cart = { code: 0, data: { totalCount: 3, groups: [] } }

let page: string
let osName: string
let modals: string[]
let cartRequests: ((body: unknown) => void)[]
let scope: EffectScope
let undo = () => {}

beforeEach(() => {
  vi.useFakeTimers()
  page = 'pages/home/index'
  modals = []
  osName = ''
  cartRequests = []
  undo = replaceHost({
    storage: memoryStorage(),
    network: { networkType: async () => ({ networkType: 'wifi' }), onNetworkChange: () => () => {} },
    http: {
      // A request that matches neither address below stays pending for good.
      request: ({ url }) =>
        new Promise<HttpAnswer>((resolve) => {
          const data = { code: 0, data: { versionCode: 2, versionNo: '2', url: 'https://www.sandbox.test/a' } }
          if (/version/i.test(url)) resolve({ statusCode: 200, data, header: {} })
          // Keeps the way to answer instead of answering; calling the entry with a body completes
          // that request.
          if (url.endsWith('/groupList')) cartRequests.push((data) => resolve({ statusCode: 200, data, header: {} }))
        }),
    },
    log: { log: () => {} },
    system: { appVersion: () => ({ name: '1', code: 1 }), systemInfo: () => ({ osName }) as never },
    pages: { pages: () => [{ route: page, fullPath: page, query: {}, title: '' }] },
    ui: {
      // Records the title and declines, so a prompt never leads further.
      modal: async (o) => {
        modals.push(o.title)
        return { confirm: false, cancel: true }
      },
    },
  })
  // The new store container must be active before the app code asks for its stores, or state would
  // leak between tests.
  setActivePinia(createPinia())
  // Holds the watchers made inside, so that stopping it afterwards keeps an earlier test's app
  // from reacting to a later login.
  scope = effectScope()
  scope.run(useApp)
})
afterEach(() => {
  scope.stop()
  undo()
  vi.useRealTimers()
})

const logIn = (token: string, expiresAt: number | null = null) =>
  useUserStore().setSession({ token, expiresAt, userInfo })

/**
 * Also lets settled promises run their followers, so 0 ms is enough where no longer timer is
 * involved.
 */
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms)

it('loads the cart after a login and once for each return', async () => {
  launchApp({ path: page, query: {} })
  await pass(2000)
  expect(cartRequests).toHaveLength(0)
  logIn('t')
  await pass(0)
  expect(cartRequests).toHaveLength(1)
  cartRequests[0]?.(cart)
  await pass(0)
  expect(useCartStore().totalCount).toBe(3)

  hideApp()
  showApp()
  // 50 ms lies within the 1000 ms window, so the second report counts as the same return and adds
  // no request.
  await pass(50)
  showApp()
  await pass(2000)
  expect(cartRequests).toHaveLength(2)

  // The 2000 ms since the last return are past that window, so only the excluded page can keep the
  // cart from loading.
  page = 'pages/assistant/record'
  showApp()
  await pass(2000)
  expect(cartRequests).toHaveLength(2)
})

it("notices a return after the phone's clock was set back", async () => {
  logIn('t')
  launchApp({ path: page, query: {} })
  showApp()
  await pass(2000)
  const before = cartRequests.length
  hideApp()
  // A plain difference of wall-clock times would now be about -3,598,000 ms, which is less than
  // 1000 and would pass for a repeated report.
  vi.setSystemTime(Date.now() - 3_600_000)
  showApp()
  await pass(2000)
  expect(cartRequests).toHaveLength(before + 1)
})

it('keeps the cart empty when its answer comes after the logout', async () => {
  logIn('t')
  await pass(0)
  clearSession('logout')
  // The request left before the logout; its count of 3 must not reach the emptied cart.
  cartRequests[0]?.(cart)
  await pass(0)
  expect(useCartStore().totalCount).toBe(0)
})

it.each([
  ['pages/home/index', []],
  ['pages/cart/index', ['登录已失效']],
])('forgets a login that ran out meanwhile, on %s with the prompts %j', async (route, prompts) => {
  page = route
  // The login ends after 1000 ms and the clock moves 2000, but the token stays until the return
  // below makes the app look.
  logIn('t', Date.now() + 1000)
  await pass(2000)
  showApp()
  await pass(0)
  expect(useUserStore().token).toBe('')
  expect(modals).toEqual(prompts)
})

it('offers an update once, however often the buyer returns while something else has the screen', async () => {
  osName = 'android'
  const uncover = coverScreen()
  // Returns 2000 ms apart each count as new and each ask for an update after 300 ms; they share
  // the one offer that waits for the screen.
  for (let i = 0; i < 3; i++) {
    showApp()
    await pass(2000)
  }
  expect(modals).toEqual([])
  uncover()
  await pass(2000)
  // The prompt was declined by now, and one more return must not bring it back.
  showApp()
  await pass(2000)
  expect(modals).toEqual(['发现新版本 v2'])
})

it('notices a login that follows one nobody saw run out', async () => {
  logIn('old', Date.now() + 1000)
  await pass(2000)
  // No return came in between to clear the old login, so the change has to be noticed by the
  // login's number and not by a logged-out state.
  logIn('new')
  await pass(0)
  expect(cartRequests).toHaveLength(2)
})
