/*
 * Runs useAuth against a replaced host whose HTTP answers come from a table that tests change as
 * they go. Most of the cases are about timing: a second tap, a profile that comes late, and one
 * that belongs to an earlier login. Fake timers let the brief wait for the profile pass at once.
 * The merging of user data is checked on its own at the end.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { clearSession } from '@/base/login/clearSession'
import type { AuthUserInfo } from '@/base/login/session'
import { DroppedError } from '@/base/request/droppedError'
import type { HttpRequest } from '@/host/http'
import { memoryStorage, replaceHost } from '@/host/testing'
import { useUserStore } from '@/shared/account/userStore'
import { mergeAuthUserInfo, useAuth } from './useAuth'

const login = { token: 'new', expiresIn: 3600, userId: '7', displayName: '张小禾', mobile: '13800138000', userType: 1 }
const profile = { buyerId: '7', nickname: '小禾', avatar: 'http://cdn/a.png', phone: '13800138000', userType: 1 }

type Answer = () => unknown
let answers: Record<string, Answer>
let sent: HttpRequest[]
let texts: string[]
let storage: ReturnType<typeof memoryStorage>
let undo = () => {}

/**
 * A test may call this again to start with stored values, so the replacement made by beforeEach is
 * undone first.
 */
function useHost(stored: Record<string, unknown> = {}) {
  undo()
  storage = memoryStorage(stored)
  undo = replaceHost({
    storage,
    network: { networkType: async () => ({ networkType: 'wifi' }) },
    log: { log: () => {} },
    system: { systemInfo: () => ({ osName: 'android' }) as never },
    http: {
      async request(o) {
        sent.push(o)
        // The last part of the path picks the answer, so ".../login" runs answers.login. It is
        // looked up when the request is sent: changing the table later doesn't touch a request
        // that is already waiting.
        const answer = await answers[o.url.replace(/.*\//, '')]?.()
        // An Error stands for a refusal by the service, which still has HTTP status 200 and says
        // so in its code. The value 401 becomes a real HTTP status.
        if (answer instanceof Error)
          return { statusCode: 200, data: { code: '500', message: answer.message }, header: {} }
        return { statusCode: answer === 401 ? 401 : 200, data: { code: '0', data: answer }, header: {} }
      },
    },
    ui: { toast: ({ title }) => void texts.push(title), modal: async () => ({ confirm: false, cancel: true }) },
    pages: { pages: () => [] },
  })
  // Comes after the storage is in place, so that a new store starts from it.
  setActivePinia(createPinia())
}

beforeEach(() => {
  // With the clock at 0, expiresIn of 3600 seconds gives exactly 3,600,000 as expiresAt.
  vi.useFakeTimers({ now: 0 })
  answers = { login: () => login, context: () => profile }
  sent = []
  texts = []
  useHost()
})
afterEach(() => {
  undo()
  vi.useRealTimers()
})

test('a login stores who the buyer is, and reports the promoter once', async () => {
  useHost({ promoter_user_id: { promoterUserId: '991' } })
  expect(await useAuth().buyerPhoneLogin('13800138000', '123456')).toBe(true)
  expect(sent[0]?.data).toEqual({
    phone: '13800138000',
    verifyCode: '123456',
    clientType: '2',
    promoterUserId: '991',
  })
  const { token, expiresAt, userInfo, isLoggedIn } = useUserStore()
  expect([token, expiresAt, isLoggedIn]).toEqual(['new', 3_600_000, true])
  // The nickname comes from the profile, which replaces the login's displayName, and the avatar's
  // http has become https.
  expect(userInfo).toMatchObject({ userId: '7', nickname: '小禾', mobile: '13800138000', avatar: 'https://cdn/a.png' })
  expect(storage.content.has('promoter_user_id')).toBe(false)
})

test.each<[phone: string, code: string, answer: Answer, text: string, requests: number]>([
  ['1380013800', '123456', () => login, '请输入正确的手机号', 0],
  ['13800138000', '12345', () => login, '请输入6位验证码', 0],
  ['13800138000', '123456', () => new Error('验证码错误或已过期'), '验证码错误或已过期', 1],
])('%s with %s logs nobody in and says why', async (phone, code, answer, text, requests) => {
  answers.login = answer
  const { buyerPhoneLogin, isLoggedIn, isLoading } = useAuth()
  // The first two inputs fail validation before anything is sent; the third costs one request and
  // shows the server's own message.
  expect(await buyerPhoneLogin(phone, code)).toBe(false)
  expect([texts, sent.length, isLoggedIn.value, isLoading.value]).toEqual([[text], requests, false, false])
})

test('a second tap sends no second login', async () => {
  const { buyerPhoneLogin } = useAuth()
  const results = await Promise.all([
    buyerPhoneLogin('13800138000', '123456'),
    buyerPhoneLogin('13800138000', '123456'),
  ])
  // The first call sets the shared loading flag before it waits for anything, so the second
  // returns false. The two requests are the one login and its profile.
  expect([results, sent.length]).toEqual([[true, false], 2])
})

test('a profile that comes later than a newer one changes nothing', async () => {
  let answerLate = (_profile: object) => {}
  answers.context = () => new Promise((resolve) => (answerLate = resolve))
  const { buyerPhoneLogin, refreshBuyerContext } = useAuth()
  const isLoggedIn = buyerPhoneLogin('13800138000', '123456')
  // Long enough for the login to stop waiting for its profile, whose request stays open.
  await vi.advanceTimersByTimeAsync(3000)
  expect(await isLoggedIn).toBe(true)
  answers.context = () => ({ ...profile, nickname: '新名字' })
  await refreshBuyerContext()
  // The older profile arrives after the newer one was stored, and the newest-wins check drops it.
  answerLate(profile)
  await vi.advanceTimersByTimeAsync(0)
  expect(useUserStore().userInfo?.nickname).toBe('新名字')
})

test('without the profile the login holds, and waits for none, unless the server has ended it again', async () => {
  answers.context = () => new Error('系统繁忙')
  expect(await useAuth().buyerPhoneLogin('13800138000', '123456')).toBe(true)
  // Without a profile the names and the phone are filled from the login's own displayName and
  // mobile.
  expect(useUserStore().userInfo).toMatchObject({ nickname: '张小禾', phone: '13800138000', userType: 1 })

  answers.context = () => new Promise(() => {})
  const isLoggedIn = useAuth().buyerPhoneLogin('13800138000', '123456')
  await vi.advanceTimersByTimeAsync(3000)
  expect([await isLoggedIn, texts]).toEqual([true, []])

  answers.context = () => 401
  // A 401 is a handled login error, the one failure of the profile that logIn throws on, so the
  // login counts as failed.
  expect(await useAuth().buyerPhoneLogin('13800138000', '123456')).toBe(false)
})

test('a profile that answers an earlier login changes nothing', async () => {
  const { buyerPhoneLogin, refreshBuyerContext } = useAuth()
  await buyerPhoneLogin('13800138000', '123456')
  let arrive = (_: unknown) => {}
  answers.context = () => new Promise((resolve) => (arrive = resolve))
  const refreshing = refreshBuyerContext()
  // Lets the refresh get as far as its open request, so that arrive is the resolver of that
  // request.
  await vi.runAllTimersAsync()
  clearSession('logout')
  const userInfo: AuthUserInfo = { userId: '8', userType: 2, username: 'buyer_8' }
  useUserStore().setSession({ token: 'other', expiresAt: null, userInfo })
  arrive(profile)
  // The request itself rejects, so refreshBuyerContext never gets to setUser and buyer 8 keeps his
  // own data.
  await expect(refreshing).rejects.toThrow(DroppedError)
  expect(useUserStore().userInfo).toEqual(userInfo)
})

// Empty names are passed over, but an empty avatar replaces the old one, and undefined leaves a
// field as it was. A new nickname also replaces the displayName, and a phone fills mobile. With
// nothing stored, an id alone gives the username "buyer_9" and user type 2.
test.each<[stored: Partial<AuthUserInfo>, patch: Partial<AuthUserInfo>, merged: Partial<AuthUserInfo>]>([
  [
    { nickname: '甲', displayName: '甲' },
    { nickname: '', displayName: '' },
    { nickname: '甲', displayName: '甲' },
  ],
  [{ nickname: '甲', displayName: '甲' }, { nickname: '乙' }, { nickname: '乙', displayName: '乙' }],
  [{ avatar: 'a' }, { avatar: '' }, { avatar: '' }],
  [
    { avatar: 'a', gender: 2 },
    { avatar: undefined, phone: '139' },
    { avatar: 'a', gender: 2, mobile: '139' },
  ],
  [{}, { userId: '9' }, { userId: '9', username: 'buyer_9', userType: 2 }],
])('%o with %o becomes %o', (stored, patch, merged) => {
  expect(mergeAuthUserInfo(stored as AuthUserInfo, patch)).toMatchObject(merged)
})
