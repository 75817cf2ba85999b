/*
 * Drives the HTTP client against a replaced host: what it sends, what it hands back, and what the
 * buyer gets to see. Every request, toast and dialog title is recorded in shared arrays that are
 * renewed before each test, while `answer` decides what the server says. Several tests hold an
 * answer back, change the login meanwhile and then release it, since the outcome depends on who is
 * logged in when it arrives.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, describe, expect, it, test, vi } from 'vitest'
import { AuthRequiredError } from '@/base/login/authError'
import { clearSession } from '@/base/login/clearSession'
import type { AuthUserInfo } from '@/base/login/session'
import { hostError } from '@/host/error'
import type { HttpAnswer, HttpRequest } from '@/host/http'
import { memoryStorage, replaceHost } from '@/host/testing'
import type { ModalAnswer } from '@/host/ui'
import { useUserStore } from '@/shared/account/userStore'
import { DroppedError } from './droppedError'
import { httpClient, type RequestOptions } from './request'
import { requestConfig } from './requestConfig'

const userInfo: AuthUserInfo = { userId: '7', userType: 1, username: 'buyer_7' }

let sent: HttpRequest[]
let toasts: string[]
let modals: string[]
let answer: (o: HttpRequest) => Promise<HttpAnswer> | HttpAnswer
/**
 * Set only when a dialog opens, so a test may call it only after that.
 */
let choose: (choice: Partial<ModalAnswer>) => void
let undo = () => {}

const reply = (statusCode: number, data: unknown = ''): HttpAnswer => ({ statusCode, data, header: {} })

beforeEach(() => {
  sent = []
  toasts = []
  modals = []
  answer = () => reply(200, { code: 0 })
  undo = replaceHost({
    storage: memoryStorage(),
    network: { networkType: async () => ({ networkType: 'wifi' }), onNetworkChange: () => () => {} },
    http: {
      request: async (o) => {
        sent.push(o)
        return answer(o)
      },
    },
    log: { log: () => {} },
    ui: {
      toast: (o) => void toasts.push(o.title),
      modal: (o) => {
        modals.push(o.title)
        // Stays pending until the test calls `choose`, like a dialog that nobody has answered yet.
        return new Promise((resolve) => {
          choose = (choice) => resolve({ confirm: false, cancel: false, ...choice })
        })
      },
    },
    pages: {
      pages: () => [{ route: 'pages/home/index', fullPath: 'pages/home/index', query: {}, title: '' }],
      push: async () => ({ opened: true }),
    },
  })
  setActivePinia(createPinia())
})
afterEach(() => undo())

const logIn = (token: string) => useUserStore().setSession({ token, expiresAt: null, userInfo })

/**
 * An answer whose moment the test picks: `promise` goes to the client, and `give` settles it
 * later.
 */
function heldAnswer() {
  let give = (_: HttpAnswer) => {}
  const promise = new Promise<HttpAnswer>((resolve) => {
    give = resolve
  })
  return { promise, give }
}

/** Lets everything that waits for a promise only go on. */
const settle = () => new Promise((resolve) => setTimeout(resolve))

describe('what is sent', () => {
  const base = requestConfig.baseURL.replace(/\/$/, '')

  // The login request carries no token though its options don't say so, while logout does, even
  // with a query. "authority" only begins like "auth" and is treated as any other path. The host
  // is compared without regard to capitals, but as a whole: an address that merely starts with the
  // base URL gets neither token nor platform code.
  test.each<[url: string, options: RequestOptions, fullUrl: string, login: boolean, platform: boolean]>([
    ['/apis/order/buyer/cart', {}, `${base}/apis/order/buyer/cart`, true, true],
    ['apis/product/list', { needAuth: false }, `${base}/apis/product/list`, false, true],
    ['apis/buyer/auth/login', {}, `${base}/apis/buyer/auth/login`, false, true],
    ['apis/buyer/auth/logout?all=1', {}, `${base}/apis/buyer/auth/logout?all=1`, true, true],
    ['apis/buyer/authority', {}, `${base}/apis/buyer/authority`, true, true],
    [`${base.toUpperCase()}/apis/x`, {}, `${base.toUpperCase()}/apis/x`, true, true],
    [`${base}.evil.test/apis/x`, {}, `${base}.evil.test/apis/x`, false, false],
  ])('%s %j', async (url, options, fullUrl, login, platform) => {
    logIn('secret')
    await httpClient.post(url, { a: 1 }, options)
    const [{ url: sentTo, header = {} } = { url: '' }] = sent
    expect(sentTo).toBe(fullUrl)
    expect([header.Authorization, header.token]).toEqual(login ? ['Bearer secret', 'secret'] : [undefined, undefined])
    expect(header['X-Client-Platform']).toBe(platform ? '2' : undefined)
  })

  // Browsers send a preflight request before a cross-origin one with custom headers, so the header
  // has to be quite empty here.
  it('asks another host without a header that a browser would need its leave for', async () => {
    await httpClient.get('https://map.test/place', { keywords: '面粉' }, { needAuth: false })
    expect(sent[0]?.header).toEqual({})
  })

  it('clears a login that has run out instead of sending it', async () => {
    // The time 1 has long passed, so the token must not travel and the store must be empty
    // afterwards.
    useUserStore().setSession({ token: 'old', expiresAt: 1, userInfo })
    await httpClient.get('apis/x')
    expect(sent[0]?.header?.token).toBeUndefined()
    expect(useUserStore().token).toBe('')
  })
})

describe('what the caller and the buyer get', () => {
  // Code "0" as a text and 200 both mean success. A null in `data` is handed over as null, and an
  // answer without a code is handed over whole.
  test.each<[reply: HttpAnswer, result: unknown]>([
    [reply(200, { code: '0', data: null }), null],
    [reply(200, { code: 200, data: [1] }), [1]],
    [reply(201, 'plain'), 'plain'],
    [reply(200, { list: [] }), { list: [] }],
  ])('%j gives its data', async (given, result) => {
    answer = () => given
    expect(await httpClient.get('apis/x')).toEqual(result)
    expect(toasts).toEqual([])
  })

  // The server's own words come first, from `msg` or `message`, then a general text. An HTML page
  // counts as a failure even with status 200, because it can't be the backend's answer.
  test.each<[reply: HttpAnswer, text: string]>([
    [reply(200, { code: 500, msg: '库存不足' }), '库存不足'],
    [reply(200, { code: 500 }), '请求失败'],
    [reply(502, '<html>'), '网络异常(502)'],
    [reply(200, '<!doctype html><title>系统维护中</title>'), '网络连接失败，请检查网络'],
    [reply(400, { message: '参数错误' }), '参数错误'],
    [reply(401), '网络异常(401)'], // a visitor's request, so nothing about a login
  ])('%j fails with %s', async (given, text) => {
    answer = () => given
    await expect(httpClient.get('apis/x', {}, { optionalAuth: true })).rejects.toThrow(text)
    await expect(httpClient.get('apis/x', {}, { optionalAuth: true, needToast: false })).rejects.toThrow(text)
    // Two requests failed but one toast is shown, since the second had `needToast` off.
    expect(toasts).toEqual([text])
    expect(modals).toEqual([])
  })

  it('says that the network failed, whatever the phone calls it', async () => {
    answer = () => Promise.reject(hostError('request:fail timeout', { errno: 5 }))
    // The buyer reads a fixed text, while the host's own message and number stay on the error for
    // whoever needs the cause.
    await expect(httpClient.get('apis/x')).rejects.toMatchObject({
      message: '网络连接失败，请检查网络',
      errMsg: 'request:fail timeout',
      errno: 5,
    })
    expect(toasts).toEqual(['网络连接失败，请检查网络'])
  })
})

describe('a login that has ended', () => {
  it('is reported once, however many requests find out', async () => {
    logIn('old')
    const late = heldAnswer()
    // Each request is recorded before it is answered, so `sent.length` is its own number: odd ones
    // get status 401 and even ones a 200 with code 1002. Both ways of reporting an ended login are
    // mixed this way.
    answer = (o) => (o.url.endsWith('late') ? late.promise : reply(sent.length % 2 ? 401 : 200, { code: 1002 }))
    const failures = Array.from({ length: 10 }, () => httpClient.get('apis/x').catch((error: unknown) => error))
    const lateFailure = httpClient.get('apis/late').catch((error: unknown) => error)
    for (const failure of await Promise.all(failures)) {
      expect(failure).toMatchObject({ name: 'AuthRequiredError', reason: 'server-expired' })
    }
    await settle()
    expect(useUserStore().token).toBe('')
    // Sent after the session was cleared, so its 401 ends with the reason "missing" and not
    // "server-expired".
    const withoutLogin = httpClient.get('apis/late').catch((error: unknown) => error)
    await settle()
    choose({ cancel: true })
    await settle()
    // The old login's last answer arrives when the dialog has already been closed. It must still
    // fail as expired, but not open the dialog a second time.
    late.give(reply(401))
    expect(await lateFailure).toMatchObject({ name: 'AuthRequiredError', reason: 'server-expired' })
    expect(await withoutLogin).toMatchObject({ name: 'AuthRequiredError', reason: 'missing' })
    await settle()
    expect(modals).toEqual(['登录已失效'])
    expect(toasts).toEqual([])
  })

  it('keeps nobody from what visitors may read', async () => {
    logIn('old')
    // Data comes only for a request without a token, so ['post'] shows that the client asked again
    // as a visitor after the 401.
    answer = ({ header = {} }) => (header.token ? reply(401) : reply(200, { code: 0, data: ['post'] }))
    const options = [{ optionalAuth: true }, { forEverybody: true }]
    const answers = await Promise.all(options.map((option) => httpClient.get('apis/x', {}, option)))
    expect([answers, useUserStore().token, modals, toasts]).toEqual([[['post'], ['post']], '', ['登录已失效'], []])
    // The dialog is still open at this point; answering it lets whatever waits for it end within
    // this test.
    choose({ cancel: true })
    await settle()
  })

  it('is no news to a buyer who has logged out', async () => {
    logIn('left')
    const pending = heldAnswer()
    answer = () => pending.promise
    const failure = httpClient.get('apis/x').catch((error: unknown) => error)
    await settle()
    // The buyer leaves while the request is under way. Its 401 then still fails the request, but a
    // dialog about a lost login would tell him nothing.
    clearSession('logout')
    pending.give(reply(401))
    expect(await failure).toMatchObject({ name: 'AuthRequiredError' })
    await settle()
    expect(modals).toEqual([])
  })

  test.each([
    ['of an earlier login', 'old'],
    ['of a visitor', ''],
  ])('leaves a newer login alone when the request was one %s', async (_name, tokenBefore) => {
    if (tokenBefore) logIn(tokenBefore)
    const pending = heldAnswer()
    answer = () => pending.promise
    const failure = httpClient.get('apis/x').catch((error: unknown) => error)
    // The login may change only once the request is out. Earlier, the request itself would carry
    // the new token and the case would not arise.
    await vi.waitFor(() => expect(sent).toHaveLength(1))
    logIn('new')
    pending.give(reply(401))
    expect(await failure).toMatchObject({ name: 'AuthRequiredError' })
    await settle()
    expect(modals).toEqual([])
    // The 401 speaks of the token the request was sent with, so it must not clear the one that has
    // replaced it.
    expect(useUserStore().token).toBe('new')
  })
})

describe('an answer that comes when somebody else is logged in', () => {
  // Sends a request as the first buyer, ends his login, lets `next` log somebody in or nobody, and
  // only then releases the answer. A request with any other token gets "his own", so the result
  // tells whether the old answer was used or the question was asked again.
  const arrive = async (ask: () => Promise<unknown>, next: () => void) => {
    logIn('old')
    const pending = heldAnswer()
    answer = ({ header = {} }) => (header.token === 'old' ? pending.promise : reply(200, { code: 0, data: 'his own' }))
    const end = ask().catch((failure: unknown) => failure)
    await vi.waitFor(() => expect(sent).toHaveLength(1))
    clearSession('server-expired')
    next()
    pending.give(reply(200, { code: 0, data: 'read before' }))
    return end
  }
  // A different userId, whereas `logIn` gives a new token to the same buyer.
  const another = () =>
    useUserStore().setSession({ token: 'new', expiresAt: null, userInfo: { ...userInfo, userId: '8' } })

  // Reads of one buyer are dropped for the next, but a change has already happened, so its answer
  // is handed over. What visitors may ask too is asked again under the new login, and what is the
  // same for everybody is kept. With nobody logged in, the read fails for want of a login. The
  // last row shows that the buyer counts and not the token: the same one, logged in again, gets
  // his answer.
  test.each<[what: string, ask: () => Promise<unknown>, next: () => void, end: unknown]>([
    ['a record', () => httpClient.get('apis/x'), another, expect.any(DroppedError)],
    ['a list', () => httpClient.query('apis/x'), another, expect.any(DroppedError)],
    ['a change', () => httpClient.post('apis/x'), another, 'read before'],
    ['what visitors may ask too', () => httpClient.get('apis/x', {}, { optionalAuth: true }), another, 'his own'],
    ['what all read', () => httpClient.get('apis/x', {}, { forEverybody: true }), another, 'read before'],
    ['a record for nobody', () => httpClient.get('apis/x'), () => {}, expect.any(AuthRequiredError)],
    ['a record for the same buyer', () => httpClient.get('apis/x'), () => logIn('again'), 'read before'],
  ])('%s', async (_, ask, next, end) => {
    expect(await arrive(ask, next)).toEqual(end)
  })
})
