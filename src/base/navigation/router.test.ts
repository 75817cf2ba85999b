/*
 * Drives the router, the login flow and the tab bar against a page stack that is a plain list of
 * urls. The replaced host changes `stack` as each navigation would and notes the call in `moves`;
 * titles of modals land in `modals` and are answered with `choice`. A test sets these up,
 * navigates and compares the lists. Time is faked, so what waits for a timer goes on only when the
 * test moves the clock.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, describe, expect, it, test, vi } from 'vitest'
import { promptLogin, redirectToLogin } from '@/base/login/authCoordinator'
import { buildPageUrl, sanitizeRedirect } from '@/base/pagePath'
import { hostError } from '@/host/error'
import { memoryStorage, replaceHost } from '@/host/testing'
import { useUserStore } from '@/shared/account/userStore'
import { resolveJumpTarget } from '@/shared/cms/jumpTarget'
import { navigateAfterLogin } from './afterLogin'
import { openPage, replacePage } from './router'
import { getInitialTabPath, recentTabSwitchTarget, switchTabPage } from './tabPages'

let stack: string[]
let moves: string[]
let modals: string[]
let choice: { confirm: boolean; cancel: boolean }
let refusePush: string | undefined
let answering = ''
let storage: ReturnType<typeof memoryStorage>
let undo = () => {}

const opened = { opened: true }
const home = '/pages/home/index'
const detail = '/pages/product/detail?id=1'
const orders = '/pages/order/list'
const login = '/pages/login/index'

beforeEach(() => {
  vi.useFakeTimers()
  stack = [home]
  moves = []
  modals = []
  choice = { confirm: false, cancel: true }
  refusePush = undefined
  storage = memoryStorage()
  undo = replaceHost({
    storage,
    log: { log: () => {} },
    ui: {
      modal: async (o) => {
        modals.push(o.title)
        return choice
      },
    },
    pages: {
      pages: () =>
        stack.map((url) => {
          const [path = '', query = ''] = url.split('?')
          return {
            route: path.slice(1),
            fullPath: url.slice(1),
            query: Object.fromEntries(new URLSearchParams(query)),
            title: '',
            forAnswer: path === answering,
          }
        }),
      push: async ({ url, events }) => {
        moves.push(`push ${url}`)
        // Thrown after the move is noted, so a refused push still counts in `moves`.
        if (refusePush) throw hostError(refusePush)
        if (events) answering = url
        stack.push(url)
        return opened
      },
      replace: async ({ url }) => {
        moves.push(`replace ${url}`)
        stack.splice(-1, 1, url)
        return opened
      },
      relaunch: async ({ url }) => {
        moves.push(`relaunch ${url}`)
        stack = [url]
        return opened
      },
      back: async ({ count = 1 } = {}) => {
        moves.push(`back ${count}`)
        stack.splice(-count)
      },
    },
  })
  setActivePinia(createPinia())
})
afterEach(() => {
  undo()
  vi.useRealTimers()
})

const logIn = (expiresAt: number | null = null) =>
  useUserStore().setSession({ token: 't', expiresAt, userInfo: { userId: '7', userType: 1, username: '' } })

/** Runs what waits for promises and timers. */
const settle = () => vi.advanceTimersByTimeAsync(1000)

describe('a page that needs a login', () => {
  it('asks for it and leads there afterwards', async () => {
    choice = { confirm: true, cancel: false }
    await openPage(orders, { tab: 2 })
    await settle()
    expect(modals).toEqual(['登录提示'])
    expect(stack).toEqual([home, buildPageUrl(login, { redirect: `${orders}?tab=2` })])
  })

  it('says that the login has run out, and forgets it', async () => {
    logIn(Date.now() + 1000)
    await openPage(orders)
    expect(stack).toEqual([home, orders])
    // Moves the clock by exactly the 1000 ms that the session had left; from then on it counts as
    // ended.
    await settle()
    await replacePage('/pages/order/detail')
    expect(modals).toEqual(['登录已失效'])
    expect(useUserStore().token).toBe('')
  })

  // Pages that need a login come off the top until a public one shows: an order detail and the
  // orders both go, down to home. Where none is left, as with the cart alone, home takes the
  // place.
  test.each<[before: string[], after: string[]]>([
    [
      [home, detail, '/pages/cart/index'],
      [home, detail],
    ],
    [[home, orders, '/pages/order/detail?id=1'], [home]],
    [['/pages/cart/index'], [home]],
    [
      [home, detail],
      [home, detail],
    ],
  ])('is left when the buyer declines: %j → %j', async (before, left) => {
    stack = before
    expect(await promptLogin({ reason: 'server-expired' })).toBe('cancel')
    expect(stack).toEqual(left)
  })

  it('gives way to the login page, which opens once', async () => {
    stack = [home, orders]
    expect([redirectToLogin(), redirectToLogin()]).toEqual([true, false])
    await settle()
    expect(stack).toEqual([home, `${login}?redirect=${encodeURIComponent(orders)}`])
    expect(redirectToLogin()).toBe(false)
  })

  it('asks no more while the login page is on its way, and may open it anew after three seconds', async () => {
    // This push never settles, so nothing but the three seconds can end the wait for the login
    // page.
    const undoPush = replaceHost({ pages: { push: () => new Promise(() => {}) } })
    choice = { confirm: true, cancel: false }
    await promptLogin({ reason: 'server-expired' })
    expect(redirectToLogin()).toBe(false)
    await vi.advanceTimersByTimeAsync(3000)
    expect(await promptLogin({ reason: 'missing' })).toBe('cancel')
    expect(modals).toEqual(['登录已失效'])
    undoPush()
    expect(redirectToLogin()).toBe(true)
    await settle()
  })

  it('never returns to the chat with the login that has ended', async () => {
    // The url itself carries the token of the ended login, so the redirect names the user page
    // instead of this one.
    stack = [home, '/pages/chat-web-view/index?src=%2Fhybrid%3Ftoken%3Dsecret']
    redirectToLogin()
    await settle()
    expect(stack).toEqual([home, `${login}?redirect=${encodeURIComponent('/pages/user/index')}`])
  })
})

describe('after a login', () => {
  // A target that lies below is gone back to: detail under two login pages takes a back of 2.
  // Otherwise the lowest login page is kept for the replace: two of them over detail take a back
  // of 1, then orders fills the place. A tab page that is not below is relaunched.
  test.each<[before: string[], target: string, after: string[]]>([
    [[home, login], orders, [home, orders]],
    [[home, detail, login, '/pages/login/phone'], detail, [home, detail]],
    [[detail, login, '/pages/login/phone'], orders, [detail, orders]],
    [[login, '/pages/login/phone'], orders, [orders]],
    [[detail, login], '/pages/cart/index', ['/pages/cart/index']],
    [[detail, login], '', [home]],
    [[detail, login], login, [home]],
  ])('%j with %j leaves %j', async (before, target, left) => {
    logIn()
    stack = before
    await navigateAfterLogin(target)
    expect(stack).toEqual(left)
  })

  test.each([detail, home])('goes back to %s below and does not open it anew', async (below) => {
    logIn()
    stack = [home, below, login]
    await navigateAfterLogin(below)
    // The moves are compared because a back followed by a replace with the same url would leave
    // the same stack, yet load the page anew.
    expect(moves).toEqual(['back 1'])
  })
})

describe('opening a page', () => {
  it('replaces the top page when ten are open, or the phone can hold no more', async () => {
    refusePush = 'navigateTo:fail webview count limit exceeded'
    await openPage(detail)
    expect(stack).toEqual([detail])
    refusePush = undefined
    stack = Array<string>(10).fill(home)
    await openPage(detail)
    expect([stack.length, stack[9]]).toEqual([10, detail])
  })

  it('takes no page away for one that is opened for an answer, nor for what is opened from there', async () => {
    logIn()
    stack = Array<string>(10).fill(home)
    await openPage('/pages/user/address', {}, { selectAddress: () => {} })
    // Opened without `events`, yet pushed as the twelfth page: the address page below reports
    // `forAnswer`, so the stack does not count as full. A replace would remove the page that gives
    // the answer.
    await openPage('/pages/user/address-edit')
    expect(stack.slice(9)).toEqual([home, '/pages/user/address', '/pages/user/address-edit'])
  })

  it('tries once more after a double tap, unless the page is there', async () => {
    refusePush = 'navigateTo:fail page locked'
    // Not awaited: the retry waits 360 ms of fake time, which only `settle` moves on, so an await
    // would hang.
    void openPage(detail)
    await settle()
    expect(moves).toEqual([`push ${detail}`, `push ${detail}`])
    void openPage(detail)
    // Plays the first tap's page arriving during the wait. The retry finds it on top and gives up,
    // which makes three pushes, not four.
    stack.push(detail)
    await settle()
    expect(moves).toHaveLength(3)
  })
})

describe('the tab bar', () => {
  const entry = () => JSON.parse(String(storage.content.get('tab_bar_entry') ?? 'null')) as unknown

  it('remembers the page that a tab page was opened from', async () => {
    switchTabPage('/pages/category/index', { source: 'tabbar' })
    expect(moves).toEqual(['replace /pages/category/index'])
    expect(recentTabSwitchTarget()).toBe('/pages/category/index')
    stack = [home, detail]
    switchTabPage(home)
    expect(entry()).toMatchObject({ path: home, source: 'programmatic', backType: 'navigateBack', backUrl: detail })
    await vi.advanceTimersByTimeAsync(1001)
    expect(recentTabSwitchTarget()).toBe('')
  })

  it('opens that page again where it had to make way', async () => {
    // Nine and one make ten, the limit, so the switch replaces detail. A back could no longer
    // reach it, hence `redirectTo`.
    stack = [...Array<string>(9).fill(home), detail]
    switchTabPage(home)
    expect(entry()).toMatchObject({ backType: 'redirectTo', backUrl: detail })
  })

  it('needs a login for the cart', () => {
    expect(switchTabPage('/pages/cart/index')).toBe(false)
    expect(storage.content.has('last_tab_bar_path')).toBe(false)
    // Has to be stored before the call below, since `getInitialTabPath` works out its answer once
    // and keeps it for the module's life.
    storage.setItem('last_tab_bar_path', '/pages/cart/index')
    expect(getInitialTabPath()).toBe(home)
  })
})

// Encoded paths are decoded first, then judged. Login pages, the web view, other origins,
// fragments and broken escapes give "", which `navigateAfterLogin` turns into home.
test.each([
  ['/pages/order/list?tab=1', '/pages/order/list?tab=1'],
  ['%2Fpages%2Forder%2Flist', '/pages/order/list'],
  ['%2Fpages%2Flogin%2Fphone', ''],
  ['/pages/web-view/index?url=https%3A%2F%2Fevil.test', ''],
  ['//pages/order/list', ''],
  ['https://evil.test/pages/x', ''],
  ['/pages/x#y', ''],
  ['%', ''],
])('a redirect to %s leads to "%s"', (value, target) => {
  expect(sanitizeRedirect(value)).toBe(target)
})

// The number decides how the target is read: 4 takes https but not http, 5 takes a page path but
// not `/other`, and 1 needs a target that isn't empty.
test.each<[jumpType: number, jumpTarget: string, type: string]>([
  [0, 'x', 'none'],
  [1, '', 'invalid'],
  [1, '5', 'route'],
  [2, 'x', 'activity-unsupported'],
  [4, 'https://a.test', 'external'],
  [4, 'http://a.test', 'invalid'],
  [5, '/pages/product/list?a=1', 'route'],
  [5, '/other', 'invalid'],
  [6, 'x', 'invalid'],
])('a jump of type %i to "%s" is %s', (jumpType, jumpTarget, type) => {
  expect(resolveJumpTarget({ jumpType, jumpTarget }).type).toBe(type)
})
